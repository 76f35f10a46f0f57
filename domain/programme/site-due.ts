import {
  HOLD_POINT_URGENCY_ORDER,
  type HoldPointUrgency,
  holdPointDue,
  holdPointStarted,
  holdPointUrgency,
  isHoldPoint,
} from '@/domain/programme/hold-points'
import { isTaskDone, type ProgrammeTask } from '@/domain/programme/programme-task'
import { isSupplyOrder, OPEN_SUPPLY_ORDER_STATUSES, supplyOrderExpected } from '@/domain/programme/supply-orders'
import { addDays, daysBetween, storedDay } from '@/domain/shared/days'
import { compareCodes } from '@/domain/shared/lists'
import { collator, numberedCollator } from '@/domain/shared/locale'
import type { Row } from '@/domain/shared/tables'

/*
 * What falls due on a site in a short window, usually up to the next working day, and what is overdue: deliveries,
 * inspections, hold points, and the questions that hold up the programme.
 */

export const SITE_DUE_LATE_DAYS = 14

export type DueTask = Pick<
  ProgrammeTask,
  'id' | 'name' | 'status' | 'completion_pct' | 'start_date' | 'actual_start' | 'is_gate'
>

/** An older database has neither the day of need nor that of delivery. */
export type DueOrder = Pick<Row<'work_orders'>, 'id' | 'status'> &
  Partial<
    Pick<
      Row<'work_orders'>,
      | 'po_number'
      | 'section'
      | 'scope'
      | 'order_type'
      | 'assignee_type'
      | 'assignee_id'
      | 'due_date'
      | 'need_by_date'
      | 'delivered_date'
    >
  >

export type DueConstraint = Pick<Row<'programme_task_constraints'>, 'id' | 'task_id' | 'kind' | 'status'> &
  Partial<Pick<Row<'programme_task_constraints'>, 'description' | 'need_by' | 'form_template_id'>>

export type DueRfi = Pick<Row<'rfis'>, 'id' | 'status'> &
  Partial<Pick<Row<'rfis'>, 'rfi_number' | 'subject' | 'response_required_by' | 'impact_on_programme' | 'to_party'>>

export interface SiteDueInput {
  /** The first and the last day of the window. */
  from: string
  through: string
  today: string
  /** How far before the window overdue items are still listed. */
  lateWithinDays?: number
  tasks: readonly DueTask[]
  orders?: readonly DueOrder[] | null
  constraints?: readonly DueConstraint[] | null
  rfis?: readonly DueRfi[] | null
  /** The names of suppliers by their company's id. */
  suppliers?: ReadonlyMap<string, string> | null
}

export interface DueDelivery {
  order_id: string
  po_number: string | null
  title: string
  supplier: string | null
  expected: string
  late: boolean
  days_late: number
}

export interface DueInspection {
  task_id: string
  name: string
  date: string
  late: boolean
}

export interface DueHoldPoint {
  constraint_id: string
  task_id: string
  task_name: string
  description: string
  due: string
  task_start: string | null
  urgency: HoldPointUrgency
  started: boolean
  form_template_id: string | null
}

export interface DueQuestion {
  rfi_id: string
  number: string | null
  subject: string
  answer_by: string | null
  late: boolean
  days_late: number
  to: string | null
}

export interface SiteDue {
  deliveries: DueDelivery[]
  inspections: DueInspection[]
  hold_points: DueHoldPoint[]
  rfis: DueQuestion[]
}

const LONGEST_TITLE = 70

function titleOf({ section, scope }: DueOrder): string {
  const [line = ''] = (scope ?? '').split(/\r?\n/)
  const work = line.trim()
  const short = work.length > LONGEST_TITLE ? `${work.slice(0, LONGEST_TITLE - 3)}…` : work
  return section?.trim() || short || 'Purchase order'
}

const lateFirst = (a: { late: boolean }, b: { late: boolean }) => Number(b.late) - Number(a.late)
/** Sorts after every day. */
const NO_DAY = '~'

export function planSiteDue(input: SiteDueInput): SiteDue {
  const { from, through, today, lateWithinDays = SITE_DUE_LATE_DAYS, tasks, suppliers } = input
  const first = addDays(from, -lateWithinDays)
  const isInReach = (day: string | null): day is string => day !== null && first <= day && day <= through
  const lateness = (day: string | null) => {
    const late = day !== null && day < from
    return { late, days_late: late ? daysBetween(day, from) : 0 }
  }

  const deliveries = (input.orders ?? []).flatMap((order): DueDelivery[] => {
    const expected = supplyOrderExpected(order)
    const isOpen = OPEN_SUPPLY_ORDER_STATUSES.includes(order.status) && !storedDay(order.delivered_date)
    if (!isSupplyOrder(order) || !isOpen || !isInReach(expected)) return []
    const supplier = suppliers?.get(order.assignee_id ?? '') ?? null
    const { id, po_number: number = null } = order
    return [{ order_id: id, po_number: number, title: titleOf(order), supplier, expected, ...lateness(expected) }]
  })

  const inspections = tasks.flatMap((task): DueInspection[] => {
    const date = storedDay(task.start_date)
    if (!task.is_gate || isTaskDone(task) || !isInReach(date)) return []
    return [{ task_id: task.id, name: task.name || 'Inspection', date, late: date < from }]
  })

  const taskById = new Map(tasks.map((task) => [task.id, task]))
  const holdPoints = (input.constraints ?? []).flatMap((constraint): DueHoldPoint[] => {
    const task = taskById.get(constraint.task_id)
    if (!isHoldPoint(constraint) || constraint.status !== 'open' || !task || isTaskDone(task)) return []
    const due = holdPointDue(constraint, task)
    if (!isInReach(due)) return []
    const started = holdPointStarted(task)
    return [
      {
        constraint_id: constraint.id,
        task_id: task.id,
        task_name: task.name || 'Task',
        description: constraint.description?.trim() || 'Inspection',
        due,
        task_start: storedDay(task.start_date),
        urgency: holdPointUrgency({ due, started }, today, through),
        started,
        form_template_id: constraint.form_template_id ?? null,
      },
    ]
  })

  const rfis = (input.rfis ?? [])
    .filter((rfi) => rfi.status?.toLowerCase() === 'open' && rfi.impact_on_programme === true)
    .map((rfi): DueQuestion => {
      const answerBy = storedDay(rfi.response_required_by)
      return {
        rfi_id: rfi.id,
        number: rfi.rfi_number ?? null,
        subject: rfi.subject?.trim() || 'RFI',
        answer_by: answerBy,
        ...lateness(answerBy),
        to: rfi.to_party?.trim() || null,
      }
    })

  return {
    deliveries: deliveries.sort(
      (a, b) => lateFirst(a, b) || compareCodes(a.expected, b.expected) || collator.compare(a.title, b.title),
    ),
    inspections: inspections.sort((a, b) => compareCodes(a.date, b.date) || collator.compare(a.name, b.name)),
    hold_points: holdPoints.sort(
      (a, b) => HOLD_POINT_URGENCY_ORDER[a.urgency] - HOLD_POINT_URGENCY_ORDER[b.urgency] || compareCodes(a.due, b.due),
    ),
    rfis: rfis.sort(
      (a, b) =>
        lateFirst(a, b) ||
        compareCodes(a.answer_by ?? NO_DAY, b.answer_by ?? NO_DAY) ||
        numberedCollator.compare(a.number ?? '', b.number ?? ''),
    ),
  }
}
