import { expect, test } from 'vitest'
import { subtractRects } from '@/domain/joinery/model/subtract-rects'

const rect = (x0: number, y0: number, x1: number, y1: number) => ({ x0, y0, x1, y1 })
const SHEET = [rect(Number.NaN, 0, 5, 5), rect(4, 4, 4, 9), rect(20, 0, 30, 5)] // nothing of these is cut

test('a sheet without cuts stays whole, and one without a size is none', () => {
  const whole = { outline: [[0, 0], [10, 0], [10, 10], [0, 10]], holes: [], area: 100 } // biome-ignore format: a row of points
  expect(subtractRects(10, 10, SHEET)).toEqual([whole])
  expect(subtractRects(0, 10, [])).toEqual([])
  expect(subtractRects(10, Number.NaN, [])).toEqual([])
})

test('a window leaves a hole, a door a notch, and a cut from edge to edge two pieces', () => {
  const [windowed, ...others] = subtractRects(10, 10, [rect(3, 3, 6, 6)])
  expect(others).toEqual([])
  expect(windowed?.holes).toEqual([[[3, 3], [3, 6], [6, 6], [6, 3]]]) // biome-ignore format: a row of points
  expect(windowed?.area).toBe(91)

  const [notched] = subtractRects(10, 10, [rect(3, -2, 6, 4)])
  expect(notched).toEqual({
    outline: [[0, 0], [3, 0], [3, 4], [6, 4], [6, 0], [10, 0], [10, 10], [0, 10]], // biome-ignore format: a row of points
    holes: [],
    area: 88,
  })

  expect(subtractRects(10, 10, [rect(3, 0, 6, 10)]).map(({ area }) => area)).toEqual([30, 40])
})

test('cuts that overlap or share a side leave one hole, and those that touch at a corner two', () => {
  const holesOf = (...cuts: ReturnType<typeof rect>[]) => subtractRects(10, 10, cuts)[0]?.holes
  expect(holesOf(rect(2, 2, 5, 5), rect(4, 4, 7, 7))).toHaveLength(1)
  expect(holesOf(rect(2, 2, 5, 5), rect(5, 2, 7, 5))).toEqual([[[2, 2], [2, 5], [7, 5], [7, 2]]]) // biome-ignore format: a row of points
  expect(holesOf(rect(5, 5, 7, 7), rect(2, 2, 5, 5))?.map(([corner]) => corner)).toEqual([[2, 2], [5, 5]]) // biome-ignore format: a row of points
})

test('pieces that touch only at a corner are two, and their order is from the left, then from below', () => {
  const pieces = subtractRects(10, 10, [rect(0, 5, 5, 10), rect(5, 0, 10, 5)])
  expect(pieces.map(({ outline, area }) => [outline[0], area])).toEqual([[[0, 0], 25], [[5, 5], 25]]) // biome-ignore format: a row of points
  const crossed = subtractRects(10, 10, [rect(4, 0, 6, 10), rect(0, 4, 10, 6)])
  expect(crossed.map(({ outline }) => outline[0])).toEqual([[0, 0], [0, 6], [6, 0], [6, 6]]) // biome-ignore format: a row of points
})
