import { expect, test } from 'vitest'
import { designHouseFrame } from '@/domain/frame/design/design-house-frame'
import { linePlan } from '@/tests/plans'

// Wherever the middle wall stands, it carries half of the 11 m of floor. With the wall on it that is 16.4 kN a metre, so
// 1.6 m of it press 13.5 kN on each of the two studs beside the door, and one holds 11.8.
test.each([4400, 5500])('studs beside a door under floors on both sides, with the wall at %d mm', (at) => {
  const storeys = [0, 1].map((storey) =>
    linePlan(
      { N: [0, 0, 13_000, 0], E: [13_000, 0, 13_000, 11_000], S: [13_000, 11_000, 0, 11_000], W: [0, 11_000, 0, 0], M: [0, at, 13_000, at] }, // biome-ignore format: a row
      {
        level: { name: '', ffl: 0, ceilingH: 2700, storey },
        openings: storey === 0 ? [{ id: 'o1', wall: 'M', offset: 1200, w: 3000, h: 2100, sill: 0, kind: 'door' }] : [],
      },
    ),
  )
  const { assumptions } = designHouseFrame(storeys, {
    material: 'timber',
    site: { windClass: 'N1' },
    roof: { ridge: 'x' },
  })
  expect(assumptions).toContainEqual(expect.stringMatching(/Studs .*: G\.M-1 opening 1 \(11[45]% beside it\)/))
})
