import { expect, test } from 'vitest'
import {
  derivedLineCode,
  type PlacementGroup,
  placementGroups,
  placeVariationGroups,
  sectionCodesByLine,
} from '@/domain/variations/variation-placement'

const group = (fields: Partial<PlacementGroup>): PlacementGroup => ({
  key: fields.cost_code_id ?? '',
  cost_code_id: null,
  label: null,
  sections: [],
  descriptions: [],
  cost: 100,
  by_type: {},
  ...fields,
})

const lines = [
  { id: 'power', trade: '1. Electrical', cost_code_id: 'A' },
  { id: 'pipes', trade: 'Plumbing', kind: 'trade', cost_code_id: 'B' },
  { id: 'drains', trade: 'Drainage', cost_code_id: 'B' },
  { id: 'tiles', trade: 'Tiling' },
  { id: 'paint', trade: 'Painting' },
  { id: 'risk', trade: 'Contingency', kind: 'risk', cost_code_id: 'R' },
  { id: 'own', trade: 'V1', kind: 'variation', variation_id: 'v1', cost_code_id: 'V' },
]
const items = [
  { section: '4 Tiling', cost_code_id: 'C' },
  { section: 'Tiling', cost_code_id: 'D' },
  { section: 'Painting', cost_code_id: 'E' },
  { section: 'Painting', cost_code_id: null },
  { section: 'Painting', cost_code_id: 'F', is_excluded: true },
  { section: 'Painting', cost_code_id: 'G', line_kind: 'discount' },
]

test.each([
  ['its trade', { sections: ['ELECTRICAL', '3.1 Electrical'], cost_code_id: 'B' }, 'power', 'section', []],
  ['two trades, then its code', { sections: ['Electrical', 'Tiling'], cost_code_id: 'A' }, 'power', 'cost_code', []],
  ['two lines with its code', { cost_code_id: 'B' }, null, 'none', ['pipes', 'drains']],
  [
    'two lines with its code and the name of a third',
    { cost_code_id: 'B', label: 'Tiling' },
    null,
    'none',
    ['pipes', 'drains'],
  ],
  ['two lines with its code, one named', { cost_code_id: 'B', label: 'Plumbing rough-in' }, 'pipes', 'name', []],
  ['the code of estimate lines among others', { cost_code_id: 'C' }, 'tiles', 'section_code', []],
  ['a name that contains the trade', { cost_code_id: 'Z', label: 'Painting outside' }, 'paint', 'name', []],
  ['two names', { sections: ['Tiling', 'Painting'] }, null, 'none', ['tiles', 'paint']],
  ['a name that fits two trades', { label: 'Plumbing and drainage' }, null, 'none', ['pipes', 'drains']],
  ['the code of risk money', { cost_code_id: 'R' }, null, 'none', []],
] as const)('placed by %s', (_, fields, line_id, match, candidates) => {
  const wanted = group(fields as Partial<PlacementGroup>)
  expect(placeVariationGroups([wanted], lines, items)).toEqual([{ key: wanted.key, line_id, match, candidates }])
})

test('a budget of risk and variations takes nothing', () => {
  expect(placeVariationGroups([group({ cost_code_id: 'R', label: 'Contingency' })], lines.slice(5))).toEqual([
    { key: 'R', line_id: null, match: 'none', candidates: [] },
  ])
})

test('a trade line has the code that all its estimate lines share', () => {
  const codes = sectionCodesByLine(lines, items)
  expect(['paint', 'tiles', 'power', 'risk'].map((id) => derivedLineCode(id, codes))).toEqual(['E', null, null, null])
})

test('one group a cost code', () => {
  const line = { kind: 'item', section: 'Tiling', description: 'Tile' }
  const estimate_lines = [
    { ...line, cost_code_id: 'C', cost_code: '410 Tiling', cost_type: 'labour', cost_ex_gst: 10 },
    { ...line, cost_ex_gst: 5, section: 'Other' },
    ...Array.from({ length: 9 }, () => ({ ...line, cost_code_id: 'C', cost_ex_gst: 1.1 })),
  ]
  expect(placementGroups({ estimate_lines }, 0)).toEqual([
    {
      key: 'C',
      cost_code_id: 'C',
      label: '410 Tiling',
      sections: ['Tiling'],
      descriptions: Array(8).fill('Tile'),
      cost: 19.9,
      by_type: { labour: 10, subcontract: 9.9 },
    },
    group({ label: 'Other', sections: ['Other'], descriptions: ['Tile'], cost: 5, by_type: { subcontract: 5 } }),
  ])
})

test('one group for a variation without item lines', () => {
  const variation = { cost_code_id: 'C', linked_scope_section: 'Tiling', title: ' More tiles ', description: ' ' }
  const split = { labour_cost: 40, materials_cost: 0, subcontractor_cost: 60.004 }
  expect(placementGroups(variation, 100.004, split)).toEqual([
    group({
      cost_code_id: 'C',
      sections: ['Tiling'],
      descriptions: ['More tiles'],
      by_type: { labour: 40, subcontract: 60 },
    }),
  ])
})
