import { planPointOn } from '@/domain/frame/connections/connection-context'
import { fastenersAtEnd } from '@/domain/frame/connections/panel-junctions'
import type { PointLoad } from '@/domain/frame/design/roof-loads/moments'
import { isAtEnd } from '@/domain/frame/design/roof-loads/panel-studs'
import { screwShearSameGauge } from '@/domain/frame/members/lgs-screws'
import { clamp } from '@/domain/frame/members/member-capacity'
import type { FramePanel } from '@/domain/frame/records/frame-records'
import { type FrameSection, sectionByKey } from '@/domain/joinery/frame-sections'
import { dist, dot } from '@/domain/plans/geometry'
import { sum } from '@/domain/shared/numbers'

/**
 * A bottom plate ends with its panel, but where two panels stand in line, their end studs are fixed to each other. So
 * these lift both plates as far, and the one that is held nearer to the joint takes more of what they pull: as much as
 * the fasteners between the studs carry over to it. Places along the panel in mm, forces in N.
 */

export interface LiftedPlate {
  panel: FramePanel
  anchors: readonly number[]
  /** What the hold-downs of its bracing have left for it, by their places. */
  left: ReadonlyMap<number, number>
  /** What its studs lift it with; below 0 they press. */
  pulls: readonly PointLoad[]
}

/** One end of a panel: at 0 or at its length. */
interface PanelEnd {
  panel: FramePanel
  end: number
}
export type PanelJoint = readonly [PanelEnd, PanelEnd]

/** Ends that are nearer than this meet. */
const MEET = 20
/** Panels that turn by less, by the cosine, stand in line. */
const IN_LINE = 0.99

export function jointsInLine(panels: readonly FramePanel[]): PanelJoint[] {
  const ends = panels.flatMap((panel) => [0, panel.length].map((end) => ({ panel, end, at: planPointOn(panel, end) })))
  return ends.flatMap((one, index) =>
    ends
      .slice(index + 1)
      .filter(
        ({ panel, at }) =>
          panel.level === one.panel.level &&
          dist(at, one.at) < MEET &&
          Math.abs(dot(panel.dir, one.panel.dir)) > IN_LINE,
      )
      .map((other): PanelJoint => [one, other]),
  )
}

/** From the middle of one end stud at a joint to that of the other. */
const APART = 45

/** The trusses on each panel. One that stands over a joint stands on the end studs of both panels. */
export function trussesAtJoints(
  trusses: ReadonlyMap<FramePanel, readonly PointLoad[]>,
  joints: readonly PanelJoint[],
): Map<FramePanel, PointLoad[]> {
  const onPanels = new Map([...trusses].map(([panel, loads]) => [panel, [...loads]]))
  const bothWays = joints.flatMap(([one, other]): PanelJoint[] => [
    [one, other],
    [other, one],
  ])
  for (const [from, to] of bothWays) {
    for (const { x, P } of trusses.get(from.panel) ?? []) {
      const past = from.end === 0 ? -x : x - from.end
      const share = clamp(past / APART + 0.5, 0, 1)
      if (share === 0) continue
      onPanels.get(from.panel)?.push({ x: from.end, P: -share * P })
      onPanels.set(to.panel, [...(onPanels.get(to.panel) ?? []), { x: to.end, P: share * P }])
    }
  }
  return onPanels
}

const NAIL_KN = 0.45

/** What the fasteners between two end studs carry. */
function fastenersHold({ height, params }: FramePanel, sections?: readonly FrameSection[]): number {
  const bmt = sectionByKey(params.member, sections)?.profile?.bmt
  return 1000 * fastenersAtEnd(height) * (bmt ? screwShearSameGauge(bmt) : NAIL_KN)
}

/** What a plate brings to a joint. */
export interface JointSide {
  /** What its studs pull there, without what hold-downs take. Below 0 these have some left. */
  pull: number
  /** How firmly its end is held, to compare it with the other's. 0 if nothing holds it. */
  hold: number
}

/** What the first plate hands to the other; below 0 it takes. `most` is what the fasteners carry. */
export function handedOver(one: JointSide, other: JointSide, most: number): number {
  const pull = one.pull + other.pull
  const hold = one.hold + other.hold
  const kept = hold > 0 ? (pull * one.hold) / hold : 0
  // What the hold-downs of one have left does for both.
  const handed = pull > 0 ? one.pull - kept : Math.max(0, one.pull) - Math.max(0, other.pull)
  // Beside a doorway there may be no room for an anchor: then all of the pull hangs on the next panel.
  return one.hold === 0 || other.hold === 0 ? handed : clamp(handed, -most, most)
}

function sideOf({ panel, anchors, left, pulls }: LiftedPlate, end: number): JointSide {
  const doors = (panel.params.openings ?? []).filter(({ sill = 0 }) => sill === 0).map(({ x, w }) => x + w / 2)
  const isBeforeDoors = (place: number) => !doors.some((door) => (door - end) * (door - place) < 0)
  const isAnchored = (place: number) => !isAtEnd(end, place) && isBeforeDoors(place)
  const arm = Math.min(...[...anchors, ...left.keys()].filter(isAnchored).map((place) => Math.abs(place - end)))
  const lifting = pulls.filter(({ x }) => (arm < Number.POSITIVE_INFINITY ? isAtEnd(end, x) : isBeforeDoors(x)))
  const holdDowns = [...left].filter(([place, N]) => isAtEnd(end, place) && N > 0)
  return {
    pull: sum(lifting.map(({ P }) => P)) - sum(holdDowns.map(([, N]) => N)),
    // The farther a plate runs on past its last anchor, the more its end gives way: by about the square.
    hold: 1 / arm ** 2,
  }
}

function pulledMore(plate: LiftedPlate, end: number, P: number): LiftedPlate {
  const [hardest] = plate.pulls.filter(({ x }) => isAtEnd(end, x)).sort((one, other) => other.P - one.P)
  return { ...plate, pulls: [...plate.pulls, { x: hardest?.x ?? end, P }] }
}

/** The plates with what they hand to each other. */
export function joinedPlates(
  plates: readonly LiftedPlate[],
  joints: readonly PanelJoint[],
  sections?: readonly FrameSection[],
): LiftedPlate[] {
  const byPanel = new Map(plates.map((plate) => [plate.panel, plate]))
  for (const [{ panel, end }, other] of joints) {
    const [plate, next] = [byPanel.get(panel), byPanel.get(other.panel)]
    if (!plate || !next) continue
    const handed = handedOver(sideOf(plate, end), sideOf(next, other.end), fastenersHold(panel, sections))
    byPanel.set(panel, pulledMore(plate, end, -handed))
    byPanel.set(other.panel, pulledMore(next, other.end, handed))
  }
  return [...byPanel.values()]
}
