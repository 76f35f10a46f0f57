import { expect, test } from 'vitest'
import {
  costAndSell,
  isItemLines,
  planVariationLines,
  resolveMarginBasis,
  type VariationPlan,
  variationBudgetGroups,
  variationLineColumns,
} from '@/domain/variations/plan-variation-lines'

const costCodes = [
  { id: 'power', code: '310', name: 'Electrical', trade_code: null },
  { id: 'tiles', code: '410', name: 'Tiling', trade_code: null },
]
const onCost = { margin_basis: 'on_cost', margin_pct: 15 }
const plan = (lines: unknown, basis: object = onCost) => planVariationLines({ ...basis, lines }, { costCodes })

test.each([
  ['on_cost', 100, 15, 100, 115],
  ['included', 115, 15, 100, 115],
  ['included', 100, 10, 90.91, 100],
  ['at_cost', 100, 0, 100, 100],
] as const)('%s: %d at %d %% costs %d and sells at %d', (basis, figure, markup, cost, sell) => {
  expect(costAndSell(figure, basis, markup)).toEqual({ cost, sell })
})

test.each([
  [
    { margin_basis: 'at_cost', margin_pct: '0' },
    { basis: 'at_cost', margin_pct: 0 },
  ],
  [
    { margin_basis: ' included ', margin_pct: '99.5' },
    { basis: 'included', margin_pct: 99.5 },
  ],
  [{ margin_basis: 'cost' }, 'margin_basis must be one of on_cost, included, at_cost'],
  [{ margin_pct: 15 }, expect.stringContaining('Hiding the margin')],
  [
    { margin_basis: 'at_cost', margin_pct: 10 },
    'margin_basis "at_cost" means no margin, but margin_pct is 10. Use "on_cost" or "included" for a margin.',
  ],
  [
    { margin_basis: 'on_cost', margin_pct: ' ' },
    'margin_basis "on_cost" needs margin_pct — the percentage to add on cost.',
  ],
  [
    { margin_basis: 'included' },
    'margin_basis "included" needs margin_pct — the percentage already inside the figures.',
  ],
  [
    { margin_basis: 'on_cost', margin_pct: 100 },
    'margin_pct 100 is not a plausible markup; give it as a percentage, e.g. 15.',
  ],
  [
    { margin_basis: 'on_cost', margin_pct: 0 },
    'margin_pct 0 with margin_basis "on_cost" is a variation at cost — say margin_basis "at_cost" if that is deliberate.',
  ],
])('the margin basis of %j', (input, expected) => {
  const answer = resolveMarginBasis(input, true)
  expect(answer).toEqual(
    typeof expected === 'object' && 'basis' in expected ? { ok: true, ...expected } : { ok: false, error: expected },
  )
})

test('where no basis is required, what was said is taken as it is', () => {
  expect(resolveMarginBasis({ margin_pct: 250 }, false)).toEqual({ ok: true, basis: null, margin_pct: 250 })
})

test('a variation from stated lines', () => {
  const planned = plan([
    { description: ' Power points ', qty: 3, rate: '95', unit: 'ea', trade: 'Electrical', cost_type: 'labour' },
    {
      description: 'Switchboard',
      amount: 1000,
      qty: 2,
      rate: 1,
      cost_code: '310',
      margin_pct: 20,
      trade: 'Electrical',
    },
    { description: 'Skip', rate: 300, cost_type: 'materials', cost_code: 'Waste' },
  ]) as VariationPlan
  expect(planned).toMatchObject({
    ok: true,
    cost_ex_gst: 1585,
    sell_ex_gst: 1872.75,
    split: { labour_cost: 285, materials_cost: 300, subcontractor_cost: 1000 },
    margin_pct: 18.15457413,
    cost_code_id: null,
    linked_scope_section: 'Electrical',
    uncoded: [{ index: 2, description: 'Skip', asked_for: 'Waste' }],
  })
  expect(planned.lines[0]).toEqual({
    kind: 'item',
    description: 'Power points',
    section: 'Electrical',
    cost_code_id: 'power',
    cost_code: '310 Electrical',
    qty: 3,
    unit: 'ea',
    after: { qty: 3, unit: 'ea' },
    cost_type: 'labour',
    supply_by: null,
    margin_pct: 15,
    cost_ex_gst: 285,
    sell_ex_gst: 327.75,
  })
  expect(planned.lines[2]).toMatchObject({ cost_code_id: null, cost_code: null, after: null, cost_ex_gst: 300 })
  expect(variationLineColumns(planned)).toEqual({
    ...planned.split,
    margin_pct: planned.margin_pct,
    total_cost: 1872.75,
    estimate_lines: planned.lines,
  })
})

test('at cost, the mark-up of a line counts for nothing', () => {
  const planned = plan([{ description: 'Permit', amount: 80, margin_pct: 500 }], { margin_basis: 'at_cost' })
  expect(planned).toMatchObject({ cost_ex_gst: 80, sell_ex_gst: 80, margin_pct: 0 })
})

const fine = { description: 'Fine', amount: 1 }
test.each([
  [[], 'lines must be a non-empty array'],
  [Array(201).fill(fine), 'At most 200 lines on one variation'],
  [[fine, { amount: 5 }], 'line 2: description is required'],
  [[{ description: 'Paint', qty: 4 }], 'line 1 ("Paint"): give amount (or qty and rate)'],
  [[{ ...fine, cost_type: 'material' }], 'line 1: cost_type must be one of labour, materials, subcontract'],
  [[{ ...fine, margin_pct: -1 }], 'line 1: margin_pct -1 is not a plausible markup'],
])('refused lines %#', (lines, error) => {
  expect(plan(lines)).toEqual({ ok: false, error })
})

test('200 lines are planned', () => {
  expect(plan(Array(200).fill(fine))).toMatchObject({ ok: true, cost_ex_gst: 200 })
})

test('the cost of a variation by cost code', () => {
  const item = { kind: 'item' }
  const estimate_lines = [
    { ...item, section: 'Tiles', cost_code_id: 'tiles', cost_code: '410 Tiling', cost_ex_gst: 10.005 },
    { ...item, section: 'Power', cost_ex_gst: 20 },
    { ...item, cost_code_id: 'tiles', cost_ex_gst: '30' },
  ]
  expect(variationBudgetGroups({ estimate_lines }, 99)).toEqual([
    { cost_code_id: 'tiles', label: '410 Tiling', cost: 40.01 },
    { cost_code_id: null, label: 'Power', cost: 20 },
  ])
  expect(variationBudgetGroups({ estimate_lines, cost_code_id: 'tiles' }, 99)).toHaveLength(1)
  const mixed = [...estimate_lines, { kind: 'add' }]
  expect(variationBudgetGroups({ estimate_lines: mixed, cost_code_id: 'power' }, 99)).toEqual([
    { cost_code_id: 'power', label: null, cost: 99 },
  ])
  expect([isItemLines(estimate_lines), isItemLines(mixed), isItemLines([]), isItemLines(null)]).toEqual([
    true,
    false,
    false,
    false,
  ])
})
