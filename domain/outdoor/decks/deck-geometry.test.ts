import { describe, expect, test } from 'vitest'
import {
  arcGeometry,
  arcZoneOutline,
  clipLine,
  clipToConvex,
  convexMinusRect,
  cutSegment,
  lineInRect,
  polygonArea,
  polygonPerimeter,
  rectPolygon,
  signedArea,
  spacedAt,
  stripLength,
  stripPolygon,
  zoneOutline,
} from '@/domain/outdoor/decks/deck-geometry'
import type { ZoneEdge } from '@/domain/outdoor/decks/deck-record'

const square = (x: number, z: number, side = 1000) => rectPolygon({ x0: x, z0: z, x1: x + side, z1: z + side })

describe('outlines', () => {
  test('a chamfer ends short of the middle of its sides', () => {
    const outline = zoneOutline({ x: 100, z: 0, length: 4000, width: 3000 }, { x0z0: 1600, x1z1: null })
    expect(outline).toEqual([
      [100, 1499],
      [1599, 0],
      [4100, 0],
      [4100, 3000],
      [100, 3000],
    ])
  })

  test.each<[string, [number, number], ZoneEdge, number, number | undefined, object]>([
    ['a semicircle', [6000, 4000], 'back', 3500, undefined, { rise: 3000, radius: 3000, sweep: 180, facets: 20 }],
    ['a flat bow', [4800, 3600], 'back', 1000, undefined, { radius: 3380, facets: 11 }],
    ['facets as asked', [4800, 3600], 'back', 1000, 3, { facets: 3 }],
    ['facets by their length', [10_000, 3600], 'front', 100, undefined, { radius: 125_050, facets: 17 }],
    ['a rise held by the depth', [3000, 800], 'front', 600, undefined, { rise: 500 }],
    ['the same on a side', [800, 3000], 'left', 600, undefined, { rise: 500 }],
  ])('arc: %s', (_, [length, width], edge, rise, facets, expected) => {
    const arc = arcGeometry({ x: 0, z: 0, length, width }, edge, rise, facets)
    expect(arc).toMatchObject(expected)
    expect(arc?.points).toHaveLength((arc?.facets ?? 0) + 1)
  })

  test('how far facets stray from the arc', () => {
    const rect = { x: 0, z: 0, length: 4800, width: 3600 }
    expect(arcGeometry(rect, 'back', 1000, 3)?.maxDeviation).toBeCloseTo(116.4, 1)
    expect(arcGeometry({ ...rect, length: 6000, width: 4000 }, 'back', 3500)?.maxDeviation).toBeCloseTo(9.25, 2)
    expect(arcGeometry(rect, 'back', 19)).toBeNull()
    expect(arcGeometry(rect, 'back', Number.NaN)).toBeNull()
  })

  test.each<ZoneEdge>(['back', 'right', 'front', 'left'])('an arc on the %s takes both corners', (edge) => {
    const rect = { x: 500, z: 700, length: 4000, width: 3000 }
    const arc = arcGeometry(rect, edge, 600)
    if (!arc) throw new Error('no arc')
    const outline = arcZoneOutline(rect, { x0z0: 400, x1z0: 400, x1z1: 400, x0z1: 400 }, arc)
    // Two chamfers stay, of two points each.
    expect(outline).toHaveLength(4 + arc.points.length)
    expect(signedArea(outline)).toBeGreaterThan(0)
    const plain = arcZoneOutline(rect, {}, arc)
    expect(plain).toHaveLength(2 + arc.points.length)
    expect(signedArea(plain)).toBeLessThan(12_000_000)
    expect(signedArea(plain)).toBeGreaterThan(10_000_000)
    expect(polygonArea(clipToConvex(plain, rectPolygon({ x0: 500, z0: 700, x1: 4500, z1: 3700 })))).toBeCloseTo(
      signedArea(plain),
      3,
    )
  })

  test('a chamfer beside an arc is as long as without it', () => {
    const rect = { x: 0, z: 0, length: 3000, width: 1800 }
    const arc = arcGeometry(rect, 'front', 1500)
    if (!arc) throw new Error('no arc')
    expect(arcZoneOutline(rect, { x0z0: 300 }, arc).slice(0, 2)).toEqual([
      [0, 300],
      [300, 0],
    ])
  })
})

describe('clipping', () => {
  test('squares that overlap, touch or turn the other way', () => {
    const overlap = clipToConvex(square(0, 0), square(500, 500))
    expect([polygonArea(overlap), polygonPerimeter(overlap)]).toEqual([250_000, 2000])
    expect(clipToConvex(square(0, 0), square(1000, 0))).toEqual([])
    expect(polygonArea(clipToConvex(square(0, 0), square(500, 500).reverse()))).toBe(250_000)
    expect(clipToConvex(square(0, 0), [])).toEqual([])
  })

  test('a line through a square, along its side and past it', () => {
    const corner = square(0, 0)
    expect(clipLine(corner, [500, 300], [1, 0])).toEqual([
      [0, 300],
      [1000, 300],
    ])
    expect(clipLine([...corner].reverse(), [500, 0], [1, 0])).toEqual([
      [0, 0],
      [1000, 0],
    ])
    expect(clipLine(corner, [500, -1], [1, 0])).toBeNull()
    expect(clipLine(corner, [0.3, 0.3], [Math.SQRT1_2, -Math.SQRT1_2])).toBeNull()
  })

  test('a line inside a box has no ends of its own', () => {
    const box = { x0: 1000, z0: 0, x1: 2000, z1: 500 }
    expect(lineInRect([5000, 100], [1, 0], box)).toEqual([-4000, -3000])
    expect(lineInRect([0, 501], [1, 0], box)).toBeNull()
  })

  test('what openings leave of a segment', () => {
    const box = { x0: 1000, z0: -10, x1: 2000, z1: 10 }
    const cut = (...args: Parameters<typeof cutSegment>) => cutSegment(...args).map(([[a], [b]]) => [a, b])
    expect(cut([0, 0], [3000, 0], [box])).toEqual([
      [0, 1000],
      [2000, 3000],
    ])
    expect(cut([0, 0], [2049, 0], [box])).toEqual([[0, 1000]])
    expect(cut([0, 0], [2049, 0], [box], 49)).toHaveLength(2)
    expect(cut([0, 0], [20, 0], [])).toEqual([[0, 20]])
    expect(cut([0, 0], [0, 0], [box])).toEqual([])
  })

  test('a square round an opening: left, right, below, above', () => {
    const pieces = convexMinusRect(square(0, 0), { x0: 400, z0: 400, x1: 600, z1: 600 })
    expect(pieces.map(polygonArea)).toEqual([400_000, 400_000, 80_000, 80_000])
    expect(pieces.map(([first]) => first)).toEqual([
      [0, 0],
      [600, 0],
      [400, 0],
      [400, 600],
    ])
  })
})

test('spacing', () => {
  expect(spacedAt(0, 1000, 500)).toEqual([0, 500, 1000])
  expect(spacedAt(0, 1001, 500)).toHaveLength(4)
  expect(spacedAt(100, 100, 450)).toEqual([100])
})

test('a board is as long as its line and lies on both sides of it', () => {
  const strip = stripPolygon([0, 0], [300, 400], 90)
  expect(polygonArea(strip)).toBeCloseTo(45_000, 6)
  expect(stripLength(strip, [0.6, 0.8])).toBeCloseTo(500, 9)
  expect(strip[0]?.[0]).toBeCloseTo(-36, 9)
})
