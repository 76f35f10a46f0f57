import { expect, test } from 'vitest'
import {
  familiesInCatalogue,
  findSection,
  memberCoatingM2,
  normaliseDesignation,
  searchSections,
} from '@/domain/steel/steel-designations'
import { STEEL_SECTIONS } from '@/domain/steel/steel-sections'

test.each([
  ['89 x 89 x 6 shs', '89x89x6 SHS'],
  ['SHS 89x89x6', '89x89x6 SHS'],
  ['89×89×6 SHS', '89x89x6 SHS'],
  ['SHS 75 x 3', '75x75x3 SHS'],
  ['100x50x3 SHS', '100x50x3 RHS'],
  ['square tube 50x50x6.0', '50x50x6 SHS'],
  ['75.2x75x3 SHS', '75x75x3 RHS'],
  ['50x50x6', null],
  ['', null],
  [null, null],
  ['channel 200', '200PFC'],
  ['75.5 pfc', '76PFC'],
  ['pfc', null],
  ['310 UB 40', '310UB40.4'],
  ['250UB26', '250UB25.7'],
  ['250UB27', '250UB27'],
  ['310UB 40.9', '310UB40.4'],
  ['20nb chs', '20NB x 2.6 CHS (26.9 OD)'],
  ['125NB', '125NB x 5 CHS (139.7 OD)'],
  ['40NB heavy', '40NB x 5.4 CHS (48.4 OD)'],
  ['40NB light', '40NB x 2.3 CHS (48.4 OD)'],
  ['20NB XL', '20NB x 2.3 CHS (26.9 OD)'],
  ['20NB x 2.9', null],
  ['42.4 x 3.2 CHS', '32NB x 3.2 CHS (42.5 OD)'],
  ['tube 48.3 x 3.2', '40NB x 3.2 CHS (48.4 OD)'],
  ['219.1 x 8.2 CHS', '219.1 x 8.18 CHS'],
  ['150NB x 5 CHS', '150NB x 5 CHS (165.1 OD)'],
  ['angle 75x50x6', '75x50x6 UA'],
  ['EA 50 x 6', '50x50x6 EA'],
  ['UEA 65x65x5', '65x65x5 UA'],
  ['Grade 316 EA 40x40x3', '40x40x3 EA'],
  ['316 Flat bar 100x6mm 6m', '100x6 FL'],
  ['duragal flat 5 x 50', '50x5 FL DuraGal'],
  ['R12', '12 RB'],
  ['C10015', 'C100-1.5'],
  ['z20019', 'Z200-1.9'],
  ['Z 200 19', null],
  ['C100-1.5mm', null],
  ['purlin C15019', null],
])('%j is %j', (text, designation) => {
  expect(normaliseDesignation(text)).toBe(designation)
})

test('a size named as the list names it is found again; stock items without a size are not', () => {
  for (const section of STEEL_SECTIONS) {
    const isStockItem = section.family === 'stainless' || section.family === 'aluminium'
    if (isStockItem) expect(findSection(section.designation)).not.toBe(section)
    else
      expect([normaliseDesignation(section.designation), findSection(section.designation)]).toEqual([
        section.designation,
        section,
      ])
  }
})

test('flat and round bars of any size get a row with the mass of their section', () => {
  expect(findSection('55x7 FL')).toEqual({
    family: 'flat',
    designation: '55x7 FL',
    kg_m: 3.022,
    dims: { w: 55, t: 7 },
    perimeter_mm: 124,
    galv_class: 'solid',
    finishes: ['black'],
    note: 'not a stock size in the section table — mass from section area (w × t × 7850 kg/m³)',
  })
  expect(findSection('7 RB')).toMatchObject({ kg_m: 0.302, dims: { d: 7 }, perimeter_mm: 22 })
  expect(findSection('50x101 FL')?.designation).toBe('101x50 FL')
})

test.each(['4 RB', '151 RB', '9x3 FL', '20x2.5 FL', '501x10 FL', '55x5 FL DuraGal', '250UB27', '76PFC', '65x65x5 UA'])(
  '%s is no size that there is',
  (text) => expect(findSection(text)).toBeNull(),
)

test.each([
  ['a word of the language', 'constructor'],
  ['another', '__proto__ flat'],
  ['a record without a text', Object.create(null)],
  ['a number that is too large', `pfc ${'9'.repeat(100_000)}`],
  ['a long row of digits for a pipe', `chs ${'9'.repeat(100_000)}`],
  ['a long gap', `rect${' '.repeat(100_000)}x`],
])('%s finds nothing and breaks nothing', (_what, text) => {
  expect(findSection(text)).toBeNull()
})

test.each([
  ['shs', ['20x20x1.6 SHS', '20x20x2 SHS', '25x25x1.6 SHS']],
  ['ea', ['20x20x3 EA', '25x25x3 EA', '30x30x3 EA']],
  ['55x7 FL', ['55x7 FL', '50x3 FL', '50x4 FL DuraGal']],
  ['75x6 shs', ['75x75x6 SHS', '75x75x2 SHS', '75x75x2.5 SHS']],
  ['stainless', []],
  ['', []],
])('searching %j begins with %j', (query, first) => {
  expect(searchSections(query, 3).map((section) => section.designation)).toEqual(first)
})

test('a search lists a whole family by how near it comes, at most twelve', () => {
  expect(searchSections('200PFC').map((section) => section.designation)).toEqual([
    '200PFC',
    '180PFC',
    '230PFC',
    '150PFC',
    '250PFC',
    '125PFC',
    '100PFC',
    '300PFC',
    '380PFC',
    '75PFC',
  ])
  expect(searchSections('shs')).toHaveLength(12)
})

test('coating goes by the perimeter, and purlins have none', () => {
  expect(memberCoatingM2({ perimeter_mm: 688 }, 6000)).toBeCloseTo(4.128, 9)
  expect(memberCoatingM2({ perimeter_mm: null }, 6000)).toBeNull()
})

test('families come in the order of the list', () => {
  expect(familiesInCatalogue().join(' ')).toBe('pfc ub uc rhs shs chs ea uea flat round purlin stainless aluminium')
})
