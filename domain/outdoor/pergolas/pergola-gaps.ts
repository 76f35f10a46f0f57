import type { PergolaDesign } from '@/domain/outdoor/pergolas/pergola-record'

/**
 * What keeps a pergola from being certified, and stands neither in its checks nor among its items for the engineer. A roof
 * that falls away from the house's eave may end low.
 */

const LEAST_HEADROOM = 2000

/** What to do about it the design warns of. Of a roof that meets the ground it tells itself. */
export const pergolaGaps = ({ heights: { underBeam } }: PergolaDesign): string[] =>
  underBeam >= LEAST_HEADROOM || underBeam <= 0
    ? []
    : [`Headroom: the lowest beam leaves ${underBeam} mm under it, ${LEAST_HEADROOM} needed.`]
