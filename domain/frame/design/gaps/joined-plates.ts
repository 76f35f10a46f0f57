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
  /** What bends its end, as a pull at its last stud, without what hold-downs take. Below 0 these have some left. */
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

/** Doorways have no plate: whether a place is on the piece that ends there. */
function isOnLastPiece({ params }: FramePanel, end: number, x: number): boolean {
  const doorways = (params.openings ?? []).filter(({ sill = 0 }) => sill === 0)
  return doorways.every((door) => Math.abs(x - end) < Math.abs(door.x + door.w / 2 - end))
}

/** How far from an end of a plate its last stud and its last anchor are. */
interface LastOnes {
  stud: number
  /** Infinitely far, where a doorway leaves no room for one. */
  anchor: number
}

function lastOnes({ panel, anchors, left, pulls }: LiftedPlate, end: number): LastOnes {
  const stud = Math.min(...pulls.map(({ x }) => Math.abs(x - end)))
  const places = [...anchors, ...left.keys()].filter((x) => !isAtEnd(end, x) && isOnLastPiece(panel, end, x))
  return { stud: isAtEnd(0, stud) ? stud : 0, anchor: Math.min(...places.map((x) => Math.abs(x - end))) }
}

/** How much a pull so far from an end bends the plate over its last anchor: 1 at the last stud, less at those before it. */
const leverAt = ({ stud, anchor }: LastOnes, away: number): number =>
  anchor < Number.POSITIVE_INFINITY ? (anchor - away) / (anchor - stud) : 1

function sideOf(plate: LiftedPlate, end: number): JointSide {
  const last = lastOnes(plate, end)
  const isAnchored = last.anchor < Number.POSITIVE_INFINITY
  const lifting = plate.pulls.filter(({ x }) => (isAnchored ? isAtEnd(end, x) : isOnLastPiece(plate.panel, end, x)))
  const holdDowns = [...plate.left].filter(([x, N]) => isAtEnd(end, x) && N > 0).map(([x, N]) => ({ x, P: -N }))
  return {
    pull: sum([...lifting, ...holdDowns].map(({ x, P }) => P * leverAt(last, Math.abs(x - end)))),
    // The farther a plate runs on past its last anchor, the more its end gives way: by about the square.
    hold: 1 / (last.anchor - last.stud) ** 2,
  }
}

/**
 * What comes to an end, its last stud gets. What goes is taken off the stud that pulls hardest, by as much bending: the
 * last one may pull less than that, and a plate isn't bent by what presses on it.
 */
function pulledMore(plate: LiftedPlate, end: number, P: number): LiftedPlate {
  const rank = (stud: PointLoad) => (P < 0 ? -stud.P : Math.abs(stud.x - end))
  const [stud] = plate.pulls.filter(({ x }) => isAtEnd(end, x)).sort((one, other) => rank(one) - rank(other))
  const x = stud?.x ?? end
  return { ...plate, pulls: [...plate.pulls, { x, P: P / leverAt(lastOnes(plate, end), Math.abs(x - end)) }] }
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
