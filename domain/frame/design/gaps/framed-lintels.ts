import type { DesignPass } from '@/domain/frame/design/pass/design-pass'
import { type BeamLoad, checkBeam } from '@/domain/frame/members/beam-check'
import { sectionFor, weak } from '@/domain/frame/members/member-capacity'
import type { FramePanel, FramePart } from '@/domain/frame/records/frame-records'
import type { FrameSection } from '@/domain/joinery/frame-sections'
import { isTopPlate, openingOfPart } from '@/domain/joinery/model/frames/wall-members'
import { sum } from '@/domain/shared/numbers'

/** The lintels that walls are framed with. Where the studs are strong, these may be stronger than those checked. */

/** The lintel over one of a panel's openings, by its place among them. Too low a wall has no room for one. */
export const lintelOver = ({ parts }: FramePanel, opening: number): FramePart | undefined =>
  parts.find((part) => part.role === 'lintel' && openingOfPart(part) === opening)

export function framedLintel(
  panel: FramePanel,
  opening: number,
  sections?: readonly FrameSection[],
): FrameSection | null {
  const lintel = lintelOver(panel, opening)
  return lintel ? sectionFor(lintel.material, [lintel.h, lintel.d], sections) : null
}

/** Top plates run on past the studs beside an opening. They bend about half as much as if they ended there. */
const RUNNING_ON = 2

/** How much of a lintel is used. The top plates bend with it, and take their part. */
export function lintelUse(
  { limits, spec }: Pick<DesignPass, 'limits' | 'spec'>,
  { parts }: FramePanel,
  lintel: FrameSection,
  width: number,
  load: BeamLoad,
): number {
  const plates = parts.filter(isTopPlate).map(({ material, h, d }) => sectionFor(material, [h, d], spec.sections))
  const help = RUNNING_ON * sum(plates.map((plate) => (plate.E * weak(plate).I) / (lintel.E * lintel.Ix)))
  return checkBeam(lintel, width, load, limits).ratio / (1 + help)
}
