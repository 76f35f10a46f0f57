import type { BookingCommitment } from '@/domain/programme/booking-triggers'
import type { ProgrammeTask } from '@/domain/programme/programme-task'
import { addDays, localDay } from '@/domain/shared/days'
import { compareCodes, groupBy } from '@/domain/shared/lists'
import type { Row } from '@/domain/shared/tables'

type ConstraintOfTask = Pick<Row<'programme_task_constraints'>, 'task_id' | 'status'>

export interface LookaheadRow<Constraint extends ConstraintOfTask = ConstraintOfTask> {
  task: ProgrammeTask
  openConstraints: Constraint[]
  commitment: BookingCommitment | null
  /** True when something still stands in the way. */
  atRisk: boolean
}

export const LOOKAHEAD_WEEKS = 6

/** The unfinished tasks that have started or start within the next weeks, the earliest first. */
export function lookaheadWindow<Constraint extends ConstraintOfTask>(
  tasks: readonly ProgrammeTask[],
  constraints: readonly Constraint[],
  commitments: readonly BookingCommitment[],
  { weeks = LOOKAHEAD_WEEKS, today = localDay() }: { weeks?: number; today?: string } = {},
): LookaheadRow<Constraint>[] {
  const horizon = addDays(today, weeks * 7)
  const bookings = new Map(commitments.map((commitment) => [commitment.task_id, commitment]))
  const open = groupBy(
    constraints.filter(({ status }) => status === 'open'),
    (constraint) => constraint.task_id,
  )

  const startOf = ({ task }: { task: ProgrammeTask }) => task.start_date ?? ''
  return tasks
    .filter(({ status, start_date: start }) => status !== 'complete' && start && start <= horizon)
    .map((task) => {
      const openConstraints = open.get(task.id) ?? []
      const commitment = bookings.get(task.id) ?? null
      return { task, openConstraints, commitment, atRisk: openConstraints.length > 0 }
    })
    .sort((a, b) => compareCodes(startOf(a), startOf(b)))
}
