import type { PergolaDesign } from '@/domain/outdoor/pergolas/pergola-record'

/**
 * What keeps a pergola from being certified, and stands neither in its checks nor among its items for the engineer. A roof
 * that falls away from the house's eave may end low.
 */

const LEAST_HEADROOM = 2000

/** Of a roof that meets the ground the design tells itself. */
export function pergolaGaps({ heights: { underBeam } }: PergolaDesign): string[] {
  if (underBeam >= LEAST_HEADROOM || underBeam <= 0) return []
  return [
    `Headroom: the lowest beam leaves ${underBeam} mm under it, ${LEAST_HEADROOM} needed — flatten the pitch, shorten the projection or mount it higher.`,
  ]
}
