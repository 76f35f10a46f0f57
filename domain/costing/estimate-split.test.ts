import { expect, it } from 'vitest'
import {
  budgetByTypeForLine,
  estimateSplitForLine,
  itemBreakdownsOf,
  itemTotalsOf,
} from '@/domain/costing/estimate-split'

const NONE = { labour: 0, material: 0, subcontract: 0, equipment: 0, other: 0 }
const sections = [{ id: 'framing', section_number: 3, name: 'Framing' }]
const line = (id: string, section: string, more = {}) => ({ id, section, total: 100, cost_type: 'labour', ...more })
const estimate = [
  line('numbered', '3. Framing', { description: ' Studs ' }),
  line('other', '3.1 Framing'),
  line('plain', 'framing ', { cost_type: null, cost_codes: { cost_type: 'plant' }, total: 33.335 }),
  line('excluded', 'Framing', { is_excluded: true }),
  line('discount', 'Framing', { line_kind: 'discount' }),
  line('pending', 'Framing', { approval_status: 'pending' }),
  line('roof', 'Roofing'),
]

it.each([
  [{ estimate_section_id: 'framing' }, ['numbered', 'plain']],
  [{ estimate_section_id: 'framing', trade: '9. Roofing' }, ['numbered', 'plain', 'roof']],
  [{ estimate_section_id: 'gone', trade: 'Roofing' }, ['roof']],
  [{ trade: 'Tiling' }, undefined],
  [{}, undefined],
])('budget line %j has the estimate lines %j', (budgetLine, expected) => {
  expect(estimateSplitForLine(budgetLine, estimate, sections)?.matched.map(({ id }) => id)).toEqual(expected)
})

it('splits by the type of the line or of its cost code, with approved variations on top', () => {
  const split = budgetByTypeForLine({ trade: 'Framing' }, estimate, sections, { subcontract: 500, labour: -20 })
  expect(split).toEqual({
    byType: { ...NONE, labour: 80, equipment: 33.34, subcontract: 500 },
    total: 613.34,
    items: 3,
    matched: [
      { id: 'numbered', description: 'Studs', total: 100, byType: { ...NONE, labour: 100 } },
      { id: 'plain', description: '(untitled line)', total: 33.34, byType: { ...NONE, equipment: 33.34 } },
      {
        id: null,
        description: 'Approved variations on this line',
        total: 480,
        byType: { ...NONE, subcontract: 500, labour: -20 },
      },
    ],
  })
  expect([...itemTotalsOf(split)]).toEqual([
    ['numbered', 100],
    ['plain', 33.34],
  ])
  expect([...itemBreakdownsOf(split).keys()]).toEqual(['numbered', 'plain'])
})

it('variations alone make a split, unless they sum to nothing', () => {
  const only = budgetByTypeForLine({ trade: 'Tiling' }, estimate, sections, { subcontract: 5000 })
  expect(only).toMatchObject({ total: 5000, items: 1, matched: [{ id: null }] })
  expect(budgetByTypeForLine({ trade: 'Tiling' }, estimate, [], { subcontract: 5, labour: -5 })).toBeNull()
})
