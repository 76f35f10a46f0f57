/** A number from a row or a form: null, undefined, "" and whatever is no finite number are absent. */
export function numberOrNull(value: unknown): number | null {
  if (value === null || value === undefined || value === '') return null
  const number = typeof value === 'number' ? value : typeof value === 'string' ? Number(value) : Number.NaN
  return Number.isFinite(number) ? number : null
}

/** A number that is simply left out of a sum when it is absent. */
export const numberOrZero = (value: unknown): number => numberOrNull(value) ?? 0
