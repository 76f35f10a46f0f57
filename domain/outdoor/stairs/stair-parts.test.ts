import { expect, it } from 'vitest'
import { aabb, type FlightFrame, rakedProfile, rakedRail, worldBox } from '@/domain/outdoor/stairs/stair-parts'

const along = (dir: FlightFrame['dir']): FlightFrame => ({ ox: 1000, oy: 100, oz: 2000, dir })

it.each([
  ['+x', { pos: [1100, 110, 2010], w: 200, h: 30, d: 40 }],
  ['-x', { pos: [700, 110, 1950], w: 200, h: 30, d: 40 }],
  ['+z', { pos: [950, 110, 2100], w: 40, h: 30, d: 200 }],
  ['-z', { pos: [1010, 110, 1700], w: 40, h: 30, d: 200 }],
] as const)('a box of a flight that climbs %s stands on its right side of the plan', (dir, expected) => {
  expect(worldBox(along(dir), { s0: 100, s1: 300, y0: 10, y1: 40, t0: 10, t1: 50 })).toEqual(expected)
})

it('gives a box without a size 1 mm', () => {
  expect(worldBox(along('+x'), { s0: 0, s1: 0, y0: 5, y1: 5, t0: 0, t1: 0 })).toMatchObject({ w: 1, h: 1, d: 1 })
})

const plate = { s0: 0, s1: 400, depth: 100, t0: 0, t1: 10, label: 'Plate', material: 'metal', step: 1 }

it.each([
  [
    'above the floor',
    '+x',
    -1000,
    300,
    [
      [0, 0],
      [400, 200],
      [400, 300],
      [0, 100],
    ],
  ],
  [
    'cut at its low end',
    '+x',
    50,
    250,
    [
      [0, 0],
      [100, 0],
      [400, 150],
      [400, 250],
      [0, 50],
    ],
  ],
  [
    'cut, in a flight that climbs back',
    '-x',
    50,
    250,
    [
      [400, 0],
      [300, 0],
      [0, 150],
      [0, 250],
      [400, 50],
    ],
  ],
] as const)('outlines a plate on a slope: %s', (_, dir, floor, h, outline) => {
  const part = rakedProfile(along(dir), { ...plate, top: (s) => 100 + s / 2, floor })
  expect(part).toMatchObject({ h, outline, shape: 'profile', axis: 'z' })
})

it.each([
  ['+x', [0, 0, 45]],
  ['-x', [0, 0, -45]],
  ['+z', [-45, 0, 0]],
  ['-z', [45, 0, 0]],
] as const)('tilts a rail that climbs %s about its centre', (dir, rot) => {
  const rail = { s0: 0, s1: 400, centre: (s: number) => s, t: 0, dia: 40, label: 'Rail', material: 'metal', step: 7 }
  const part = rakedRail(along(dir), { ...rail, square: true })
  expect(part.rot?.map((angle) => Math.round(angle * 1e6) / 1e6)).toEqual(rot)
  // Its centre line rises 400 over 400; the square section adds 40·sin 45° to either.
  const { lo, hi } = aabb(part)
  expect(hi[1] - lo[1]).toBeCloseTo(428.3, 0)
})

it('holds all copies of a part in its box', () => {
  const part = {
    label: 'Baluster',
    w: 12,
    h: 900,
    d: 12,
    pos: [5, 0, 0] as [number, number, number],
    material: 'metal',
    step: 5,
  }
  expect(aabb({ ...part, repeat: { count: 10, step: [30, 18, -2] } })).toEqual({ lo: [5, 0, -18], hi: [287, 1062, 12] })
})
