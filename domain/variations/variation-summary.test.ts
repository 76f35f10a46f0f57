import { expect, test } from 'vitest'
import type { EstimateChange } from '@/domain/variations/estimate-variation-lines'
import {
  mergeIntoDraftVariation,
  proposeVariationFromEstimate,
  splitForLine,
  summariseVariationLines,
  variationMoneyFields,
} from '@/domain/variations/variation-summary'

const context = { project: { original_margin_pct: 15 }, sections: [] }
const propose = (...changes: EstimateChange[]) => proposeVariationFromEstimate(changes, context)

const point = { id: 'i1', section: 'Electrical', description: 'Double power point', qty: 2, unit: 'ea', rate: 800 }
const add = (fields: object = {}): EstimateChange => ({ kind: 'add', line: { ...point, ...fields } })
const remove: EstimateChange = { kind: 'remove', item: point }
const edit = (patch: object): EstimateChange => ({ kind: 'edit', item: point, patch })
const margin: EstimateChange = { kind: 'margin', section: 'Electrical', after: { margin_pct: 20 }, items: [point] }

test('a proposal adds up what its lines change', () => {
  expect(propose(add({ qty: 1, rate: 100, supply_by: 'in_house', labour_hrs: 1, hr_rate: 50 }), margin)).toMatchObject({
    cost_ex_gst: 150,
    sell_ex_gst: 252.5,
    gst_rate: 0.1,
    gst: 25.25,
    sell_inc_gst: 277.75,
    cost_inc_gst: 165,
    split: { labour_cost: 50, materials_cost: 100, subcontractor_cost: 0 },
    margin_pct: 68.33333333,
    linked_scope_section: 'Electrical',
    supply_by: null,
    empty: false,
  })
})

test('half a cent of GST is a cent, and the rate can be given', () => {
  const [line] = propose(add({ qty: 1, rate: 0.05 })).lines
  if (!line) throw new Error('no line')
  expect(summariseVariationLines([line]).cost_inc_gst).toBe(0.06)
  expect(summariseVariationLines([line], 0)).toMatchObject({ gst_rate: 0, gst: 0, cost_inc_gst: 0.05 })
})

test.each([
  ['in_house', 50, 100, 0],
  ['builder', 0, 100, 50],
  ['client', 0, 100, 50],
  ['subcontractor', 0, 0, 150],
  [null, 0, 0, 150],
])('supplied by %s: labour %d, materials %d, subcontractor %d', (supply_by, labour, materials, subcontractor) => {
  const [line] = propose(add({ qty: 1, rate: 100, labour_hrs: 1, hr_rate: 50, supply_by })).lines
  expect(line && splitForLine(line)).toEqual({
    labour_cost: labour,
    materials_cost: materials,
    subcontractor_cost: subcontractor,
  })
})

test.each<[string, EstimateChange[], string, string]>([
  ['no change', [], 'Estimate change', ''],
  ['a new line', [add()], 'Add Double power point', '• Add: Electrical — Double power point (2 ea) +$1,840.00 ex GST'],
  [
    'without a unit',
    [add({ unit: ' ', section: '' })],
    'Add Double power point',
    '• Add: Double power point (2) +$1,840.00 ex GST',
  ],
  ['without a quantity', [add({ qty: null, description: '' })], 'Add line', '• Add: Electrical —  +$0.00 ex GST'],
  [
    'a removed line',
    [remove],
    'Delete Double power point',
    '• Remove: Electrical — Double power point -$1,840.00 ex GST',
  ],
  [
    'an edit',
    [edit({ qty: 3, unit: null })],
    'Change to Double power point',
    '• Change: Electrical — Double power point (qty 2 → 3, unit ea → —) +$920.00 ex GST',
  ],
  [
    'out of the price',
    [edit({ is_excluded: true })],
    'Change to Double power point',
    '• Change: Electrical — Double power point (in the price yes → no) -$1,840.00 ex GST',
  ],
  ['a margin', [margin], 'Margin change — Electrical', '• Margin on Electrical: 15% → 20% +$80.00 ex GST'],
  [
    'one section',
    [remove, add({ section: null, qty: null })],
    'Electrical changes',
    '• Remove: Electrical — Double power point -$1,840.00 ex GST\n• Add: Double power point +$0.00 ex GST',
  ],
])('title and description: %s', (_, changes, title, description) => {
  expect(propose(...changes)).toMatchObject({ title, description })
})

test('title of several sections', () => {
  expect(propose(remove, remove, add({ section: 'Tiling' })).title).toBe('Estimate changes (3 lines)')
  expect(propose()).toMatchObject({ empty: true, sell_ex_gst: 0, supply_by: null, linked_scope_section: null })
})

test('a draft takes further changes', () => {
  const proposal = propose(add({ qty: 1, rate: 20 }))
  expect(variationMoneyFields(proposal)).toMatchObject({ subcontractor_cost: 20, margin_pct: 15, total_cost: 23 })
  const earlier = { kind: 'item', description: 'Skip' }
  const draft = {
    labour_cost: '60',
    materials_cost: 40,
    subcontractor_cost: null,
    total_cost: 115,
    description: ' As agreed. ',
    estimate_lines: [earlier],
  }
  const merged = mergeIntoDraftVariation(draft, proposal)
  expect(merged).toMatchObject({
    labour_cost: 60,
    materials_cost: 40,
    subcontractor_cost: 20,
    total_cost: 138,
    margin_pct: 15,
    description: `As agreed.\n${proposal.description}`,
  })
  expect(merged.estimate_lines).toEqual([
    earlier,
    {
      kind: 'add',
      estimate_item_id: null,
      section: 'Electrical',
      description: 'Double power point',
      unit: 'ea',
      supply_by: null,
      before: null,
      after: {
        section: 'Electrical',
        description: 'Double power point',
        qty: 1,
        unit: 'ea',
        mat_rate: 20,
        labour_hrs: null,
        hr_rate: null,
        supply_by: null,
        priced: true,
        cost: 20,
        sell: 23,
        markup: { material: 15, labour: 15 },
      },
      changes: [],
      cost_split: { material: 20, labour: 0 },
      cost_ex_gst: 20,
      sell_ex_gst: 23,
    },
  ])
  expect(mergeIntoDraftVariation({ description: ' ' }, propose()).description).toBe('')
})
