import type { MemberUse } from '@/domain/frame/design/gaps/design-gap'
import type { DesignPass } from '@/domain/frame/design/pass/design-pass'
import { floorOnPanels } from '@/domain/frame/design/roof-loads/joist-ends'
import { type PointLoad, spanMoment } from '@/domain/frame/design/roof-loads/moments'
import { fullStuds } from '@/domain/frame/design/roof-loads/panel-studs'
import { roofOnPanels } from '@/domain/frame/design/roof-loads/truss-heels'
import { caps, sectionFor, weakMoment } from '@/domain/frame/members/member-capacity'
import type { FramePanel } from '@/domain/frame/records/frame-records'
import type { FrameSection } from '@/domain/joinery/frame-sections'

/**
 * Trusses and joists also stand between two studs, where only the top plate carries them. No check sizes it, so here is
 * a rough one, by which the engineer learns of the plates that are too weak. Lengths in mm, forces in N.
 */

/** How long a load lasts, as a factor on the strength of timber: that of a roof or a floor, and a gust. */
const IMPOSED = 0.8
const GUST = 1

/** The moment that a panel's top plates carry together, in N·mm. Null where it has none. */
export function topPlatesHold(
  { parts }: Pick<FramePanel, 'parts'>,
  sections?: readonly FrameSection[],
  k1 = IMPOSED,
): number | null {
  const plates = parts.filter(({ role, label }) => role === 'plate' && label.startsWith('Top plate'))
  const [plate] = plates
  if (!plate) return null
  const section = sectionFor(plate.material, [plate.h, plate.d], sections)
  return plates.length * weakMoment(caps(section, k1, plate.w, plate.w), section)
}

/** How much of a panel's top plates its loads use, in the worst bay between studs; 1 is all. Lintels are checked. */
export function topPlateUse(
  { parts, params }: Pick<FramePanel, 'parts' | 'params'>,
  loads: readonly PointLoad[],
  sections?: readonly FrameSection[],
  k1 = IMPOSED,
): number {
  const holds = topPlatesHold({ parts }, sections, k1)
  if (holds === null) return 0
  const studs = fullStuds({ parts }).map(({ x }) => x)
  const bays = studs.slice(1).map((to, index) => ({ from: studs[index] ?? to, to }))
  const uses = bays.map(({ from, to }) => {
    if (params.openings?.some(({ x, w }) => x + w / 2 > from && x + w / 2 < to)) return 0
    const own = loads.filter(({ x }) => x > from && x < to).map(({ x, P }) => ({ x: x - from, P }))
    return spanMoment(to - from, own) / holds
  })
  return Math.max(0, ...uses)
}

/** How much of its top plates each panel uses, when roof and floor press on them and when the wind lifts the roof. */
export function bentPlates(pass: DesignPass): MemberUse[] {
  const { loads, roof, tieDown, spec } = pass
  const trusses = roofOnPanels(pass, 1.2 * loads.roofG[roof?.cladding ?? 'sheet'] + 1.5 * loads.roofQ)
  const joists = floorOnPanels(pass, 1.2 * loads.floorG + 1.5 * loads.floorQ)
  const lifted = roofOnPanels(pass, tieDown?.netUpliftKPa ?? 0)
  return pass.panels.map((panel) => {
    const pressing = [...(trusses.get(panel) ?? []), ...(joists.get(panel) ?? [])]
    const use = Math.max(
      topPlateUse(panel, pressing, spec.sections),
      topPlateUse(panel, lifted.get(panel) ?? [], spec.sections, GUST),
    )
    return { name: panel.label, use }
  })
}
