import { ascending } from '@/domain/frame/bracing/design-bracing'
import { isUnder, planPointOn } from '@/domain/frame/connections/connection-context'
import { type BracingPush, type BracingPushes, gustsFromAbove } from '@/domain/frame/design/gaps/bracing-pushes'
import { CLEARLY, type DesignGap, type MemberUse, usedUp } from '@/domain/frame/design/gaps/design-gap'
import { liftedAnchors } from '@/domain/frame/design/gaps/lifted-anchors'
import { pushesOnStuds } from '@/domain/frame/design/gaps/pressed-studs'
import type { DesignPass } from '@/domain/frame/design/pass/design-pass'
import { bottomPlateUse, pullsOnPlates } from '@/domain/frame/design/roof-loads/lifted-plates'
import { groupBy } from '@/domain/shared/lists'
import { sum } from '@/domain/shared/numbers'

/** What the wind lifts with the roof, harder than it is held. */

/** The footings' engineer must know of it too: the loads on the footings list each anchor with an even uplift. */
export const WEAK_ANCHORS =
  'Anchors of bottom plates beside openings also take the uplift over these, and here it is more than they hold — the engineer ties these jambs down'

/** Walls of middle storeys under the ends of bracing walls: the tie below each holds its own storey's pull alone. */
function tiesUnderTies({ storeys, panels, bracing }: DesignPass): string[] {
  const byLabel = new Map(panels.map((panel) => [panel.label, panel]))
  const lowest = storeys[0]?.index
  const walls = bracing.elements.flatMap(({ panel: label, level, x0, x1, holdDownKN }) => {
    const panel = byLabel.get(label)
    if (!panel || !(holdDownKN > 0) || level - 1 === lowest) return []
    return [x0, x1].flatMap((x) =>
      panels.filter((below) => isUnder(below, level, planPointOn(panel, x))).map((below) => below.label),
    )
  })
  return [...new Set(walls)]
}

/** The panels whose bottom plates the studs bend too far between their anchors. Hold-downs of bracing hold them too. */
export function liftedPlates(pass: DesignPass, bracing: BracingPushes): MemberUse[] {
  const anchors = new Map(pass.tieDown?.anchors.map(({ panel, positions }) => [panel, positions]))
  const byRoof = pullsOnPlates(pass)
  const uses = pass.panels.map((panel) => {
    const ownBracing = (bracing.get(panel) ?? []).filter(({ isFromAbove }) => !isFromAbove)
    const held = ascending([...(anchors.get(panel.label) ?? []), ...ownBracing.map(({ x }) => x)])
    const usedBy = (pushes: readonly BracingPush[]): number => {
      const onStuds = pushesOnStuds(panel, pushes).map(({ x, kN }) => ({ x, P: -1000 * kN }))
      const atPlaces = groupBy([...(byRoof.get(panel) ?? []), ...onStuds], ({ x }) => x)
      const pulls = [...atPlaces].map(([x, loads]) => ({ x, P: sum(loads.map(({ P }) => P)) }))
      return bottomPlateUse(panel, pulls, held, pass.spec.sections)
    }
    return { name: panel.label, use: Math.max(...[[], ...gustsFromAbove(bracing, panel)].map(usedBy)) }
  })
  return uses.filter(({ use }) => use > CLEARLY)
}

/** Trusses that stand on two walls: the low end of each is the heel that the connections show. */
const trussesOnTwoWalls = ({ placements }: DesignPass): string[] => [
  ...new Set(
    placements.filter(({ role, bearing }) => role === 'mono' && bearing.end === 'wall').map(({ mark }) => mark),
  ),
]

export const tieDownGaps = (pass: DesignPass): DesignGap[] => [
  { matter: WEAK_ANCHORS, members: usedUp(liftedAnchors(pass, 'lowest')) },
  {
    matter:
      'Fixings of bottom plates to the floor also take the uplift over openings beside them, and here it is more than they hold — the engineer ties these jambs down',
    members: usedUp(liftedAnchors(pass, 'upper')),
  },
  {
    matter:
      'Ties through a floor hold the pull of the storey on it alone, not that of the storeys above — the engineer sizes those under these walls for all of them',
    members: tiesUnderTies(pass),
  },
  {
    matter:
      'Skillion trusses are tied down at both ends, but the connections show only one, and count only its screws or nails — the other end gets the same',
    members: trussesOnTwoWalls(pass),
  },
]
