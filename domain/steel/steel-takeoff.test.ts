import { expect, test } from 'vitest'
import { type SteelMemberEntry, type SteelPlateEntry, steelTakeoff } from '@/domain/steel/steel-takeoff'

test('a schedule of two members and a plate', () => {
  const takeoff = steelTakeoff({
    members: [
      { designation: '200PFC', qty: 2, length_mm: 6000 },
      { designation: '75x75x6 SHS', length_mm: 3000, treatment: 'painted' },
    ],
    plates: [{ thickness_mm: 10, width_mm: 200, length_mm: 300, qty: 4, folds: 1, treatment: 'HDG' }],
  })
  expect(takeoff).toEqual({
    members: [
      {
        mark: 'Member 1',
        designation: '200PFC',
        family: 'pfc',
        qty: 2,
        length_mm: 6000,
        total_m: 12,
        kg_m: 22.9,
        total_kg: 274.8,
        coating_m2: 8.256,
        galv_class: 'solid',
        treatment: 'galvanised',
        matched: true,
      },
      {
        mark: 'Member 2',
        designation: '75x75x6 SHS',
        family: 'shs',
        qty: 1,
        length_mm: 3000,
        total_m: 3,
        kg_m: 12,
        total_kg: 36,
        coating_m2: 0.9,
        galv_class: 'hollow',
        treatment: 'painted',
        matched: true,
      },
    ],
    plates: [
      {
        mark: 'Plate 1',
        description: '10mm G250 plate 200×300',
        thickness_mm: 10,
        width_mm: 200,
        length_mm: 300,
        qty: 4,
        kg_each: 4.7,
        total_kg: 18.8,
        total_m2: 0.24,
        coating_m2: 0.48,
        folds: 4,
        treatment: 'galvanised',
      },
    ],
    unmatched: [],
    totals: {
      sections_kg: 310.8,
      plates_kg: 18.8,
      steel_kg: 329.6,
      sections_m: 15,
      plates_m2: 0.24,
      coating_m2: 9.636,
      coating_m2_by_treatment: { galvanised: 8.736, painted: 0.9, 'powder-coated': 0, stainless: 0, raw: 0 },
      folds: 4,
      galvanising: { hollow_kg: 0, solid_kg: 302.3, plate_kg: 20.7, total_kg: 323, uplift_pct: 10 },
      by_treatment: { galvanised: 293.6, painted: 36, 'powder-coated': 0, stainless: 0, raw: 0 },
    },
    waste: { pct: 10, sections_m: 1.5, sections_kg: 31.1 },
    basis: [
      'Member 1: 2 × 6000 mm 200PFC @ 22.9 kg/m = 12 m, 274.8 kg',
      'Member 2: 1 × 3000 mm 75x75x6 SHS @ 12 kg/m = 3 m, 36 kg',
      'Plate 1: 4 × 10 × 200 × 300 plate = 0.24 m², 18.8 kg (7.85 kg/m²/mm)',
      'Sections 310.8 kg over 15 m; plates 18.8 kg over 0.24 m²',
      'Galvanising charged on weight + 10% zinc pick-up: hollow 0 kg, solid 302.3 kg, plate 20.7 kg',
      'Waste 10% of section metres = 1.5 m (31.1 kg) — sections only, plate is nested and priced per kg cut',
    ],
    warnings: [
      "Plate 1: treatment 'HDG' read as 'galvanised' — use one of galvanised, painted, powder-coated, stainless, raw",
    ],
  })
})

const NOT_LISTED =
  'not in the section catalogue — name it as the schedule does (e.g. "200PFC", "75x75x6 SHS") or pass kg_m'

test('what cannot be taken off is listed with the reason, and the others keep their numbers', () => {
  const members = [
    { designation: '410UB59', length_mm: 3000 },
    {},
    { designation: '200PFC', length_mm: 1000 },
    { designation: '200PFC', length_mm: -1 },
    { designation: '200PFC', length_mm: 1000, qty: '' },
    null,
  ] as SteelMemberEntry[]
  const plates = [{ width_mm: 200, length_mm: 300 }] as SteelPlateEntry[]
  const takeoff = steelTakeoff({ members, plates })
  expect(takeoff.members.map((row) => row.mark)).toEqual(['Member 3'])
  expect(takeoff.unmatched).toEqual([
    { mark: 'Member 1', designation: '410UB59', reason: NOT_LISTED },
    { mark: 'Member 2', designation: '', reason: NOT_LISTED },
    { mark: 'Member 4', designation: '200PFC', reason: 'length_mm and qty must be positive' },
    { mark: 'Member 5', designation: '200PFC', reason: 'length_mm and qty must be positive' },
    { mark: 'Member 6', designation: '', reason: NOT_LISTED },
    {
      mark: 'Plate 1',
      designation: '0×200×300 plate',
      reason: 'thickness_mm, width_mm, length_mm and qty must be positive',
    },
  ])
})

test('a section of one’s own is taken off by its own mass, a purlin without a coated area', () => {
  const takeoff = steelTakeoff({
    members: [
      { designation: '410UB59', length_mm: 2000, kg_m: 59 },
      { designation: 'box', length_mm: 2000, kg_m: 10, perimeter_mm: 400, galv_class: 'hollow' },
      { designation: 'C15019', length_mm: 2000, perimeter_mm: 400 },
    ],
  })
  expect(takeoff.members).toMatchObject([
    { designation: '410UB59', family: 'custom', galv_class: 'solid', coating_m2: null, total_kg: 118, matched: false },
    { designation: 'box', family: 'custom', galv_class: 'hollow', coating_m2: 0.8, total_kg: 20 },
    { designation: 'C150-1.9', family: 'purlin', galv_class: 'hollow', coating_m2: null, total_kg: 9, matched: true },
  ])
  expect(takeoff.totals).toMatchObject({ coating_m2: 0.8, galvanising: { hollow_kg: 31.9, solid_kg: 129.8 } })
})

test.each([
  [undefined, 'galvanised', false],
  ['', 'galvanised', false],
  [' Galvanised ', 'galvanised', false],
  ['POWDER-COATED', 'powder-coated', false],
  ['Hot dip galv', 'galvanised', true],
  ['pc', 'powder-coated', true],
  ['primer', 'painted', true],
  ['primed', 'raw', true],
  ['black', 'raw', true],
  ['316', 'stainless', true],
  ['gloss', 'stainless', true],
  ['blue', 'galvanised', true],
  ['  ', 'galvanised', true],
])('the treatment %j is %s, with a warning: %s', (treatment, read, warned) => {
  const takeoff = steelTakeoff({ members: [{ designation: '200PFC', length_mm: 1000, treatment }] })
  expect(takeoff.members[0]?.treatment).toBe(read)
  expect(takeoff.warnings).toHaveLength(warned ? 1 : 0)
})

test('waste and zinc stay within their limits, and what is none has no line', () => {
  const members = [{ designation: '200PFC', length_mm: 1000, treatment: 'raw' }]
  const none = steelTakeoff({ members }, { waste_pct: 0 })
  expect(none.waste).toEqual({ pct: 0, sections_m: 0, sections_kg: 0 })
  expect(none.basis).toHaveLength(2)
  const most = steelTakeoff({ members }, { waste_pct: 80, galv_uplift_pct: 40 })
  expect([most.waste.pct, most.totals.galvanising.uplift_pct]).toEqual([50, 25])
})
