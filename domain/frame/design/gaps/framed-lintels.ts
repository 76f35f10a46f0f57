import type { MemberUse } from '@/domain/frame/design/gaps/design-gap'
import type { DesignPass } from '@/domain/frame/design/pass/design-pass'
import { LEAST_HEAD } from '@/domain/frame/design/walls/wall-panels'
import { type BeamLoad, checkBeam } from '@/domain/frame/members/beam-check'
import { sectionFor, weak } from '@/domain/frame/members/member-capacity'
import { openingName } from '@/domain/frame/records/frame-key'
import type { FramePanel, FramePart } from '@/domain/frame/records/frame-records'
import { channelSection, type FrameSection } from '@/domain/joinery/frame-sections'
import { isTopPlate, openingOfPart } from '@/domain/joinery/model/frames/wall-members'
import { sum } from '@/domain/shared/numbers'

/**
 * The lintels that walls are framed with. Where the studs are strong, these may be stronger than those checked; where
 * there is little room over the opening, they are cut down to it, and weaker.
 */

/** The lintel over one of a panel's openings, by its place among them. Too low a wall has no room for one. */
export const lintelOver = ({ parts }: FramePanel, opening: number): FramePart | undefined =>
  parts.find((part) => part.role === 'lintel' && openingOfPart(part) === opening)

/** Of a channel, the one that would fit. The key is another one, as span tables hold for the whole section. */
function cutDown(section: FrameSection, depth: number): FrameSection {
  const { profile, grade, area, Ix, Zx, kgPerM } = section
  const key = `${section.key} cut to ${depth}`
  if (profile) return { ...channelSection(key, section.label, { ...profile, web: depth }), grade }
  const left = depth / section.depth
  return { ...section, key, depth, area: area * left, Ix: Ix * left ** 3, Zx: Zx * left ** 2, kgPerM: kgPerM * left }
}

/** The lintel over an opening as it is made; null where none fits. */
export function framedLintel(
  panel: FramePanel,
  opening: number,
  sections?: readonly FrameSection[],
): FrameSection | null {
  const lintel = lintelOver(panel, opening)
  if (!lintel) return null
  const top = Math.min(panel.height, ...panel.parts.filter(isTopPlate).map(({ pos }) => pos[1]))
  const room = top - lintel.pos[1]
  if (room < LEAST_HEAD) return null
  const section = sectionFor(lintel.material, [lintel.h, lintel.d], sections)
  return room + 1 < section.depth ? cutDown(section, room) : section
}

const NO_LINTEL = 'no lintel'

/** The openings without a lintel in walls that carry something. */
export function missingLintels({ panels, checks, spec }: DesignPass): MemberUse[] {
  const checked = new Set(checks.map(({ id }) => id))
  return panels.flatMap((panel) =>
    (panel.params.openings ?? []).flatMap((_opening, index) => {
      const isMissing = checked.has(`lintel:${panel.label}:${index + 1}`) && !framedLintel(panel, index, spec.sections)
      return isMissing ? [{ name: openingName(panel, index), use: Number.POSITIVE_INFINITY, figures: NO_LINTEL }] : []
    }),
  )
}

/** What is left of a lintel that is cut to less than half has an eighth of its stiffness: where that is too weak, it is none. */
export function withoutStrips({ panels, spec }: DesignPass, tooWeak: readonly MemberUse[]): MemberUse[] {
  const isStrip = (panel: FramePanel, opening: number) => {
    const [chosen, framed] = [lintelOver(panel, opening), framedLintel(panel, opening, spec.sections)]
    if (!chosen || !framed) return false
    return framed.depth < sectionFor(chosen.material, [chosen.h, chosen.d], spec.sections).depth / 2
  }
  const strips = new Set(
    panels.flatMap((panel) =>
      (panel.params.openings ?? []).flatMap((_opening, index) =>
        isStrip(panel, index) ? [openingName(panel, index)] : [],
      ),
    ),
  )
  return tooWeak.map(({ name, use, ...said }) => ({ name, use, ...(strips.has(name) ? { figures: NO_LINTEL } : said) }))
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
