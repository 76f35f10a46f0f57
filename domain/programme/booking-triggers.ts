import { DEFAULT_CALENDAR, type WorkingCalendar, workingDayShift } from '@/domain/programme/calendar'
import type { ProgrammeTask } from '@/domain/programme/programme-task'
import { daysBetween, localDay } from '@/domain/shared/days'

export type BookingState = 'requested' | 'tentative' | 'confirmed' | 'reconfirmed' | 'declined' | 'lost_slot'

/** The booking of a task with the company that will do it. Without a state it counts as not booked. */
export interface BookingCommitment {
  task_id: string
  state?: BookingState | null
  company_id?: string | null
  /** A time stamp. */
  last_contact_at?: string | null
}

export interface BookingTrigger {
  task: ProgrammeTask
  commitment: BookingCommitment | null
  action: 'book' | 'chase_reply' | 'reconfirm_week' | 'reconfirm_final'
  /** Calendar days from today. */
  daysToStart: number
  reason: string
}

export interface BookingOptions {
  calendar?: WorkingCalendar
  today?: string
  defaultHorizonDays?: number
  /** How many days ahead a task is booked; nothing for the default. */
  horizonForTask?: (task: ProgrammeTask) => number | null | undefined
}

export const BOOKING_HORIZON_DAYS = 21
/** Up to this many days before the start, a booking is confirmed again. */
export const BOOKING_REMINDER_DAYS = 7
export const FINAL_CONFIRMATION_DAYS = 2
export const CHASE_AFTER_WORKING_DAYS = 2

const NOT_BOOKED = ['unbooked', 'declined', 'lost_slot']

/** Whom to book, chase for a reply or ask to confirm again, the task that starts first at the top. */
export function bookingTriggers(
  tasks: readonly ProgrammeTask[],
  commitments: readonly BookingCommitment[],
  options: BookingOptions = {},
): BookingTrigger[] {
  const { calendar = DEFAULT_CALENDAR, today = localDay(), defaultHorizonDays = BOOKING_HORIZON_DAYS } = options
  const bookings = new Map(commitments.map((commitment) => [commitment.task_id, commitment]))

  const shiftDays = workingDayShift(calendar)
  /** No answer for two working days, by the clock and not by `today`: the time of the request counts too. */
  const replyIsOverdue = (contactedAt: string) =>
    Date.now() >= shiftDays(new Date(contactedAt), CHASE_AFTER_WORKING_DAYS).getTime()

  const triggers = tasks.flatMap((task): BookingTrigger[] => {
    if (!task.start_date || task.status === 'complete' || task.is_milestone || task.start_date < today) return []
    const commitment = bookings.get(task.id) ?? null
    const state = commitment?.state || 'unbooked'
    const daysToStart = daysBetween(today, task.start_date)
    const trigger = (action: BookingTrigger['action'], reason: string) => [
      { task, commitment, action, daysToStart, reason },
    ]

    if (NOT_BOOKED.includes(state)) {
      const horizon = options.horizonForTask?.(task) ?? defaultHorizonDays
      if (daysToStart > horizon) return []
      const booking = state === 'unbooked' ? 'not booked yet' : state
      return trigger('book', `starts in ${daysToStart}d, booking horizon ${horizon}d — ${booking}`)
    }
    if (state === 'requested' && commitment?.last_contact_at && replyIsOverdue(commitment.last_contact_at)) {
      return trigger('chase_reply', 'booking requested, no reply for 2+ working days')
    }
    if (state === 'reconfirmed') return []
    if (daysToStart <= FINAL_CONFIRMATION_DAYS) {
      return trigger('reconfirm_final', `starts in ${daysToStart}d — final confirmation`)
    }
    if ((state === 'tentative' || state === 'confirmed') && daysToStart <= BOOKING_REMINDER_DAYS) {
      return trigger('reconfirm_week', `starts in ${daysToStart}d — reconfirm the booking`)
    }
    return []
  })
  return triggers.sort((a, b) => a.daysToStart - b.daysToStart)
}
