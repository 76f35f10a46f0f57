import { expect, test } from 'vitest'
import { designHouseFrame } from '@/domain/frame/design/design-house-frame'
import { linePlan } from '@/tests/plans'

const OUTER: Parameters<typeof linePlan>[0] = { N: [0, 0, 9000, 0], E: [9000, 0, 9000, 4000], S: [9000, 4000, 0, 4000], W: [0, 4000, 0, 0] } // biome-ignore format: a row
const level = { name: '', ffl: 0, ceilingH: 2400 }

// 1.35 kPa on 2440 of wall bend three plates over 3 m by 3.7 kNm, and each carries 0.8 × 17 MPa × 45 × 90² / 6.
test.each<[string, 'N1' | 'N3', y: number, length: number, named: string | undefined]>([
  ['beside an outer wall', 'N3', 45, 3000, 'G.N at stair v1 (150%)'],
  ['in little wind', 'N1', 45, 3000, undefined],
  ['short', 'N3', 45, 2000, undefined],
  ['with floor on both sides', 'N3', 1500, 3000, undefined],
])('a stair %s', (_, windClass, y, length, named) => {
  const voids = [{ id: 'v1', kind: 'stair' as const, rect: { x0: 3000, x1: 3000 + length, y0: y, y1: y + 1000 } }]
  const lower = linePlan(OUTER, { level: { ...level, storey: 0 } })
  const upper = linePlan(OUTER, { level: { ...level, storey: 1 }, structure: { voids } })
  const { assumptions } = designHouseFrame([lower, upper], { material: 'timber', site: { windClass } })
  expect(assumptions.find((text) => text.includes('beside a stair'))?.match(/G\.[^,.]+/)?.[0]).toBe(named)
})
