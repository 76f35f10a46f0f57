import { expect, test } from 'vitest'
import { labelWriter, lineBoxes, placesAround } from '@/domain/drawing/plan-labels'
import type { PlanPoint } from '@/domain/plans/plan-record'
import { collisions, sheetTexts } from '@/tests/sheets'

test('the texts of many marks in one place are all readable, and a leader runs from each mark to a text far from it', () => {
  const marks = Array.from({ length: 60 }, (_, index): PlanPoint => [100 + (index % 10) * 3, 100 + Math.floor(index / 10) * 3]) // biome-ignore format: a row
  const write = labelWriter(lineBoxes([20, 115], [300, 115]))
  const written = marks.map((mark, index) => write(`Post ${index} 4.6 kN`, placesAround(mark, 2.2, -2.2), {}))
  expect(collisions(written.join(''))).toEqual([])
  for (const [index, svg] of written.entries()) {
    const [x, y] = marks[index] as PlanPoint
    const [text] = sheetTexts(svg)
    const down = Math.abs((text?.y ?? 0) - y)
    const starts = [`<line x1="${x}" y1="${y}"`, `<line x1="${x + 2.2}" y1="${(y - 2.2).toFixed(1)}"`]
    expect([svg, down > 8 && !starts.some((start) => svg.startsWith(start))]).toEqual([svg, false])
  }
})
