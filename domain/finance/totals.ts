import { cents } from '@/domain/shared/rounding'

/** How money is added up wherever it is reported: row by row as it is, and rounded once at the end. */
export const totalOf = <T>(rows: readonly T[], amount: (row: T) => number): number =>
  cents(rows.reduce((total, row) => total + amount(row), 0))

/** The part in percent of the whole; null when the whole is nothing or less. */
export const percentOf = (part: number, whole: number): number | null =>
  whole > 0 ? cents((part / whole) * 100) : null
