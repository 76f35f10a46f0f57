import { expect, test } from 'vitest'
import { helixLengthMm } from './helix-length'

test('a helix is as long as its turns rolled out, and nothing without a size', () => {
  expect(helixLengthMm(2000, 3000, 3000)).toBeCloseTo(6962.64, 2)
  expect(helixLengthMm(2000, 3000, 1500)).toBeCloseTo(6962.64 / 2, 2)
  for (const [diameter, pitch, rise] of [
    [0, 3000, 3000],
    [2000, 0, 3000],
    [2000, 3000, -1],
    [Number.NaN, 3000, 3000],
  ] as const) {
    expect(helixLengthMm(diameter, pitch, rise)).toBe(0)
  }
})
