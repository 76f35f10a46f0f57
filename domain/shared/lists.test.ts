import { expect, test } from 'vitest'
import { compareCodes, distinctIds, groupBy, isOneOf, valueAt } from '@/domain/shared/lists'

test('items are grouped in their order, and left out without a key', () => {
  const rows = [{ job: 'b' }, { job: null }, { job: 'constructor' }, { job: 'b', late: true }, {}]
  expect([...groupBy(rows, (row) => row.job)]).toEqual([
    ['b', [rows[0], rows[3]]],
    ['constructor', [rows[2]]],
  ])
  expect([...groupBy([0, 3, 2], (number) => number % 2 === 0)]).toEqual([
    [true, [0, 2]],
    [false, [3]],
  ])
})

test('values by key come from a map or a plain record', () => {
  for (const names of [new Map([['ed', 'Ed']]), { ed: 'Ed' }]) {
    expect(valueAt(names, 'ed')).toBe('Ed')
    expect(valueAt(names, 'kim')).toBeUndefined()
  }
  expect(valueAt(null, 'ed')).toBeUndefined()
})

test('ids to read come once, and none is missing', () => {
  expect(distinctIds(['b', null, 'a', '', 'b', undefined])).toEqual(['b', 'a'])
})

test('only a word itself is one of the words', () => {
  expect(['paid', 'Paid', ['paid'], null].map((value) => isOneOf(['paid', 'held'], value))).toEqual([
    true,
    false,
    false,
    false,
  ])
})

test('codes are in the order of their characters', () => {
  expect(['b', 'a', 'B', 'a10', 'a2'].sort(compareCodes)).toEqual(['B', 'a', 'a10', 'a2', 'b'])
})
