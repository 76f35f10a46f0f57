import { expect, test } from 'vitest'
import {
  insideStretches,
  isBearingWall,
  isFramedWall,
  isMasonryBoundaryWall,
  isOutside,
  lineCrossings,
  subtractIntervals,
  wallGeoms,
} from '@/domain/frame/design/walls/wall-geometry'
import type { PlanPoint, PlanSegment } from '@/domain/frame/records/frame-records'
import type { PlanWall } from '@/domain/plans/plan-record'

const wall = (given: Partial<PlanWall>): PlanWall => ({ id: 'w', a: 'n1', b: 'n2', t: 90, type: 'stud', ...given })

test.each<[string, Partial<PlanWall>, [framed: boolean, masonry: boolean, bearing: boolean]]>([
  ['a new stud wall', {}, [true, false, true]],
  ['one that bears nothing', { structure: { bearing: 'non-bearing' } }, [true, false, false]],
  ['a stud wall that stands already', { phase: 'existing' }, [false, false, false]],
  ['a wall drawn as studs but built of brick', { structure: { construction: 'cavity-brick' } }, [false, true, true]],
  ['an existing wall', { type: 'existing' }, [false, true, true]],
  ['an existing wall that goes', { type: 'existing', phase: 'demolish' }, [false, false, false]],
  ['glass, whatever is said of it', { type: 'glazed', structure: { bearing: 'bearing' } }, [false, false, false]],
])('%s', (_, given, expected) => {
  const one = wall(given)
  expect([isFramedWall(one), isMasonryBoundaryWall(one), isBearingWall(one)]).toEqual(expected)
})

const room = (x0: number, y0: number, x1: number, y1: number): PlanSegment[] => {
  const corners: PlanPoint[] = [[x0, y0], [x1, y0], [x1, y1], [x0, y1]] // biome-ignore format: a row
  return corners.map((a, index) => ({ a, b: corners[(index + 1) % 4] ?? a }))
}

test('inside is where walls stand all round', () => {
  const walls = room(0, 0, 4000, 3000)
  expect([isOutside([2000, 1500], walls), isOutside([5000, 1500], walls), isOutside([0, 0], [])]).toEqual([
    false,
    true,
    true,
  ])
  expect(isOutside([2000, 1500], walls.slice(1))).toBe(true)
})

test('lines across the walls', () => {
  const uprights = (xs: number[]): PlanSegment[] => xs.map((x) => ({ a: [x, -100], b: [x, 0] }))
  expect(lineCrossings([0, 0], [1, 0], uprights([101.2, 100, 100.6]))).toEqual([100])
  expect(lineCrossings([0, 0], [1, 0], uprights([100, 101.5]))).toEqual([100, 101.5])
  const walls = [...room(0, 0, 4000, 3000), ...room(4000, 0, 7000, 3000), ...room(9000, 0, 10000, 3000)]
  const outside = (point: PlanPoint) => isOutside(point, walls)
  expect(insideStretches([-1000, 1500], [1, 0], walls, outside)).toEqual([
    [1000, 8000],
    [10000, 11000],
  ])
})

test('what holes leave of an interval', () => {
  expect(subtractIntervals(0, 1000, [[200, 300], [299.5, 700]])).toEqual([[0, 200], [700, 1000]]) // biome-ignore format: a row
  expect(subtractIntervals(0, 1000, [[1, 999.5]])).toEqual([])
})

test('a wall that is no longer than a stud is thick, or lacks a node, has no line', () => {
  const plan = {
    level: { name: '', ffl: 0, ceilingH: 2400 },
    nodes: ([0, 49, 100] as const).map((x) => ({ id: `n${x}`, p: [x, 0] as PlanPoint })),
    walls: [wall({ a: 'n0', b: 'n49' }), wall({ a: 'n0', b: 'gone' }), wall({ a: 'n100', b: 'n0' })],
  }
  expect(wallGeoms(plan, plan.walls)).toMatchObject([{ length: 100, dir: [-1, 0], nrm: [0, -1] }])
})
