import type { HouseFrameDesign } from '@/domain/frame/house-frame-design'
import { sum } from '@/domain/shared/numbers'
import { roundTo } from '@/domain/shared/rounding'
import { counted } from '@/domain/shared/texts'

/**
 * What of the roof reaches no footing. The frame's own warnings say where its roof is not laid and where its trusses end,
 * but whoever designs the footings reads the loads alone, which then look complete and are too small.
 */

/** A roof reaches past the floor under it; this much less of it is a part of the house without one. */
const NEARLY_ALL = 0.95

const LOST = 'the loads on the footings lack'

export function roofLoadGaps({ panels, roof, trusses, quantities }: HouseFrameDesign): string[] {
  if (panels.length === 0) return []
  if (roof.blocks.length === 0) {
    return [`For the engineer: the frame has no roof, so ${LOST} its weight, its live load and the wind that lifts it.`]
  }
  const roofM2 = sum(roof.blocks.map(({ rect }) => ((rect.x1 - rect.x0) * (rect.y1 - rect.y0)) / 1_000_000))
  const floorM2 = Math.max(0, ...quantities.perLevel.map(({ floorAreaM2 }) => floorAreaM2))
  const loose = sum(
    trusses.placements.map(({ bearing }) => [bearing?.start, bearing?.end].filter((on) => on === 'none').length),
  )
  return [
    ...(roofM2 < NEARLY_ALL * floorM2
      ? [
          `the roof is laid over ${roundTo(roofM2, 1)} of ${roundTo(floorM2, 1)} m² of floor, so ${LOST} the rest of it.`,
        ]
      : []),
    ...(loose > 0
      ? [
          `${counted(loose, 'truss heel')} ${loose === 1 ? 'has' : 'have'} nothing under ${loose === 1 ? 'it' : 'them'}, so ${LOST} what ${loose === 1 ? 'it brings' : 'they bring'} down.`,
        ]
      : []),
  ].map((gap) => `For the engineer: ${gap}`)
}
