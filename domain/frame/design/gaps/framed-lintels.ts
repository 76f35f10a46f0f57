import { sectionFor } from '@/domain/frame/members/member-capacity'
import type { FramePanel, FramePart } from '@/domain/frame/records/frame-records'
import type { FrameSection } from '@/domain/joinery/frame-sections'

/** The lintels that walls are framed with. Where the studs are strong, these may be stronger than those checked. */

/** The lintel over one of a panel's openings, by its place among them. Too low a wall has no room for one. */
export const lintelOver = ({ parts }: FramePanel, opening: number): FramePart | undefined =>
  parts.find(({ role, label }) => role === 'lintel' && label.endsWith(` — opening ${opening + 1}`))

export function framedLintel(
  panel: FramePanel,
  opening: number,
  sections?: readonly FrameSection[],
): FrameSection | null {
  const lintel = lintelOver(panel, opening)
  return lintel ? sectionFor(lintel.material, [lintel.h, lintel.d], sections) : null
}
