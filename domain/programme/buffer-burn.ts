import { countWorkdays, parseDay, type WorkingCalendar } from '@/domain/programme/calendar'
import type { ProgrammeTask } from '@/domain/programme/programme-task'

export interface BufferBurnInput {
  tasks: readonly ProgrammeTask[]
  deadline: string
  /** The day on which the programme was to finish at first. Without it no buffer counts as used. */
  baselineFinish?: string | null
  calendar?: WorkingCalendar
}

/** All figures are working days or whole percents. */
export interface BufferBurnResult {
  /** The working days from the forecast finish to the deadline; negative when the programme runs over it. */
  bufferDays: number
  usedDays: number
  pctUsed: number
  pctComplete: number
  status: 'red' | 'amber' | 'green'
  forecastFinish: string
  deadline: string
}

const MOST_USED = 999
const RED_FROM = 67

function percentComplete(tasks: readonly ProgrammeTask[]): number {
  let done = 0
  let total = 0
  for (const { is_milestone: isMilestone, duration_days: days, status, completion_pct: percent } of tasks) {
    if (isMilestone) continue
    const weight = Math.max(1, days ?? 1)
    const progress = status === 'complete' ? 100 : Math.min(100, Math.max(0, percent ?? 0))
    done += (weight * progress) / 100
    total += weight
  }
  return total > 0 ? Math.round((done / total) * 100) : 0
}

function percentUsed(used: number, total: number): number {
  if (total > 0) return Math.min(MOST_USED, Math.round((used / total) * 100))
  return used > 0 ? MOST_USED : 0
}

/** Whether the time left before the deadline is used up faster than the work gets done. Null without any dated task. */
export function bufferBurn({ tasks, deadline, baselineFinish, calendar }: BufferBurnInput): BufferBurnResult | null {
  const forecastFinish = tasks.reduce((latest, { end_date: end }) => (end && end > latest ? end : latest), '')
  if (!forecastFinish) return null

  const { between } = countWorkdays(calendar)
  const workingDays = (from: string, to: string) => between(parseDay(from), parseDay(to))
  const bufferDays = workingDays(forecastFinish, deadline)
  const usedDays = baselineFinish ? Math.max(0, workingDays(baselineFinish, forecastFinish)) : 0
  const pctUsed = percentUsed(usedDays, baselineFinish ? workingDays(baselineFinish, deadline) : bufferDays)
  const pctComplete = percentComplete(tasks)

  const isBehind = pctUsed > pctComplete
  const status = bufferDays < 0 || (isBehind && pctUsed >= RED_FROM) ? 'red' : isBehind ? 'amber' : 'green'
  return { bufferDays, usedDays, pctUsed, pctComplete, status, forecastFinish, deadline }
}
