import { dayOf } from '@/domain/shared/days'
import { numberOrNull } from '@/domain/shared/numbers'
import { isRecord } from '@/domain/shared/schema'

/**
 * How company finance reads what rows, settings and forms hold: anyone may have written them, so a value can be of any
 * kind or missing.
 */

/** What a check answers that has only a sentence to say. */
export interface Rejection {
  ok: false
  error: string
}

export const reject = (error: string): Rejection => ({ ok: false, error })

/** A block of the finance settings in the organisation's settings document; null when none is stored. */
export function financeBlock(settings: unknown, name: string): Record<string, unknown> | null {
  const finance = isRecord(settings) ? settings.finance : null
  const block = isRecord(finance) ? finance[name] : null
  return isRecord(block) ? block : null
}

/** Unlike in `numberOrNull`, a null or an empty text was put there, and reads 0. Only what is missing is no number. */
export const readNumber = (value: unknown): number | null => (value === null || value === '' ? 0 : numberOrNull(value))

/** The same where true and false count as numbers too: 1 and 0. */
export const readLooseNumber = (value: unknown): number | null =>
  typeof value === 'boolean' ? Number(value) : readNumber(value)

/** An amount that can't be read counts 0. */
export const readAmount = (value: unknown): number => numberOrNull(value) ?? 0

/** The day of a date or a time stamp. */
export const readDay = (value: unknown): string | null =>
  typeof value === 'string' && value.length >= 10 ? dayOf(value) : null

export const isIdText = (text: string): boolean => /^[0-9a-f]{8}(-[0-9a-f]{4}){3}-[0-9a-f]{12}$/i.test(text)

export const isId = (value: unknown): value is string => typeof value === 'string' && isIdText(value)
