import { expect, test } from 'vitest'
import {
  type ContractLine,
  type EstimateChange,
  type MarginChange,
  pricedPatch,
  recomputeLineAmounts,
  variationLinesForChange,
} from '@/domain/variations/estimate-variation-lines'
import { blendedMarginPct, variationCents } from '@/domain/variations/variation-money'

const context = {
  project: { original_margin_pct: 10, labour_margin_pct: null },
  sections: [
    { name: '2. Tiling', margin_pct: 20, labour_margin_pct: 30 },
    { name: 'Paint', margin_pct: null },
  ],
}
const points = { id: 'i1', section: '1. Electrical', description: ' Power  points ', qty: 2, unit: 'ea', mat_rate: 40 }
const only = (change: EstimateChange) => {
  const lines = variationLinesForChange(change, context)
  expect(lines).toHaveLength(1)
  return lines[0]
}
const edit = (item: ContractLine, patch: ContractLine) => only({ kind: 'edit', item, patch })

test('half a cent goes away from zero', () => {
  expect([1.005, -1.005, 0, -0.001].map(variationCents)).toEqual([1.01, -1.01, 0, 0])
})

test.each([
  [100, 115, 15],
  [0.004, 50, 0],
  [-300, -345, 15],
  [3, 4, 33.33333333],
])('cost %d at sell %d is marked up by %d %%', (cost, sell, pct) => {
  expect(blendedMarginPct(cost, sell)).toBe(pct)
})

test('one more of a line is worth its rate and the mark-up', () => {
  const line = edit({ ...points, total_direct_cost: 999 }, { qty: 3, description: 'Power points' })
  expect(line).toMatchObject({
    kind: 'edit',
    estimate_item_id: 'i1',
    section: '1. Electrical',
    description: 'Power points',
    changes: [{ field: 'qty', label: 'Qty', before: 2, after: 3 }],
    cost_split: { material: 40, labour: 0 },
    cost_ex_gst: 40,
    sell_ex_gst: 44,
  })
  expect(line).not.toHaveProperty('note')
})

test.each([
  ['words alone', { description: 'GPOs' }, ['Description'], 0],
  ['less than half a thousandth', { qty: 2.0004 }, [], 0.02],
  ['a unit', { unit: null }, ['Unit'], 0],
  ['labour', { labour_hrs: 2, labour_rate: 50 }, ['Labour hrs', 'Labour $/hr'], 110],
  ['the old rate column', { rate: '50' }, ['Rate'], 22],
  ['out of the price', { is_excluded: true, total: 5 }, ['In the price'], -88],
  ['to a section with its own mark-ups', { section: 'tiling' }, ['Section'], 8],
  ['a field that has no price', { approval_status: 'pending' }, [], 0],
])('an edit of %s', (_, patch, labels, sell) => {
  const line = edit(points, patch)
  expect(line?.changes.map(({ label }) => label)).toEqual(labels)
  expect(line?.sell_ex_gst).toBe(sell)
})

test('a line that is not in the contract moves no money', () => {
  const pending = { ...points, approval_status: 'pending' }
  const excluded = { ...points, is_excluded: true }
  expect(edit(pending, { qty: 9 })).toMatchObject({
    cost_ex_gst: 0,
    sell_ex_gst: 0,
    note: 'This line is not in the contract price (excluded or never approved), so the change moves no money.',
  })
  expect(only({ kind: 'remove', item: excluded })).toMatchObject({
    sell_ex_gst: 0,
    note: 'This line was not in the contract price (excluded or never approved), so removing it credits nothing.',
  })
  expect(only({ kind: 'add', line: excluded })).toMatchObject({ sell_ex_gst: 0, estimate_item_id: null })
})

test('a removed line is credited as it was sold, an added one charged', () => {
  const tiles = { id: 7, section: 'Tiling', description: 'Tiles', qty: 1, rate: 200, labour_hrs: 2, hr_rate: 50 }
  expect(only({ kind: 'remove', item: tiles })).toMatchObject({
    estimate_item_id: '7',
    cost_split: { material: -200, labour: -100 },
    cost_ex_gst: -300,
    sell_ex_gst: -370,
    after: null,
  })
  expect(only({ kind: 'add', line: { ...tiles, approval_status: 'pending' } })).toMatchObject({
    estimate_item_id: null,
    before: null,
    sell_ex_gst: 370,
    changes: [],
    after: { priced: true, markup: { material: 20, labour: 30 } },
  })
})

test('a larger discount lowers the price alone', () => {
  const discount = { line_kind: 'discount', description: 'Discount', qty: 1, rate: -100 }
  expect(edit(discount, { rate: -150 })).toMatchObject({
    cost_ex_gst: 0,
    sell_ex_gst: -50,
    after: { discount: true, sell: -150 },
  })
})

test('amounts are worked out from rates; a line with a total alone keeps it', () => {
  expect(recomputeLineAmounts({ total: 250, total_direct_cost: 300, labour_hrs: 0, hr_rate: 50 })).toMatchObject({
    mat_amount: null,
    labour_amount: null,
    total_direct_cost: null,
    total: 250,
  })
  expect(only({ kind: 'remove', item: { total: 250, total_direct_cost: 300 } })?.cost_ex_gst).toBe(-250)
})

test('a rate brings along the column that means the same', () => {
  expect(pricedPatch({ mat_rate: null, labour_rate: 60, total: 9 })).toEqual({
    mat_rate: null,
    rate: null,
    labour_rate: 60,
    hr_rate: 60,
  })
})

const items = [
  { section: '1.  Electrical', qty: 1, rate: 600 },
  { section: 'electrical', qty: 1, rate: 400 },
  { section: 'Electrical', qty: 1, rate: 999, approval_status: 'pending' },
  { section: 'Tiling', qty: 1, rate: 500 },
  { section: 'Paint', qty: 1, rate: 100, labour_hrs: 1, hr_rate: 100 },
]

test.each<[string, MarginChange, [string, number][]]>([
  ['a section', { section: 'ELECTRICAL', after: { margin_pct: 15 } }, [['Margin on 1. Electrical: 10% → 15%', 50]]],
  [
    'the job: not where a section has its own',
    { section: null, after: { margin_pct: 15, labour_margin_pct: 12.5 } },
    [
      ['Margin on 1. Electrical: 10% → 15% / labour 12.5%', 50],
      ['Margin on Paint: 10% → 15% / labour 12.5%', 7.5],
    ],
  ],
  [
    'the material of a section',
    { section: 'Tiling', after: { margin_pct: null } },
    [['Margin on Tiling: 20% / labour 30% → 10% / labour 30%', -50]],
  ],
  ['nothing', { section: 'Electrical', after: { margin_pct: 10 } }, []],
])('changed margin of %s', (_, change, expected) => {
  const lines = variationLinesForChange({ kind: 'margin', items, ...change }, context)
  expect(lines.map((line) => [line.description, line.sell_ex_gst])).toEqual(expected)
  for (const line of lines) {
    expect(line).toMatchObject({ kind: 'margin', cost_ex_gst: 0, before: null, changes: [{ label: 'Margin' }] })
  }
})
