import { formatNumber } from '@/domain/shared/locale'
import { cents } from '@/domain/shared/rounding'

/** How quotes write money and days: the same on every device, whatever its language and zone. */

const MONTHS = 'January February March April May June July August September October November December'.split(' ')

/** $1,234.50; the minus of a negative amount stands behind the dollar sign. */
export const formatQuoteMoney = (amount: number): string => `$${formatNumber(cents(amount), 2)}`

type Day = string | null | undefined

/** 5 March 2026; empty for what is no day. */
export function longDate(day: Day): string {
  const date = dayParts(day)
  return date ? `${Number(date.day)} ${MONTHS[Number(date.month) - 1]} ${date.year}` : ''
}

/** 05/03/2026; empty for what is no day. */
export function shortDate(day: Day): string {
  const date = dayParts(day)
  return date ? `${date.day}/${date.month}/${date.year}` : ''
}

function dayParts(day: Day): { year: string; month: string; day: string } | null {
  const written = /^(\d{4})-(\d\d)-(\d\d)/.exec(day ?? '')
  if (!written) return null
  const [text, year = '', month = '', date = ''] = written
  // Some engines let 30 February roll over into March, others refuse it.
  const moment = new Date(`${text}T00:00:00Z`)
  const isDay = !Number.isNaN(moment.getTime()) && moment.toISOString().startsWith(text)
  return isDay ? { year, month, day: date } : null
}
