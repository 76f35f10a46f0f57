import { expect, test } from 'vitest'
import { doorZones, placementClashes } from '@/domain/plans/placement-clashes'
import type { FloorPlan, PlanOpening, PlanPlacement } from '@/domain/plans/plan-record'
import { boxPlan } from '@/tests/plans'

const item = (id: string, x: number, y: number, more: Partial<PlanPlacement> = {}): PlanPlacement => ({
  id,
  kind: 'equipment',
  p: [x, y],
  rot: 0,
  ...more,
})
const door = (id: string, offset: number, w: number, kind: PlanOpening['kind'] = 'door'): PlanOpening => ({
  id,
  wall: 'w1',
  offset,
  w,
  kind,
  h: 2040,
  sill: 0,
})
const clashes = (more: Partial<FloorPlan>) => placementClashes(boxPlan(more), () => ({ w: 600, d: 600 }))

test.each([
  [600, []],
  [595, []],
  [594, [{ kind: 'overlap', a: 'one', b: 'two', depth: 6 }]],
])('items of 600 that stand %d apart', (apart, expected) => {
  expect(clashes({ placements: [item('one', 1000, 1000), item('two', 1000 + apart, 1000)] })).toEqual(expected)
})

test('an item may reach a little into a wall, and not stand outside', () => {
  expect(clashes({ placements: [item('near', 38, 1000)] })).toEqual([])
  expect(clashes({ placements: [item('in', 35, 1000), item('out', -900, 1000)] })).toEqual([
    { kind: 'wall', placement: 'in', wall: 'w4', depth: 11 },
    { kind: 'outside', placement: 'out' },
  ])
})

test('an item is in the way of one door, the first', () => {
  const openings = [door('d1', 900, 820), door('d2', 1000, 820), door('win', 900, 820, 'window')]
  expect(clashes({ openings, placements: [item('one', 1000, 700)] })).toEqual([
    { kind: 'door', placement: 'one', opening: 'd1' },
  ])
})

test('the zone of a door is as deep as its leaf, and 600 at least', () => {
  const zones = doorZones(boxPlan({ openings: [door('d1', 100, 820), door('d2', 1000, 500)] }))
  expect(zones.map(({ openingId, poly }) => [openingId, poly[2]])).toEqual([
    ['d1', [920, 820]],
    ['d1', [920, -820]],
    ['d2', [1500, 600]],
    ['d2', [1500, -600]],
  ])
})
