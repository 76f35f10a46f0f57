import { addDays, dayInZone, HOME_ZONE, SHORT_MONTHS } from '@/domain/shared/days'
import { isIsoDate } from '@/domain/tasks/record'

export { addDays, daysBetween, isoWeekday, mondayOf, SHORT_MONTHS as MONTH_NAMES } from '@/domain/shared/days'

/** How many days a month has. The month counts from 0. */
export function daysInMonth(year: number, month: number): number {
  if (month === 1) return (year % 4 === 0 && year % 100 !== 0) || year % 400 === 0 ? 29 : 28
  return [3, 5, 8, 10].includes(month) ? 30 : 31
}

/** A day of the calendar, held back to the end of its month. The month counts from 1. */
export function dayInMonth(year: number, month: number, day: number): string {
  const date = Math.min(day, daysInMonth(year, month - 1))
  return `${String(year).padStart(4, '0')}-${String(month).padStart(2, '0')}-${String(date).padStart(2, '0')}`
}

/** The day so many months later: 31 January plus a month is the last day of February. */
export function addMonths(day: string, months: number, preferredDay?: number): string {
  const [year = 0, month = 1, date = 1] = addDays(day, 0).split('-').map(Number)
  const count = year * 12 + month - 1 + months
  return dayInMonth(Math.floor(count / 12), (((count % 12) + 12) % 12) + 1, preferredDay ?? date)
}

export interface LocalNow {
  today: string
  /** The hour from 0 to 23. */
  hour: number
}

/** The firm's own day and hour. A zone that is missing or unknown counts as Brisbane. */
export function taskLocalNow(instant: Date, timeZone?: string | null): LocalNow {
  const zone = timeZone || HOME_ZONE
  const today = dayInZone(instant, zone)
  if (today === null) return taskLocalNow(instant)
  const hour = new Intl.DateTimeFormat('en-GB', { timeZone: zone, hour: '2-digit', hourCycle: 'h23' }).format(instant)
  return { today, hour: Number(hour) % 24 } // some engines write midnight as 24
}

/** The day as "5 Mar", or "no date". */
export function shortDate(value: unknown): string {
  if (!isIsoDate(value)) return 'no date'
  const month = SHORT_MONTHS[Number(value.slice(5, 7)) - 1]
  return month ? `${Number(value.slice(8))} ${month}` : 'no date'
}
