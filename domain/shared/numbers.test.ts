import { expect, test } from 'vitest'
import { numberOrNull } from '@/domain/shared/numbers'

test.each([
  [12.5, 12.5],
  ['12.5', 12.5],
  [0, 0],
  ['', null],
  [null, null],
  [undefined, null],
  ['12 m', null],
  [Number.NaN, null],
  [{}, null],
])('%j read as a number is %j', (value, number) => {
  expect(numberOrNull(value)).toBe(number)
})
