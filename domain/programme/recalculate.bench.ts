import { buildCalendar } from '@/domain/programme/calendar'
import type { ProgrammeTask } from '@/domain/programme/programme-task'
import { recalcProgramme } from '@/domain/programme/recalculate'
import { repairProgramme } from '@/domain/programme/validate'
import { bench } from '@/scripts/bench'

const calendar = buildCalendar(
  { state: 'QLD', workingDays: null, extraHolidays: null, shutdowns: [{ from: '2026-12-21', to: '2027-01-08' }] },
  2026,
  2040,
)
const options = { calendar, projectStart: '2026-03-02', projectDeadline: '2040-12-14' }

/** Two links a task, to one that ends shortly before and to one far back. */
const programme = (size: number): ProgrammeTask[] =>
  Array.from({ length: size }, (_, number) => ({
    id: `task-${number}`,
    name: `Task ${number}`,
    duration_days: 1 + (number % 9),
    zone: `Level ${number % 40}`,
    predecessors: [number - 7, number - 1 - ((number * 31) % 400)]
      .filter((before) => before >= 0)
      .map((before) => ({ predecessorId: `task-${before}`, type: number % 5 ? 'FS' : 'SS', lagDays: number % 3 })),
  }))

/** The least that any recalculation has to do: see each task and each link once, in days without a calendar. */
function plainPass(tasks: readonly ProgrammeTask[]): number {
  const ends = new Map<string, number>()
  let finish = 0
  for (const { id, duration_days: days, predecessors } of tasks) {
    let start = 0
    for (const { predecessorId, lagDays } of predecessors ?? []) {
      start = Math.max(start, (ends.get(predecessorId) ?? 0) + (lagDays ?? 0))
    }
    ends.set(id, start + (days ?? 1))
    finish = Math.max(finish, start + (days ?? 1))
  }
  return finish
}

bench('one plain pass over 5,000 programme tasks', () => programme(5_000), plainPass)
for (const size of [1_250, 2_500, 5_000]) {
  bench(
    `recalculate a programme of ${size.toLocaleString('en-AU')} tasks`,
    () => programme(size),
    (tasks) => recalcProgramme(tasks, options),
  )
}
bench(
  'check and repair a programme of 5,000 tasks',
  () => programme(5_000),
  (tasks) => repairProgramme(tasks, options),
)
