import { expect, test } from 'vitest'
import {
  arcFromBulge,
  bulgeOf,
  mapOutline,
  type OutlinePoint,
  outlineAreaMm2,
  outlineBoundsMm,
  outlinePerimeterMm,
  segmentLengthMm,
  tessellateOutline,
} from '@/domain/joinery/model/outlines'

const square = (side: number): OutlinePoint[] => [[0, 0], [side, 0], [side, side], [0, side]] // biome-ignore format: a row of points

test('a bulge of 1 is a half circle that bows to the right of the way', () => {
  expect(arcFromBulge(0, 0, 2, 0, 1)).toMatchObject({ cx: expect.closeTo(1), cy: expect.closeTo(0), r: 1 })
  expect(segmentLengthMm(0, 0, 2, 0, 1)).toBeCloseTo(Math.PI)
  const bowed: OutlinePoint[] = [[0, 0, 1], [2, 0], [2, 2], [0, 2]] // biome-ignore format: a row of points
  expect(outlineBoundsMm(bowed).minY).toBeCloseTo(-1, 1)
  expect(outlineAreaMm2(bowed)).toBeCloseTo(4 + Math.PI / 2)
  expect(outlineAreaMm2(mapOutline(bowed, (u, v) => [-u, v], true))).toBeCloseTo(4 + Math.PI / 2)
})

test('an edge is straight when its bulge is none, or its ends are one', () => {
  expect([arcFromBulge(0, 0, 2, 0, 1e-10), arcFromBulge(1, 1, 1, 1, 1)]).toEqual([null, null])
  expect([bulgeOf([0, 0, '1']), bulgeOf([0, 0, Number.POSITIVE_INFINITY]), bulgeOf([0, 0])]).toEqual([0, 0, 0])
})

test('areas and lengths do not ask which way an outline winds, and holes take no more than there is', () => {
  for (const outline of [square(100), square(100).reverse()]) {
    expect([outlineAreaMm2(outline, [square(20)]), outlinePerimeterMm(outline)]).toEqual([9600, 400])
  }
  expect(outlineAreaMm2(square(10), [square(20)])).toBe(0)
  expect([outlineAreaMm2([]), outlinePerimeterMm([]), outlineBoundsMm([]).maxX]).toEqual([0, 0, 0])
})

test.each([
  ['half of radius 100', 200, 1, undefined, 18],
  ['half of radius 1000', 2000, 1, undefined, 56],
  ['quarter of radius 1000', 1000 * Math.SQRT2, Math.tan(Math.PI / 8), undefined, 28],
  ['no tolerance', 200, 1, 0, 96],
  ['smaller than the tolerance', 0.6, 1, undefined, 96],
])('arcs become chords: %s', (_, chord, bulge, sagitta, segments) => {
  // The way back is straight and adds only its own start.
  expect(tessellateOutline([[0, 0, bulge], [chord, 0]], sagitta)).toHaveLength(segments + 1) // biome-ignore format: a row of points
})
