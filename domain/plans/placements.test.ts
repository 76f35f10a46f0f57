import { expect, test } from 'vitest'
import { placeAgainstWall, placementOutline, roomAtPoint } from '@/domain/plans/placements'
import type { PlanPoint } from '@/domain/plans/plan-record'
import { boxPlan } from '@/tests/plans'

const rounded = (points: PlanPoint[]) => points.map(([x, y]) => [Math.round(x) + 0, Math.round(y) + 0])

test('the p of a fixture is its centre, that of everything else a corner', () => {
  const outline = (kind: 'fixture' | 'equipment') =>
    rounded(placementOutline({ kind, p: [1000, 1000], rot: 90 }, { w: 600, d: 200 }))
  expect(outline('equipment')).toEqual([
    [1000, 1000],
    [1000, 1600],
    [800, 1600],
    [800, 1000],
  ])
  expect(outline('fixture')).toEqual([
    [1100, 700],
    [1100, 1300],
    [900, 1300],
    [900, 700],
  ])
})

const north = { from: [0, 0], to: [4000, 0], dir: [1, 0], inward: [0, 1] } satisfies Record<string, PlanPoint>
/** The same side, drawn the other way round. */
const backwards = { ...north, from: north.to, to: north.from, dir: [-1, 0] as PlanPoint }

test.each([
  ['from the start', { along: 500 }, [500, 0]],
  ['from the end', { along: 100, from: 'end' }, [2700, 0]],
  ['in the middle, off the wall', { from: 'centre', gap: 20 }, [1400, 20]],
  ['by what is no number', { along: 'here' }, [0, 0]],
] as const)('an item of 1200 stands against a wall %s', (_, options, p) => {
  expect(placeAgainstWall(north, { w: 1200, d: 600 }, options)).toEqual({ p, rot: 0 })
  expect(placeAgainstWall(backwards, { w: 1200, d: 600 }, options)).toEqual({ p, rot: 0 })
})

test('a point in the thickness of a wall is in the room whose region reaches there', () => {
  const plan = boxPlan()
  expect(roomAtPoint(plan, [20, 20])?.id).toBe('r1')
  expect(roomAtPoint(plan, [-20, 20])).toBeNull()
  expect(roomAtPoint(plan, [2000, 2000], [])).toBeNull()
})
