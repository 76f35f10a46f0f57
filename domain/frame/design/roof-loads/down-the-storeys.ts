import { isUnder, planPointOn } from '@/domain/frame/connections/connection-context'
import type { DesignPass } from '@/domain/frame/design/pass/design-pass'
import { floorOnPanels } from '@/domain/frame/design/roof-loads/joist-ends'
import type { PointLoad } from '@/domain/frame/design/roof-loads/moments'
import { shareOf } from '@/domain/frame/design/roof-loads/panel-studs'
import { girderPress, heelsOnWalls, roofOnPanels } from '@/domain/frame/design/roof-loads/truss-heels'
import type { FramePanel, PlanPoint } from '@/domain/frame/records/frame-records'
import { wallMemberOf } from '@/domain/joinery/model/frames/wall-members'
import { dot, sub } from '@/domain/plans/geometry'

/**
 * How what stands on an upper wall reaches the wall below: by its studs, and from over an opening by those beside it.
 * Nothing between the storeys spreads it along the wall: joists, and the blocking between them, hand it straight down.
 */

/** Permanent and live, in N; `x` is a place along the panel. */
export interface StandingLoad {
  x: number
  G: number
  Q: number
}

type LoadsOnPanels = Map<FramePanel, StandingLoad[]>

function put(loads: LoadsOnPanels, panel: FramePanel, load: StandingLoad): void {
  const others = loads.get(panel)
  if (others) others.push(load)
  else loads.set(panel, [load])
}

/** Walls that turn by less, by the cosine, stand along each other. */
const PARALLEL = 0.99

const levelOf = ({ level = 0 }: FramePanel): number => level

/** Where a panel stands on the wall below, by places along it. */
function footing(upper: FramePanel, panels: readonly FramePanel[]) {
  const below = panels.filter(
    (panel) => levelOf(panel) === levelOf(upper) - 1 && Math.abs(dot(panel.dir, upper.dir)) > PARALLEL,
  )
  return (x: number): { panel: FramePanel; x: number } | null => {
    const at = planPointOn(upper, x)
    const panel = below.find((candidate) => isUnder(candidate, levelOf(upper), at))
    return panel ? { panel, x: dot(sub(at, panel.origin), panel.dir) } : null
  }
}

/** The studs under the top plate or a lintel. Across an opening, its two jack studs are neighbours. */
export const legsOf = ({ parts }: FramePanel): number[] =>
  parts
    .filter((part) => part.role === 'stud' && wallMemberOf(part) !== 'cripple')
    .map(({ pos, w }) => pos[0] + w / 2)
    .sort((one, other) => one - other)

/** What each of a panel's legs has of the loads on it. */
export function loadsOnLegs(panel: FramePanel, loads: readonly StandingLoad[]): StandingLoad[] {
  const legs = legsOf(panel)
  return legs.map((x, index) => {
    const leg = { x, G: 0, Q: 0 }
    for (const load of loads) {
      const share = shareOf(legs, index, load.x)
      leg.G += share * load.G
      leg.Q += share * load.Q
    }
    return leg
  })
}

/** Adds to the loads on each panel what comes down from the storeys above. */
function bringDownStoreys(panels: readonly FramePanel[], loads: LoadsOnPanels): void {
  for (const upper of [...panels].sort((one, other) => levelOf(other) - levelOf(one))) {
    const own = loads.get(upper)
    if (!own || levelOf(upper) === 0) continue
    const under = footing(upper, panels)
    for (const { x, G, Q } of loadsOnLegs(upper, own)) {
      const place = G + Q > 0 ? under(x) : null
      if (place) put(loads, place.panel, { x: place.x, G, Q })
    }
  }
}

/** Whether a place on a storey's walls has openings alone under it. Where walls meet, the other one may hold it. */
export function isOverOpenings(panels: readonly FramePanel[], level: number, at: PlanPoint): boolean {
  const under = panels.filter((panel) => isUnder(panel, level + 1, at))
  const isOpen = ({ origin, dir, params }: FramePanel) => {
    const place = dot(sub(at, origin), dir)
    return params.openings?.some(({ x, w }) => place > x && place < x + w)
  }
  return under.length > 0 && under.every(isOpen)
}

/** Girders over openings. What the others use up is searched for in all storeys under them. */
function girdersOverOpenings(pass: DesignPass): Map<FramePanel, PointLoad[]> {
  const onPanels = new Map<FramePanel, PointLoad[]>()
  for (const { truss, type, at } of heelsOnWalls(pass)) {
    const panel = pass.panels.find((candidate) => isUnder(candidate, truss.level + 1, at))
    if (!type.girder || !panel || !isOverOpenings(pass.panels, truss.level, at)) continue
    const load = { x: dot(sub(at, panel.origin), panel.dir), P: girderPress(pass, type, 1) }
    onPanels.set(panel, [...(onPanels.get(panel) ?? []), load])
  }
  return onPanels
}

/** What stands on each panel: roof, floors, and those of the storeys above. The weight of the walls is not in it. */
export function loadsOnPanels(pass: DesignPass): LoadsOnPanels {
  const { panels, loads, roof } = pass
  const roofG = loads.roofG[roof?.cladding ?? 'sheet']
  const onPanels: LoadsOnPanels = new Map()
  const add = (perKPa: ReadonlyMap<FramePanel, readonly PointLoad[]>, G: number, Q: number) => {
    for (const [panel, points] of perKPa) {
      for (const { x, P } of points) put(onPanels, panel, { x, G: P * G, Q: P * Q })
    }
  }
  add(roofOnPanels(pass, 1), roofG, loads.roofQ)
  add(girdersOverOpenings(pass), roofG, loads.roofQ)
  add(floorOnPanels(pass, 1), loads.floorG, loads.floorQ)
  bringDownStoreys(panels, onPanels)
  return onPanels
}

/** Where the studs beside upper openings stand on the panels below. */
export function jambsOnPanels(panels: readonly FramePanel[]): { panel: FramePanel; x: number }[] {
  return panels.flatMap((upper) => {
    const openings = upper.params.openings ?? []
    if (openings.length === 0 || levelOf(upper) === 0) return []
    const under = footing(upper, panels)
    const legs = legsOf(upper)
    return openings
      .flatMap(({ x, w }) => [legs.findLast((leg) => leg < x), legs.find((leg) => leg > x + w)])
      .flatMap((jamb) => (jamb === undefined ? [] : (under(jamb) ?? [])))
  })
}
