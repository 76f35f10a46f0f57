import { expect, test } from 'vitest'
import { lineBoxes, markBox, placesAround, withLabels } from '@/domain/drawing/plan-labels'
import type { PlanPoint } from '@/domain/plans/plan-record'
import { collisions, sheetTexts } from '@/tests/sheets'

test('the texts of many marks in one place are all there, and none lies on another', () => {
  const marks = Array.from({ length: 60 }, (_, index): PlanPoint => [100 + (index % 10) * 4, 100 + Math.floor(index / 10) * 4]) // biome-ignore format: a row
  const loads = [...marks, ...marks.slice(0, 10)]
  const taken = [...lineBoxes([20, 118], [300, 118]), ...marks.map((mark) => markBox(mark, 2.8))]
  const svg = withLabels(taken, {}, (write) =>
    loads.map((mark, index) => write(`Post ${index} 4.6 kN`, placesAround(mark, 2.2, -2.2), {})),
  ).join('')
  expect(sheetTexts(svg)).toHaveLength(70)
  expect(collisions(svg)).toEqual([])
  expect(svg.match(/<line /g)?.length).toBeGreaterThan(30)
})
