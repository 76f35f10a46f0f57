import { MAX_FRAME_MEMBERS } from '@/domain/joinery/model/model-limits'

/** The brief is at fault, and its message says so to whoever entered it. */
export class UnbuildableSpacing extends Error {}

/** A spacing comes from a stored brief that bounds it nowhere, and a tiny one would frame for ever. */
export function checkSpacing(length: number, spacing: number, what: string): void {
  if (!(spacing > 0) || !(length / spacing <= MAX_FRAME_MEMBERS)) {
    throw new UnbuildableSpacing(`${what} can't stand at ${spacing}mm centres — set a spacing that can be built.`)
  }
}

/** Where joists or battens stand between two edges: the first half a spacing in. */
export function memberLines(low: number, high: number, spacing: number, what: string): number[] {
  checkSpacing(high - low, spacing, what)
  const count = Math.max(0, Math.ceil((high - low) / spacing - 0.5))
  return Array.from({ length: count }, (_, index) => low + spacing * (index + 0.5))
}
