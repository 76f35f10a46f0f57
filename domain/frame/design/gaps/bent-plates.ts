import { type BracingPush, type BracingPushes, gustsFromAbove } from '@/domain/frame/design/gaps/bracing-pushes'
import { CLEARLY, type MemberUse } from '@/domain/frame/design/gaps/design-gap'
import type { DesignPass } from '@/domain/frame/design/pass/design-pass'
import { loadsOnPanels } from '@/domain/frame/design/roof-loads/down-the-storeys'
import { continuousMoment, type PointLoad } from '@/domain/frame/design/roof-loads/moments'
import { fullStuds } from '@/domain/frame/design/roof-loads/panel-studs'
import { roofOnPanels } from '@/domain/frame/design/roof-loads/truss-heels'
import { sectionFor } from '@/domain/frame/members/member-capacity'
import { flatMoment } from '@/domain/frame/members/moments-held'
import { DEFAULT_LIMITS, K1_GUST } from '@/domain/frame/records/design-loads'
import type { FramePanel } from '@/domain/frame/records/frame-records'
import type { FrameSection } from '@/domain/joinery/frame-sections'
import { isTopPlate } from '@/domain/joinery/model/frames/wall-members'

/**
 * Trusses and joists also stand between two studs, where only the top plate carries them. No check sizes it, so here is
 * a rough one, by which the engineer learns of the plates that are too weak. Lengths in mm, forces in N.
 */

/** The moment that a panel's top plates carry together, in N·mm. Null where it has none. */
function topPlatesHold(
  { parts }: Pick<FramePanel, 'parts'>,
  sections?: readonly FrameSection[],
  k1 = DEFAULT_LIMITS.k1Imposed,
): number | null {
  const plates = parts.filter(isTopPlate)
  const [plate] = plates
  if (!plate) return null
  const section = sectionFor(plate.material, [plate.h, plate.d], sections)
  return plates.length * flatMoment(section, k1, plate.w)
}

/** How much of a panel's top plates its loads use; 1 is all. Plates run on over their studs. Lintels are checked. */
export function topPlateUse(
  { parts, params }: Pick<FramePanel, 'parts' | 'params'>,
  loads: readonly PointLoad[],
  sections?: readonly FrameSection[],
  k1 = DEFAULT_LIMITS.k1Imposed,
): number {
  const holds = topPlatesHold({ parts }, sections, k1)
  if (holds === null) return 0
  const studs = fullStuds({ parts }).map(({ x }) => x)
  const isOnPlate = ({ x: place }: PointLoad): boolean => {
    const [from, to] = [studs.findLast((x) => x <= place), studs.find((x) => x > place)]
    const isBay = from !== undefined && to !== undefined
    return isBay && !params.openings?.some(({ x, w }) => x + w / 2 > from && x + w / 2 < to)
  }
  return continuousMoment(studs, loads.filter(isOnPlate)) / holds
}

/** What presses on each panel's top plates. The ends of girders and beams have a search of their own. */
export const pressOnPlates = (pass: DesignPass): Map<FramePanel, PointLoad[]> =>
  new Map(
    [...loadsOnPanels(pass)].map(([panel, loads]) => [
      panel,
      loads.map(({ x, G, Q }) => ({ x, P: 1.2 * G + 1.5 * Q })),
    ]),
  )

const asLoads = (pushes: readonly BracingPush[]): PointLoad[] => pushes.map(({ x, kN }) => ({ x, P: 1000 * kN }))

/** The panels whose top plates are clearly too weak for what stands on them, or for the wind on the roof and the bracing. */
export function bentPlates(pass: DesignPass, bracing: BracingPushes): MemberUse[] {
  const { tieDown, spec } = pass
  const pressing = pressOnPlates(pass)
  const lifted = roofOnPanels(pass, tieDown?.netUpliftKPa ?? 0)
  const uses = pass.panels.map((panel) => {
    const use = Math.max(
      topPlateUse(panel, pressing.get(panel) ?? [], spec.sections),
      ...[lifted.get(panel) ?? [], ...gustsFromAbove(bracing, panel).map(asLoads)].map((loads) =>
        topPlateUse(panel, loads, spec.sections, K1_GUST),
      ),
    )
    return { name: panel.label, use }
  })
  return uses.filter(({ use }) => use > CLEARLY)
}
