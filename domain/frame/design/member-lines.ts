import { MAX_FRAME_MEMBERS } from '@/domain/joinery/model/model-limits'

/** The brief is at fault, and its message says so to whoever entered it. */
export class UnbuildableSpacing extends Error {}

/**
 * Where joists or battens stand between two edges: the first half a spacing in. A spacing comes from a stored brief that
 * bounds it nowhere, and one of 0 would frame for ever, so what can't be built is an error before anything is framed.
 */
export function memberLines(low: number, high: number, spacing: number, what: string): number[] {
  const count = Math.max(0, Math.ceil((high - low) / spacing - 0.5))
  if (!(spacing > 0) || !(count <= MAX_FRAME_MEMBERS)) {
    throw new UnbuildableSpacing(`${what} can't stand at ${spacing}mm centres — set a spacing that can be built.`)
  }
  return Array.from({ length: count }, (_, index) => low + spacing * (index + 0.5))
}
