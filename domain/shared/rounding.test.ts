import { expect, test } from 'vitest'
import { cents, roundTo } from '@/domain/shared/rounding'

test.each([
  [0.125, 0.13],
  [-0.125, -0.12],
  [1.005, 1], // held by the machine as a little less
  [-0.004, 0],
  [1234.5, 1234.5],
])('%d in cents is %d', (dollars, rounded) => {
  expect(cents(dollars)).toBe(rounded)
  expect(roundTo(dollars, 2)).toBe(rounded)
})
