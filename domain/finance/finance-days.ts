import { DAY_MS } from '@/domain/shared/days'

/*
 * Days as money views meet them: in rows, in settings, with a time behind them, or missing. What is no day gives null
 * or 0 here, never an error. For days that are known to be sound, `domain/shared/days.ts` is the place.
 */

/** A time point counts as its UTC day, a text as the day that it starts with. */
export type DayLike = Date | string | null | undefined

const WRITTEN_DAY = /^(\d{4})-(\d{2})-(\d{2})/

/** Whole days since 1970. A day past the end of its month rolls over: 30 February is 2 March. */
function dayNumber(day: DayLike): number | null {
  if (!day) return null
  if (day instanceof Date) return Number.isNaN(day.getTime()) ? null : Math.floor(day.getTime() / DAY_MS)
  const written = WRITTEN_DAY.exec(day)
  if (!written) return null
  // Not Date.UTC, which takes the year 26 for 1926.
  return new Date(0).setUTCFullYear(Number(written[1]), Number(written[2]) - 1, Number(written[3])) / DAY_MS
}

export function addDays(day: DayLike, days: number): string | null {
  const number = dayNumber(day)
  return number === null ? null : new Date((number + Math.round(days)) * DAY_MS).toISOString().slice(0, 10)
}

/** The days from the first day to the second: positive when the second is later, 0 when either is no day. */
export function daysBetween(from: DayLike, to: DayLike): number {
  const first = dayNumber(from)
  const second = dayNumber(to)
  return first === null || second === null ? 0 : second - first
}

/** Both bounds are part of the period. An undated row belongs only to a period without bounds. */
export function withinPeriod(day: DayLike, from?: DayLike, to?: DayLike): boolean {
  const number = dayNumber(day)
  const first = dayNumber(from)
  const last = dayNumber(to)
  if (number === null) return first === null && last === null
  return (first === null || number >= first) && (last === null || number <= last)
}

/** How long money is overdue, in days. */
export const AGE_BUCKETS = ['current', '1-30', '31-60', '61-90', '90+'] as const
export type AgeBucket = (typeof AGE_BUCKETS)[number]

export function bucketFor(daysOverdue: number): AgeBucket {
  if (daysOverdue <= 0) return 'current'
  if (daysOverdue <= 30) return '1-30'
  if (daysOverdue <= 60) return '31-60'
  return daysOverdue <= 90 ? '61-90' : '90+'
}
