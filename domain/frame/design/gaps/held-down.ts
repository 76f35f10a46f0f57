import { connectorTable } from '@/domain/frame/bracing/connectors'
import { ascending } from '@/domain/frame/bracing/design-bracing'
import { isUnder, planPointOn } from '@/domain/frame/connections/connection-context'
import type { BracingPush, BracingPushes } from '@/domain/frame/design/gaps/bracing-pushes'
import { CLEARLY, type DesignGap, type MemberUse, usedUp } from '@/domain/frame/design/gaps/design-gap'
import { joinedPlates, jointsInLine, type LiftedPlate, trussesAtJoints } from '@/domain/frame/design/gaps/joined-plates'
import { liftedAnchors } from '@/domain/frame/design/gaps/lifted-anchors'
import { pushesOnStuds } from '@/domain/frame/design/gaps/pressed-studs'
import type { DesignPass } from '@/domain/frame/design/pass/design-pass'
import { bottomPlateUse, liftingTrusses, pullsOnPlates, sharedAt } from '@/domain/frame/design/roof-loads/lifted-plates'
import type { PointLoad } from '@/domain/frame/design/roof-loads/moments'
import { shareOf } from '@/domain/frame/design/roof-loads/panel-studs'
import type { FramePanel } from '@/domain/frame/records/frame-records'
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

/** What the hold-downs of a panel's bracing have left for its bottom plate in a gust, in N, by their places. */
function leftInHoldDowns(
  { tieDown, bracing, spec }: DesignPass,
  { label }: FramePanel,
  gust: readonly BracingPush[],
): Map<number, number> {
  const connectors = connectorTable(spec.tieDown?.connectors)
  const capacities = new Map(
    tieDown?.holdDowns.map(({ element, connector }) => [element, connectors.get(connector ?? '')?.capacityKN ?? 0]),
  )
  const ends = [
    ...bracing.elements
      .filter(({ panel }) => panel === label)
      .flatMap(({ id, x0, x1 }) => [x0, x1].map((x) => ({ x, kN: capacities.get(id) ?? 0 }))),
    ...gust.filter(({ isFromAbove }) => !isFromAbove),
  ]
  const atPlaces = groupBy(ends, ({ x }) => Math.round(x))
  return new Map([...atPlaces].map(([x, together]) => [x, 1000 * sum(together.map(({ kN }) => kN))]))
}

interface HeldPlate {
  /** The places where the plate is held. */
  held: number[]
  pulls: readonly PointLoad[]
}

/** A hold-down this near to an anchor stands in for it. As two they would clamp the plate. */
const TOGETHER = 30

/**
 * How the plate is held, first with all hold-downs, then without those that gave way. One that has too little left takes
 * that off the pulls around it, and holds no further.
 */
function waysHeld(
  anchors: readonly number[],
  left: ReadonlyMap<number, number>,
  pulls: readonly PointLoad[],
): HeldPlate[] {
  const holdDowns = [...left.keys()]
  const apart = anchors.filter((at) => holdDowns.every((x) => Math.abs(x - at) > TOGETHER))
  const held = ascending([...apart, ...holdDowns])
  const shareAt = (at: number, { x }: PointLoad) => shareOf(held, held.indexOf(at), x)
  const weak = [...left].flatMap(([at, holds]) => {
    const pull = sum(pulls.map((load) => load.P * shareAt(at, load)))
    return pull > holds ? [{ at, taken: Math.max(0, holds) / pull }] : []
  })
  if (weak.length === 0) return [{ held, pulls }]
  const others = new Map([...left].filter(([place]) => !weak.some(({ at }) => at === place)))
  const rest = pulls.map((load) => ({
    ...load,
    P: load.P * (1 - sum(weak.map(({ at, taken }) => taken * shareAt(at, load)))),
  }))
  return [{ held, pulls }, ...waysHeld(anchors, others, rest)]
}

/** The panels whose bottom plates the studs bend too far between their anchors. Hold-downs of bracing help, if they can. */
export function liftedPlates(pass: DesignPass, bracing: BracingPushes): MemberUse[] {
  const { panels, tieDown, spec } = pass
  const anchorsOf = new Map(tieDown?.anchors.map(({ panel, positions }) => [panel, positions]))
  const joints = jointsInLine(panels)
  const joined = joints.flat()
  const byRoof = pullsOnPlates(pass, trussesAtJoints(liftingTrusses(pass), joints))

  const plateIn = (panel: FramePanel, gust: string | null): LiftedPlate => {
    const pushes = (bracing.get(panel) ?? []).filter((push) => push.gust === gust)
    const fromAbove = pushes.filter(({ isFromAbove }) => isFromAbove)
    const corners = [0, panel.length].filter((end) => !joined.some((side) => side.panel === panel && side.end === end))
    return {
      panel,
      anchors: anchorsOf.get(panel.label) ?? [],
      left: leftInHoldDowns(pass, panel, pushes),
      pulls: [
        ...sharedAt(corners, byRoof.get(panel) ?? []),
        ...pushesOnStuds(panel, fromAbove).map(({ x, kN }) => ({ x, P: -1000 * kN })),
      ],
    }
  }
  const shareUsed = ({ panel, anchors, left, pulls }: LiftedPlate): number => {
    const atPlaces = [...groupBy(pulls, ({ x }) => x)].map(([x, loads]) => ({ x, P: sum(loads.map(({ P }) => P)) }))
    const lifting = atPlaces.filter(({ P }) => P > 0)
    const ways = waysHeld(anchors, left, lifting)
    return Math.max(...ways.map((way) => bottomPlateUse(panel, way.pulls, way.held, spec.sections)))
  }

  const gusts = new Set([null, ...[...bracing.values()].flat().map(({ gust }) => gust)])
  return [...gusts].flatMap((gust) => {
    const plates = panels.map((panel) => plateIn(panel, gust))
    return joinedPlates(plates, joints, spec.sections)
      .map((plate) => ({ name: plate.panel.label, use: shareUsed(plate) }))
      .filter(({ use }) => use > CLEARLY)
  })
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
