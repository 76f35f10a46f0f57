import { expect, it } from 'vitest'
import {
  supplySide,
  supplySplitAppendix,
  supplySplitBuckets,
  supplySplitText,
} from '@/domain/estimates/lines/supply-split'

it('leaves to the subcontractor what nobody else is named for', () => {
  expect([' Builder ', 'in_house', 'in-house', 'supplier', '', null].map(supplySide)).toEqual([
    'builder',
    'in_house',
    'subcontractor',
    'subcontractor',
    'subcontractor',
    'subcontractor',
  ])
})

const tiles = { description: ' Tiles ', qty: 12, unit: 'm', supply_by: 'builder' }
const labour = { description: 'Laying', unit: 'm' }

it('sorts the lines of a package by who supplies', () => {
  const lines = [
    tiles,
    labour,
    { description: 'Tap', qty: 0, supply_by: 'client' },
    { description: 'Excluded', is_excluded: true },
    { description: 'Discount', line_kind: 'discount' },
    { description: ' ', qty: 1 },
  ]
  expect(supplySplitBuckets(lines)).toEqual({
    subcontractor: ['- Laying'],
    builder: ['- Tiles (12 m)'],
    client: ['- Tap (0)'],
    in_house: [],
  })
  expect(supplySplitText(lines, { include_theirs: true })).toBe(`YOU SUPPLY AND INSTALL:
- Laying

WE SUPPLY — install only, do NOT price the material:
- Tiles (12 m)

CLIENT-SUPPLIED — install and connection only:
- Tap (0)`)
})

it('adds the split to a scope only when others supply something', () => {
  expect(supplySplitAppendix([labour])).toBe('')
  expect(supplySplitAppendix([tiles, labour])).toBe(`

— SUPPLY SPLIT —
WE SUPPLY — install only, do NOT price the material:
- Tiles (12 m)

Everything else in this package is yours to supply and install.`)
})
