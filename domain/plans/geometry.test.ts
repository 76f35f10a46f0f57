import { expect, test } from 'vitest'
import {
  norm,
  perimeter,
  pointInPolygon,
  polygonCentroid,
  projectOnSegment,
  segmentCrossing,
  signedArea,
} from '@/domain/plans/geometry'
import { mm2ToM2, mmToM, pruneOrphanNodes, wallHeight, wallThickness } from '@/domain/plans/plan-readers'
import type { PlanPoint, PlanWall } from '@/domain/plans/plan-record'
import { boxPlan } from '@/tests/plans'

const SQUARE: PlanPoint[] = [
  [0, 0],
  [1000, 0],
  [1000, 1000],
  [0, 1000],
]

test('polygons', () => {
  expect(signedArea(SQUARE)).toBe(1_000_000)
  expect(signedArea([...SQUARE].reverse())).toBe(-1_000_000)
  expect(perimeter(SQUARE)).toBe(4000)
  expect(polygonCentroid(SQUARE)).toEqual([500, 500])
  expect(pointInPolygon([1, 999], SQUARE)).toBe(true)
  expect(pointInPolygon([1001, 500], SQUARE)).toBe(false)
})

test('polygons of nothing', () => {
  expect([signedArea([]), perimeter([[3, 4]]), polygonCentroid([]), norm([0, 0])]).toEqual([0, 0, [0, 0], [0, 0]])
  const flat: PlanPoint[] = [
    [7, 7],
    [8, 8],
    [9, 9],
  ]
  expect(polygonCentroid(flat)).toEqual([7, 7])
})

test('the nearest point of a segment', () => {
  expect(projectOnSegment([5, 5], [0, 0], [0, 0])).toEqual({ d: Math.sqrt(50), t: 0, at: [0, 0] })
  expect(projectOnSegment([13, 4], [0, 0], [10, 0])).toEqual({ d: 5, t: 1, at: [10, 0] })
})

test('segments cross inside, not where they touch or overlap', () => {
  expect(segmentCrossing([0, 0], [10, 10], [0, 10], [10, 0])).toEqual({ p: [5, 5], ta: 0.5, tb: 0.5 })
  expect(segmentCrossing([0, 0], [10, 0], [5, 0], [5, 8])).toBeNull()
  expect(segmentCrossing([0, 0], [10, 0], [5, 0], [20, 0])).toBeNull()
})

test('questions to a plan', () => {
  const plan = boxPlan()
  expect(pruneOrphanNodes(plan)).toBe(plan)
  const wall = plan.walls[0] as PlanWall
  expect(wallThickness({ ...wall, t: 0, type: 'glazed' })).toBe(50)
  expect(wallThickness({ ...wall, t: 0, type: 'constructor' as 'stud' })).toBe(92)
  expect([wallHeight({ ...wall, h: 0 }, plan), wallHeight({ ...wall, h: 2400 }, plan)]).toEqual([2700, 2400])
  expect([mm2ToM2(5000), mm2ToM2(4999), mmToM(1234), mmToM(1236)]).toEqual([0.01, 0, 1.23, 1.24])
})
