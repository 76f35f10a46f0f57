import { expect, test } from 'vitest'
import { clamp, numberOr, posNum, readNumber } from '@/domain/outdoor/pergolas/brief-numbers'

test.each<[unknown, number, number | null]>([
  [2400, 2400, 2400],
  [' 2.5 ', 2.5, 2.5],
  ['-3', -3, null],
  ['0x10', Number.NaN, null],
  ['2,400', Number.NaN, null],
  ['', 0, null],
  [null, 0, null],
  [false, 0, null],
  [true, 1, 1],
  [undefined, Number.NaN, null],
  [{}, Number.NaN, null],
])('%j reads %d, and as a size %s', (value, number, size) => {
  expect(readNumber(value)).toBe(number)
  expect(posNum(value)).toBe(size)
})

test('a default stands in for nothing and for 0, the low end for what is no number', () => {
  expect([undefined, null, 0, 'x', -5, 7].map((value) => numberOr(value, 100))).toEqual([100, 100, 100, 100, -5, 7])
  expect([Number.NaN, Number.POSITIVE_INFINITY, 0, 2.25, 9].map((value) => clamp(value, 1, 5))).toEqual([
    1, 1, 1, 2.25, 5,
  ])
})
