import { planPointOn } from '@/domain/frame/connections/connection-context'
import { fastenersAtEnd } from '@/domain/frame/connections/panel-junctions'
import type { PointLoad } from '@/domain/frame/design/roof-loads/moments'
import { isAtEnd } from '@/domain/frame/design/roof-loads/panel-studs'
import { screwShearSameGauge } from '@/domain/frame/members/lgs-screws'
import { clamp } from '@/domain/frame/members/member-capacity'
import type { FramePanel } from '@/domain/frame/records/frame-records'
import { type FrameSection, sectionByKey } from '@/domain/joinery/frame-sections'
import type { FrameOpening } from '@/domain/joinery/model/build-model'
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
export function fastenersHold({ height, params }: FramePanel, sections?: readonly FrameSection[]): number {
  const bmt = sectionByKey(params.member, sections)?.profile?.bmt
  return 1000 * fastenersAtEnd(height) * (bmt ? screwShearSameGauge(bmt) : NAIL_KN)
}

/** What a plate brings to a joint. */
export interface JointSide {
  /** What lifts its end, without what hold-downs there take. */
  pull: number
  /** How firmly its end is held, to compare it with the other's. 0 if nothing holds it. */
  hold: number
}

/** What the first plate hands to the other; below 0 it takes. `most` is what the fasteners carry. */
export function handedOver(one: JointSide, other: JointSide, most: number): number {
  const hold = one.hold + other.hold
  const kept = hold > 0 ? ((one.pull + other.pull) * one.hold) / hold : one.pull
  return clamp(one.pull - kept, -most, most)
}

/** The jamb of a doorway so near to a joint that no anchor fits between them. All that lifts it hangs on the next panel. */
export interface HangingJamb {
  /** The doorway's place among the openings of its panel. */
  opening: number
  pull: number
}

export function hangingJamb(
  { panel, anchors, pulls }: Pick<LiftedPlate, 'panel' | 'anchors' | 'pulls'>,
  end: number,
): HangingJamb | null {
  const openings = panel.params.openings ?? []
  const away = ({ x, w }: FrameOpening) => Math.abs(x + w / 2 - end)
  const [doorway] = openings.filter(({ sill = 0 }) => sill === 0).sort((one, other) => away(one) - away(other))
  if (!doorway) return null
  const isBeside = (x: number) => Math.abs(x - end) < away(doorway)
  if (anchors.some(isBeside)) return null
  const lifting = pulls.filter(({ x }) => isBeside(x)).map(({ P }) => P)
  return { opening: openings.indexOf(doorway), pull: Math.max(0, sum(lifting)) }
}

function sideOf(plate: LiftedPlate, end: number): JointSide {
  const jamb = hangingJamb(plate, end)
  if (jamb) return { pull: jamb.pull, hold: 0 }
  const lifting = plate.pulls.filter(({ x, P }) => P > 0 && isAtEnd(end, x)).map(({ P }) => P)
  const held = [...plate.left].filter(([x, N]) => N > 0 && isAtEnd(end, x)).map(([, N]) => N)
  const toAnchor = Math.min(...plate.anchors.map((x) => Math.abs(x - end)))
  // The farther a plate runs on past its last anchor, the more its end gives way: by about the square.
  return { pull: Math.max(0, sum(lifting) - sum(held)), hold: 1 / toAnchor ** 2 }
}

/** What comes to an end, its last stud gets. What goes is taken off the stud that pulls hardest there. */
function pulledMore(plate: LiftedPlate, end: number, P: number): LiftedPlate {
  const rank = (stud: PointLoad) => (P < 0 ? -stud.P : Math.abs(stud.x - end))
  const [stud] = plate.pulls.filter(({ x }) => isAtEnd(end, x)).sort((one, other) => rank(one) - rank(other))
  return { ...plate, pulls: [...plate.pulls, { x: stud?.x ?? end, P }] }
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
