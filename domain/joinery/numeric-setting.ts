/** The least and the most of something, both included. */
export type Band = readonly [least: number, most: number]

/**
 * A number out of a unit's settings, held within its band. What is missing or no number takes the default, but a
 * setting that was emptied (null or "") counts as 0, and so as the least. Where the two ends cross, the most holds.
 */
export function numericSetting(value: unknown, [least, most]: Band, byDefault: number): number {
  const isRead = value === null || typeof value === 'number' || typeof value === 'string'
  const number = isRead ? Number(value) : Number.NaN
  return Number.isFinite(number) ? Math.min(most, Math.max(least, number)) : byDefault
}
