import { expect, test } from 'vitest'
import { lookup } from '@/domain/frame/design/pass/design-pass'
import { distToSeg } from '@/domain/frame/design/pass/segment-distance'

test('what is set for a wall is found by its storey, and on the lowest storey by its id alone', () => {
  const table = { '0/w1': 'ground', w1: 'bare', w2: 'other' }
  expect([lookup(table, 0, 'w1'), lookup(table, 0, 'w2'), lookup(table, 1, 'w1')]).toEqual(['ground', 'other', null])
  expect([lookup(table, 0, 'constructor'), lookup(null, 0, 'w1')]).toEqual([null, null])
})

test('a point is as far from a stretch of line as from its nearest point', () => {
  expect([distToSeg([5, 3], [0, 0], [10, 0]), distToSeg([13, 4], [0, 0], [10, 0])]).toEqual([3, 5])
  expect(distToSeg([3, 4], [0, 0], [0, 0])).toBe(5)
})
