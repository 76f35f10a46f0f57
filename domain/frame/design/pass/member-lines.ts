import { checkSpacing } from '@/domain/frame/design/pass/unbuildable'

/** The places of joists or battens between two edges: the first is half a spacing in. */
export function memberLines(low: number, high: number, spacing: number, what: string): number[] {
  checkSpacing(high - low, spacing, what)
  const count = Math.max(0, Math.ceil((high - low) / spacing - 0.5))
  return Array.from({ length: count }, (_, index) => low + spacing * (index + 0.5))
}
