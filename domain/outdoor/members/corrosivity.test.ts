import { expect, test } from 'vitest'
import { corrosivity } from '@/domain/outdoor/members/corrosivity'

test.each([
  [-5, 'CX'],
  [49.9, 'CX'],
  [50, 'C5'],
  [200, 'C5'],
  [200.1, 'C4'],
  [1000, 'C4'],
  [10_000, 'C3'],
  [10_001, 'C2'],
])('%d m from the surf is %s', (distance, category) => {
  expect(corrosivity(distance)).toEqual({ category, assumed: false })
})

test.each([undefined, null, Number.NaN, Number.POSITIVE_INFINITY, 'far'])('%s is no distance', (distance) => {
  expect(corrosivity(distance)).toEqual({ category: 'C2', assumed: true })
})
