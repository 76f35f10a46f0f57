import { expect, test } from 'vitest'
import type { Box } from '@/domain/drawing/drawing-kit'
import { lineBoxes, markBox, placesAround, withLabels } from '@/domain/drawing/plan-labels'
import type { PlanPoint } from '@/domain/plans/plan-record'
import { collisions, sheetTexts } from '@/tests/sheets'

const linesIn = (svg: string): [PlanPoint, PlanPoint][] =>
  [...svg.matchAll(/<line x1="([^"]+)" y1="([^"]+)" x2="([^"]+)" y2="([^"]+)"/g)].map(([, ...ends]) => {
    const [ax = 0, ay = 0, bx = 0, by = 0] = ends.map(Number)
    return [
      [ax, ay],
      [bx, by],
    ]
  })

/** Looks at points along the line, ten to a millimetre. */
function crosses([[ax, ay], [bx, by]]: [PlanPoint, PlanPoint], { x0, x1, y0, y1 }: Box): boolean {
  const steps = Math.ceil(10 * Math.hypot(bx - ax, by - ay)) + 1
  return Array.from({ length: steps + 1 }, (_, step) => step / steps).some((share) => {
    const [x, y] = [ax + (bx - ax) * share, ay + (by - ay) * share]
    return x > x0 && x < x1 && y > y0 && y < y1
  })
}

test('the texts of many marks in one place are all readable: none meets another or a leader', () => {
  const marks = Array.from({ length: 60 }, (_, index): PlanPoint => [100 + (index % 10) * 4, 100 + Math.floor(index / 10) * 4]) // biome-ignore format: a row
  const loads = [...marks, ...marks.slice(0, 10)]
  const taken = [...lineBoxes([20, 118], [300, 118]), ...marks.map((mark) => markBox(mark, 2.8))]
  const svg = withLabels(taken, {}, (write) =>
    loads.map((mark, index) => write(`Post ${index} 4.6 kN`, placesAround(mark, 2.2, -2.2), {})),
  ).join('')
  const texts = sheetTexts(svg)
  expect(texts).toHaveLength(70)
  expect(collisions(svg)).toEqual([])
  const leaders = linesIn(svg)
  expect(leaders.length).toBeGreaterThan(30)
  const crossed = texts.filter(({ x, text, box }) => {
    // letters need half their height in width, figures a little more
    const width = text.length * 1.8 * 0.52
    const ink = box.x0 < x - 1 ? { ...box, x0: x - width } : { ...box, x1: x + width }
    return leaders.some((leader) => crosses(leader, ink))
  })
  expect(crossed.map(({ text }) => text)).toEqual([])
})
