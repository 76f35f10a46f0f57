import type { FloorPlan, PlanPoint, PlanWall } from '@/domain/plans/plan-record'

/**
 * A floor plan from the points of its nodes and the two ends of each wall, for tests of what reads one:
 *
 *   drawnPlan({ a: [0, 0], b: [4000, 0] }, { w: ['a', 'b'], old: ['b', 'a', { type: 'demolish' }] }, { openings: […] })
 *
 * Walls are studs, 92 thick, under a ceiling of 2700.
 */
export const drawnPlan = (
  nodes: Record<string, PlanPoint>,
  walls: Record<string, [a: string, b: string, more?: Partial<PlanWall>]>,
  more: Partial<FloorPlan> = {},
): FloorPlan => ({
  version: 2,
  level: { name: 'Ground', ffl: 0, ceilingH: 2700 },
  nodes: Object.entries(nodes).map(([id, p]) => ({ id, p })),
  walls: Object.entries(walls).map(([id, [a, b, own]]) => ({ id, a, b, t: 92, type: 'stud', ...own })),
  ...more,
})

/** A closed room of 4000 × 3000: w1 along the north, then clockwise. */
export const boxPlan = (more: Partial<FloorPlan> = {}): FloorPlan =>
  drawnPlan(
    { a: [0, 0], b: [4000, 0], c: [4000, 3000], d: [0, 3000] },
    { w1: ['a', 'b'], w2: ['b', 'c'], w3: ['c', 'd'], w4: ['d', 'a'] },
    { rooms: [{ id: 'r1', name: 'Bedroom', number: '', seed: [1000, 1000] }], ...more },
  )

/** A floor plan from the two ends of each wall: [x, y, x, y]. Walls that end in one point meet there. */
export function linePlan(
  lines: Record<string, [x0: number, y0: number, x1: number, y1: number]>,
  more: Partial<FloorPlan> = {},
): FloorPlan {
  const ends = Object.entries(lines).map(([id, [x0, y0, x1, y1]]) => [id, [x0, y0], [x1, y1]] as const)
  const nodes = ends.flatMap(([, a, b]) => [a, b]).map((point) => [`${point}`, [...point]] as [string, PlanPoint])
  return drawnPlan(
    Object.fromEntries(nodes),
    Object.fromEntries(ends.map(([id, a, b]) => [id, [`${a}`, `${b}`]])),
    more,
  )
}
