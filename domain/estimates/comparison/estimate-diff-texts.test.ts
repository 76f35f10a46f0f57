import { describe, expect, test } from 'vitest'
import { diffEstimates } from '@/domain/estimates/comparison/estimate-diff'
import type { ComparedLine } from '@/domain/estimates/comparison/estimate-diff-record'
import { formatDiffMoney } from '@/domain/estimates/comparison/estimate-diff-texts'

test.each([
  [1234.56, false, '$1,235'],
  [-1234.56, false, '−$1,235'],
  [12.5, true, '+$12.50'],
  [0.5, false, '$0.50'],
  [0, true, '$0'],
  [-0.004, true, '$0'],
  [999.999, false, '$1,000'],
  [1234567, false, '$1,234,567'],
])('%f dollars, signed %s: %s', (value, signed, text) => {
  expect(formatDiffMoney(value, { signed })).toBe(text)
})

const line: ComparedLine = { id: 1, section: 'Framing', description: 'Wall frames', unit: 'm', qty: 10, mat_rate: 50 }
const at = (margin_pct: number | null, ...items: ComparedLine[]) => ({
  items,
  sections: [{ name: 'Framing', margin_pct }],
})
const told = (...versions: Parameters<typeof diffEstimates>) =>
  diffEstimates(...versions).key_changes.map((change) => change.summary)

describe('key changes', () => {
  const changes: [ComparedLine, string][] = [
    [{ qty: 12, mat_rate: 55 }, 'qty 10 → 12 (+2), rate $50 → $55 (+$5), +$192 sell'],
    [{ qty: 8.5, unit: 'm2' }, 'qty 10 → 8.5 (−1.5), unit m → m2, −$90 sell'],
    [{ description: 'Frames', labour_hrs: 2, hr_rate: 40 }, 'description reworded, hours — → 2 (+2), +$96 sell'],
    [{ is_excluded: true }, 'excluded yes, −$600 sell'],
    [{ mat_amount: 520, total_direct_cost: 520 }, 'cost $500 → $520 (+$20), +$24 sell'],
  ]
  test.each(changes)('%o', (change, text) => {
    const description = change.description ?? 'Wall frames'
    expect(told(at(20, line), at(20, { ...line, ...change }))).toEqual([`Framing › ${description}: ${text}`])
  })

  test('lines that came and went', () => {
    const gone = { ...line, id: 2, description: '', qty: null, total: 70, unit: null }
    const come = { ...line, id: 3, description: 'Steel posts' }
    expect(told(at(0, line, gone), at(0, line, come))).toEqual([
      'Framing › Steel posts: added (10 m), +$500 sell',
      'Framing › (no description): removed (—), −$70 sell',
    ])
  })

  test("a section's new mark-up stands for all its repriced lines", () => {
    expect(told(at(20, line), at(25, line))).toEqual(['Framing: markup 20% → 25%, +$25 sell'])
    expect(told(at(null, line), at(25, line))).toEqual(['Framing: markup project% → 25%, +$125 sell'])
  })

  test("so does the project's, where a section has none of its own", () => {
    const project = (original_margin_pct: number) => ({ ...at(null, line), project: { original_margin_pct } })
    expect(told(project(15), project(18))).toEqual(['Framing: markup 15% → 18% (project), +$15 sell'])
  })

  test('the largest first, and no more than asked for', () => {
    const lines = (rate: (at: number) => number) =>
      at(0, ...Array.from({ length: 25 }, (_, id) => ({ ...line, id, qty: 1, mat_rate: rate(id) })))
    const versions = [lines(() => 100), lines((id) => (id % 2 ? 101 + id : 99 - id))] as const
    const sizes = (top?: number) => diffEstimates(...versions, { top }).key_changes.map((change) => change.delta_sell)
    expect(sizes()).toEqual([-25, 24, -23, 22, -21, 20, -19, 18, -17, 16])
    expect(sizes(0)).toEqual([])
  })
})
