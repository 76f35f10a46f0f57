import { expect, test } from 'vitest'
import {
  checkDeckPost,
  checkFloorMember,
  type DeckPost,
  type FloorMemberCheck,
  floorCalc,
} from '@/domain/outdoor/decks/deck-member-checks'
import { type DeckSection, deckSection } from '@/domain/outdoor/decks/deck-sections'

function section(key: string): DeckSection {
  const found = deckSection(key)
  if (!found) throw new Error(`No deck section ${key}`)
  return found
}

const joist = (given: Partial<FloorMemberCheck> = {}): FloorMemberCheck => ({
  id: 'A-joist',
  subject: 'Zone A joists',
  role: 'joist',
  section: section('tp-mgp10-140x45'),
  span: 2600,
  loadWidth: 450,
  spacing: 450,
  g: 0.5,
  q: 1.5,
  P: 1.8,
  continuous: false,
  ...given,
})

const JOIST_LINES = [
  "Bending 67%: M* 1.32 kNm (1.2G+1.5P) vs φk1k9k12f'bZ 1.97 kNm (φ 0.7, k9 1.2, k12 1.00, f'b 17 MPa)",
  'Shear 33%: V* 2.0 kN vs 6.1 kN',
  'Deflection 66%: j2·δG + 0.7·δQ = 5.7 mm vs 8.7 mm (span/300, ≤ 15)',
  'Loads: G 0.26 kN/m (incl. self 0.03), Q 1.5 kPa × 450 = 0.68 kN/m, P 1.8 kN (0.6 P per joist)',
]

test('a joist is calculated', () => {
  expect(floorCalc(joist())).toEqual({ ratio: 0.67, governing: 'bending 1.2G+1.5P', detail: JOIST_LINES })
})

test('a bearer is calculated, and is weaker where its top is held seldom', () => {
  const bearer = joist({
    role: 'bearer',
    section: section('tp-mgp10-240x45'),
    span: 2000,
    loadWidth: 2400,
    g: 0.58,
    restraint: 1800,
  })
  expect(floorCalc(bearer)).toEqual({
    ratio: 1.06,
    governing: 'bending 1.2G+1.5Q',
    detail: [
      "Bending 106%: M* 3.57 kNm (1.2G+1.5Q) vs φk1k9k12f'bZ 3.35 kNm (φ 0.7, k9 1, k12 0.82, f'b 17 MPa)",
      'Shear 68%: V* 7.1 kN vs 10.5 kN',
      'Deflection 33%: j2·δG + 0.7·δQ = 2.2 mm vs 6.7 mm (span/300, ≤ 12)',
      'Loads: G 1.45 kN/m (incl. self 0.06), Q 1.5 kPa × 2400 = 3.60 kN/m, P 1.8 kN',
    ],
  })
  expect(floorCalc({ ...bearer, restraint: undefined }).detail[0]).toContain('k12 1.00')
  expect(floorCalc({ ...bearer, section: section('tp-mgp10-2x240x45') }).detail[0]).toContain('k9 1.14')
})

test('a continuous member sags less, and shears more at its middle support', () => {
  const [, singleShear, singleSag] = floorCalc(joist({ span: 4000, q: 4 })).detail
  const [, shear, sag] = floorCalc(joist({ span: 4000, q: 4, continuous: true })).detail
  expect([singleShear, shear]).toEqual(['Shear 98%: V* 6.0 kN vs 6.1 kN', 'Shear 123%: V* 7.5 kN vs 6.1 kN'])
  expect([singleSag, sag]).toEqual([
    'Deflection 432%: j2·δG + 0.7·δQ = 57.6 mm vs 13.3 mm (span/300, ≤ 15)',
    'Deflection 180%: j2·δG + 0.7·δQ = 24.0 mm vs 13.3 mm (span/300, ≤ 15)',
  ])
})

test('the table decides, with the calculation beside it', () => {
  const source = 'Hyne deck joist span table (V4, 2.0 kPa / 1.8 kN)'
  expect(checkFloorMember(joist())).toEqual({
    id: 'A-joist',
    subject: 'Zone A joists',
    role: 'joist',
    section: 'tp-mgp10-140x45',
    sectionLabel: '140×45 MGP10 H3',
    span: 2600,
    loadWidth: 450,
    status: 'pass',
    ratio: 1,
    calcRatio: 0.67,
    governing: 'span 2600 vs 2600 (table)',
    basis: 'table',
    source,
    detail: [
      `${source}: tp-mgp10-140x45 @ 450 crs single (2 kPa) — max 2600`,
      'Cross-check (AS 1720.1, indicative): 67% — bending 1.2G+1.5P',
      ...JOIST_LINES,
    ],
    pinned: false,
  })
})

test.each<[string, Partial<FloorMemberCheck>, object]>([
  ['a little over the table is rounded away', { span: 2610 }, { status: 'pass', ratio: 1 }],
  ['more is not', { span: 2620 }, { status: 'fail', ratio: 1.01 }],
  ['the table decides also against the calculation', { P: 4 }, { status: 'pass', basis: 'table', calcRatio: 1.32 }],
  [
    'a spa is outside the tables',
    { q: 2.5, span: 2000 },
    {
      status: 'pass',
      basis: 'calc',
      source: 'AS 1720.1 — indicative calculation',
      detail: expect.arrayContaining(['No published table covers this case — AS 1720.1, indicative']),
    },
  ],
  ['only joists and bearers have tables', { role: 'batten' }, { basis: 'calc' }],
  ['no column is wide enough', { spacing: 452 }, { basis: 'calc', ratio: 0.67 }],
  ['the load width stands in for the centres', { spacing: undefined, loadWidth: 600 }, { basis: 'calc' }],
  ['a steel tube has no strength as a joist', { section: section('shs-65x65x2') }, { status: 'fail', basis: 'calc' }],
])('%s', (_, given, expected) => {
  expect(checkFloorMember(joist(given))).toMatchObject(expected)
})

test("a maker's section is sized by the maker's table or not at all", () => {
  const boxspan = joist({ section: section('bx-b100-16'), pinned: true })
  const covered = checkFloorMember(boxspan)
  expect(covered).toMatchObject({
    status: 'pass',
    ratio: 1,
    basis: 'table',
    detail: ['Spantec BOXSPAN product guide (Nov 2021): bx-b100-16 @ 450 crs single (2 kPa) — max 2600'],
    pinned: true,
  })
  expect(covered).not.toHaveProperty('calcRatio')

  const spa = checkFloorMember({ ...boxspan, q: 2.5 })
  expect(spa).toMatchObject({
    status: 'fail',
    ratio: 9.99,
    governing: 'no table',
    basis: 'table',
    detail: [
      "Boxspan B100-16 is a proprietary section — sized only by the maker's table, and no table cell covers joist at 450 / 2.5 kPa (a spa or tiled load is the engineer's).",
    ],
  })
  expect(spa).not.toHaveProperty('source')
})

const post = (given: Partial<DeckPost> = {}): DeckPost => ({
  id: 'A-post',
  subject: 'Zone A posts (tallest 2400)',
  section: section('tp-f7-90x90'),
  height: 2400,
  down: 20,
  liveKPa: 1.5,
  areaM2: 10,
  ...given,
})

test('a post by its table', () => {
  const check = checkDeckPost(post())
  expect(check).toMatchObject({
    role: 'post',
    span: 2400,
    loadWidth: 0,
    status: 'pass',
    ratio: 0.83,
    governing: 'height 2400 vs 2900 (table)',
    basis: 'table',
    source: 'Timber Queensland TDS 4 Residential Timber Decks (2014)',
    calcRatio: expect.any(Number),
  })
  expect(check.detail.slice(0, 3)).toEqual([
    'TQ TDS 4 Table 2: tp-f7-90x90 supporting ≤ 10 m² of deck, no roof — max 2900',
    expect.stringMatching(/^Cross-check: \d+% — compression \+ bending$/),
    'Indicative — AS 1720.1 cl 3.3 / 3.5',
  ])
  expect(check).not.toHaveProperty('reaction')
})

test.each<[string, Partial<DeckPost>, string]>([
  ['under a heavier floor', { liveKPa: 2 }, 'AS 1720.1 cl 3.3 — indicative'],
  ['under more deck than the table knows', { areaM2: 15.5 }, 'AS 1720.1 cl 3.3 — indicative'],
  ['of steel', { section: section('shs-75x75x3') }, 'AS 4100 cl 6.3 — indicative'],
])('a post %s is calculated', (_, given, source) => {
  const check = checkDeckPost(post(given))
  expect(check).toMatchObject({ basis: 'calc', source, governing: 'compression + bending' })
  expect(check).not.toHaveProperty('reaction')
})

test('a stub of a post is calculated 100 high and keeps its own height', () => {
  const stub = checkDeckPost(post({ height: 40.4, liveKPa: 2 }))
  expect(stub.span).toBe(40)
  expect(stub.detail[1]).toContain('L_e 100')
})
