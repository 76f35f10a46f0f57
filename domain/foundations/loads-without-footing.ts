import type { FootingSelection } from '@/domain/foundations/footing-selection'
import type { ModuleDesign } from '@/domain/foundations/module-design'
import { wallsOnModules } from '@/domain/foundations/walls-on-modules'
import { distToSeg } from '@/domain/frame/design/segment-distance'
import type { FoundationLoads } from '@/domain/frame/foundation-loads'
import type { HouseFrameDesign } from '@/domain/frame/house-frame-design'
import { dist } from '@/domain/plans/geometry'
import { sum } from '@/domain/shared/numbers'
import { roundTo } from '@/domain/shared/rounding'

/**
 * What the house brings down that no footing here is sized for. The footings are a first choice, made for the loads that
 * each kind of them usually gets; whoever designs them has to know every other load by its name.
 */

type Loads = Pick<FoundationLoads, 'walls' | 'points' | 'totals'>

/** Beams under the outer walls and across the slab take what stands on them; a post has a note on the slab under it. */
function pointsBesideBeams({ walls, points }: Loads, raft: NonNullable<FootingSelection['raft']>): Loads['points'] {
  const reach = raft.beamWidth / 2
  const isOver = (place: number, lines: readonly number[]) => lines.some((line) => Math.abs(place - line) <= reach)
  return points.filter(
    ({ kind, at }) =>
      kind !== 'post' &&
      !isOver(at[0], raft.internalLinesX) &&
      !isOver(at[1], raft.internalLinesY) &&
      !walls.some(({ external, a, b }) => external && distToSeg(at, a, b) <= reach),
  )
}

function pointsWithoutFooting(loads: Loads, { route, strip, raft, points }: FootingSelection): Loads['points'] {
  if (route === 'points') {
    const held = new Set(points.map(({ id }) => `post:${id}`))
    return loads.points.filter(({ id }) => !held.has(id))
  }
  if (strip) return loads.points.filter(({ kind }) => kind === 'post') // strips run under walls alone
  return raft ? pointsBesideBeams(loads, raft) : []
}

const carriesHouse = ({ roofWidth, floorWidth, storeysAbove, construction }: Loads['walls'][number]): boolean =>
  roofWidth > 0 || floorWidth > 0 || storeysAbove > 0 || construction !== 'light'

/** Beams run under the outer walls; an inner one has one only where it happens to stand along a beam across the slab. */
function wallsBesideBeams({ walls }: Loads, raft: NonNullable<FootingSelection['raft']>): string[] {
  const reach = raft.beamWidth / 2
  const isAlong = (axis: 0 | 1, lines: readonly number[], { a, b }: Loads['walls'][number]) =>
    lines.some((line) => [a, b].every((end) => Math.abs(end[axis] - line) <= reach))
  const beside = walls.filter(
    (wall) =>
      !wall.external &&
      carriesHouse(wall) &&
      !isAlong(0, raft.internalLinesX, wall) &&
      !isAlong(1, raft.internalLinesY, wall),
  )
  if (beside.length === 0) return []
  return [`the loaded walls between the beams of the slab: ${beside.map(({ label }) => label).join(', ')}`]
}

/** As much of a wall may lie in the gaps of modules and past their corners. */
const PAST_MODULES = 100

function wallsWithoutFooting(loads: Loads, { route, raft }: FootingSelection, { modules }: ModuleDesign): string[] {
  const { walls, totals } = loads
  if (raft) return wallsBesideBeams(loads, raft)
  if (route !== 'points' || walls.length === 0) return []
  if (modules.length === 0) {
    return [
      `the walls on the floor: ${walls.map(({ label }) => label).join(', ')}`,
      `the wind that lifts the house: ${totals.uplift} kN at its walls, and more where it blows under the floor`,
    ]
  }
  const rects = modules.map(({ rect }) => rect)
  return walls.flatMap((wall) => {
    const { onModule } = wallsOnModules([wall], rects)
    const carried = sum(onModule.flat().map(({ a, b, share }) => dist(a, b) * share))
    const beside = dist(wall.a, wall.b) - carried
    return beside > PAST_MODULES ? `${roundTo(beside / 1000, 2)} m of wall ${wall.label}, beside the modules` : []
  })
}

/** Where two modules lie over each other, each is taken to carry half of the walls. */
function sharedFloors({ modules }: ModuleDesign): string[] {
  return modules.flatMap((one, index) =>
    modules
      .slice(index + 1)
      .filter(({ rect }) => {
        const w = Math.min(one.rect.x1, rect.x1) - Math.max(one.rect.x0, rect.x0)
        const d = Math.min(one.rect.y1, rect.y1) - Math.max(one.rect.y0, rect.y0)
        return Math.min(w, d) > PAST_MODULES
      })
      .map(
        ({ label }) =>
          `all of the walls where ${one.label} and ${label} lie over each other, as each has only its share — draw them side by side`,
      ),
  )
}

/** Supports under the floor are among no point loads, as modules bring their own; but a beam of the house may end on one. */
export function beamsOnSupports(
  { foundationInputs: { posts, groundLevel } }: Pick<HouseFrameDesign, 'foundationInputs'>,
  { route }: FootingSelection,
  { modules }: ModuleDesign,
): string[] {
  if (route === 'points' && modules.length === 0) return []
  return posts
    .filter(({ level, role, kN }) => level === groundLevel && role === 'support' && kN > 0)
    .map(({ label, kN }) => `For the engineer: no footing here is sized for the beams on ${label} (${kN} kN).`)
}

/** An outer wall ends no farther than this from the one that it meets. */
const CORNER = 50

/** Beams and strips run under outer walls: along an old house, or a wall of glass that nobody frames, there is none. */
export function outlineGaps({ walls }: Loads, { route, raft, strip }: FootingSelection): string[] {
  const outer = walls.filter(({ external }) => external)
  if (route !== 'points' && !strip && walls.length > 0 && outer.length === 0) {
    return [
      'For the engineer: no wall is known to be an outer one, so the slab has neither a size nor quantities here — set on the plan which of the masonry walls are external.',
    ]
  }
  if (!raft && !strip) return []
  const open = outer.flatMap((wall) =>
    [wall.a, wall.b].filter(
      (end) => !outer.some((other) => other !== wall && distToSeg(end, other.a, other.b) <= CORNER),
    ),
  )
  if (open.length === 0) return []
  const places = open.map((point) => `(${point.map((along) => Math.round(along) + 0).join(', ')})`)
  return [
    `For the engineer: the outer walls that are framed or of masonry end at ${places.join(', ')} without meeting the next, so no footing is measured along the gap, and the area and the corners of the house may be too small.`,
  ]
}

export const loadsWithoutFooting = (loads: Loads, footing: FootingSelection, modules: ModuleDesign): string[] =>
  [
    ...pointsWithoutFooting(loads, footing).map(
      ({ label, down }) =>
        `${label} (${down} kN)${modules.modules.length > 0 ? ', and the weight of no module includes it' : ''}`,
    ),
    ...wallsWithoutFooting(loads, footing, modules),
    ...(footing.route === 'points' ? sharedFloors(modules) : []),
  ].map((load) => `For the engineer: no footing here is sized for ${load}.`)
