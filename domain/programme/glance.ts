import { taskWorkPlace } from '@/domain/programme/work-place'
import { localDay } from '@/domain/shared/days'
import type { Row } from '@/domain/shared/tables'

export type GlanceTask = Pick<
  Row<'programme_tasks'>,
  | 'id'
  | 'name'
  | 'phase'
  | 'trade'
  | 'responsible'
  | 'start_date'
  | 'end_date'
  | 'status'
  | 'completion_pct'
  | 'duration_days'
  | 'is_milestone'
  | 'is_gate'
>

/** A job's programme on one card. */
export interface ProgrammeGlance {
  /** The number of tasks, without milestones and buffers. */
  total: number
  /** How much is done, in whole percent, by the length of the tasks. */
  pct: number
  /** The tasks under way on site today. */
  now: GlanceTask[]
  /** The task that starts next on site. */
  next: GlanceTask | null
  late: number
}

const isDone = ({ status, completion_pct: percent }: GlanceTask) => status === 'complete' || (percent ?? 0) >= 100

/** The programme at a glance; null when there is no work in it. */
export function glance(tasks: readonly GlanceTask[], today: string = localDay()): ProgrammeGlance | null {
  const work = tasks.map((task) => ({ task, place: taskWorkPlace(task) })).filter(({ place }) => place !== 'milestone')
  if (work.length === 0) return null

  let done = 0
  let weights = 0
  for (const { task } of work) {
    const weight = Math.max(1, task.duration_days ?? 1)
    done += weight * (isDone(task) ? 100 : Math.max(0, task.completion_pct ?? 0))
    weights += weight
  }

  const open = work.filter(({ task }) => !isDone(task))
  const now: GlanceTask[] = []
  let next: GlanceTask | null = null
  for (const { task, place } of open) {
    const { start_date: start, end_date: end } = task
    if (place !== 'site' || !start) continue
    if (start > today) {
      if (!next?.start_date || start < next.start_date) next = task
    } else if (!end || end >= today) {
      now.push(task)
    }
  }
  const late = open.filter(({ task: { end_date: end } }) => end && end < today).length
  return { total: work.length, pct: Math.round(done / weights), now, next, late }
}
