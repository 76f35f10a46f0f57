import { expect, test } from 'vitest'
import { designHouseFrame } from '@/domain/frame/design/design-house-frame'
import {
  type BasisDecision,
  checkBasis,
  combineBasis,
  footingRowFor,
} from '@/domain/frame/engineering/engineering-basis'
import { frameBasisReview, mergeEngineeringRows } from '@/domain/frame/engineering/engineering-merge'
import type { EngineeringRow } from '@/domain/frame/engineering/engineering-rows'
import type { BracingType, Connector, SpanRuleRow } from '@/domain/frame/records/frame-settings'
import { timberHouse } from '@/tests/frames'

const row = (
  kind: EngineeringRow['kind'],
  data: Record<string, unknown>,
  more: Partial<EngineeringRow> = {},
): EngineeringRow => ({
  id: `${kind}-1`,
  kind,
  row_key: '',
  label: `A ${kind} row`,
  data,
  standard: 'AS 1684.2',
  edition: '2021',
  table_ref: '8.18',
  clause: null,
  basis: 'licensed',
  verified_by: null,
  superseded_at: null,
  ...more,
})

const read = (...rows: EngineeringRow[]) => ({ rows, missing: false })
const joist = { application: 'floor-joist', section: 'mgp10-240x45', maxSpan: 4500 }

const rule: SpanRuleRow = { application: 'rafter', section: '90x45', maxSpan: 1800, source: '', verified: true }
const type: BracingType = {
  key: 'strap',
  label: 'Strap',
  kind: 'strap',
  unitKNm: 0,
  minLength: 1500,
  source: 'Maker',
  verified: false,
  strap: { tensionKN: 5, t: 0.8, grade: 'G550', screwsEachEnd: 4, perDirection: 1 },
}
const connector: Connector = {
  key: 'tie',
  label: 'Tie',
  use: 'truss',
  family: 'any',
  capacityKN: 4,
  source: '',
  verified: true,
}
const settings = { spanRules: [rule], bracingTypes: [type], connectors: [connector], machine: 'm' }

const INDICATIVE =
  'No table row with a stated basis decided this check — the calculation is indicative, so an engineer certifies it.'

test.each<[string, Parameters<typeof checkBasis>[0], BasisDecision['route'], string]>([
  ['no row', null, 'engineer', INDICATIVE],
  ['an unknown basis', { basis: 'constructor', standard: 'AS 1684.2' }, 'engineer', INDICATIVE],
  [
    'a derived row',
    { basis: 'derived', standard: 'Settings → Framing (unstated)' },
    'engineer',
    "Decided by a derived row (Settings → Framing (unstated)) — not read from a licensed copy, the maker's data or an engineer, so the design goes to an engineer rather than claiming deemed-to-satisfy.",
  ],
  [
    'an engineer without a name',
    { basis: 'engineer-verified', verified_by: '  ' },
    'engineer',
    'Marked engineer-verified but no engineer is named — name who verified it.',
  ],
  [
    'a named engineer',
    { basis: 'engineer-verified', verified_by: 'E. Gineer' },
    'deemed-to-satisfy',
    'Decided by a engineer-verified row.',
  ],
  [
    'a licensed copy',
    { basis: 'licensed', standard: 'AS 1684.2', edition: '2021', table_ref: '8.18' },
    'deemed-to-satisfy',
    'Decided by a licensed copy row (AS 1684.2:2021 Table 8.18).',
  ],
])('who may sign: %s', (_, deciding, route, reason) => {
  const stamp = route === 'engineer' ? "FOR ENGINEER'S CERTIFICATION" : null
  expect(checkBasis(deciding)).toMatchObject({ route, stamp, reason })
})

test('one check for the engineer sends the whole design there, each reason said once', () => {
  const complies = checkBasis({ basis: 'supplier' })
  expect(combineBasis([complies, checkBasis(null), checkBasis(null)])).toMatchObject({
    route: 'engineer',
    reasons: [INDICATIVE],
  })
  expect(combineBasis([])).toEqual({ route: 'deemed-to-satisfy', stamp: null, reasons: [] })
})

test('one table row of a kind replaces all settings of that kind, and of no other', () => {
  const merged = mergeEngineeringRows(settings, read(row('span', joist), row('deck', {})))
  expect(merged.framing).toEqual({
    ...settings,
    spanRules: [{ ...joist, source: 'AS 1684.2:2021 Table 8.18 — licensed copy', verified: true }],
  })
  expect(merged.from).toEqual({ span: 'table', bracing: 'settings', connector: 'settings' })
  expect(merged.rows.map(({ id }) => id)).toEqual(['span-1', 'settings:bracing:0', 'settings:connector:0', 'deck-1'])
  expect(merged.rows[1]).toMatchObject({
    row_key: 'strap',
    basis: 'derived',
    standard: 'Maker',
    data: { strapTensionKN: 5, strapScrewsEachEnd: 4, verified: false },
  })
})

test('a table that could not be read changes nothing; rows that say nothing still replace the settings', () => {
  const unread = mergeEngineeringRows(settings, { rows: [row('span', joist)], missing: true })
  expect(unread).toMatchObject({ framing: settings, missingTable: true, from: { span: 'settings' } })
  const unsound = mergeEngineeringRows(settings, read(row('span', { application: 'rafter' })))
  expect(unsound).toMatchObject({ framing: { spanRules: [] }, from: { span: 'table' } })
})

test('bracing and connectors of the table', () => {
  const strap = {
    key: 's',
    kind: 'strap',
    unitKNm: 0,
    minLength: 900,
    strapTensionKN: 5,
    strapT: 0.8,
    strapGrade: 'G550',
  }
  const { framing } = mergeEngineeringRows(
    settings,
    read(
      row('bracing', strap),
      row('bracing', { ...strap, strapScrewsEachEnd: 2.5 }),
      row('connector', { key: 'c', use: 'plate', family: 'any', capacityKN: 3, cyclonic: false, verified: false }),
    ),
  )
  expect(framing.bracingTypes[0]).not.toHaveProperty('strap')
  expect(framing.bracingTypes[1]?.strap).toEqual({
    tensionKN: 5,
    t: 0.8,
    grade: 'G550',
    screwsEachEnd: 3,
    perDirection: 1,
  })
  expect(framing.connectors).toEqual([
    {
      key: 'c',
      label: 'A connector row',
      use: 'plate',
      family: 'any',
      capacityKN: 3,
      verified: false,
      source: 'AS 1684.2:2021 Table 8.18 — licensed copy',
    },
  ])
})

test('a span row of one wind class decides only there, and no fingerprint sees the difference', () => {
  const lintel = { application: 'lintel', section: 'mgp10-140x45', maxSpan: 9999 }
  const { framing } = mergeEngineeringRows(settings, read(row('span', { ...lintel, windClass: 'N3' })))
  const plain = mergeEngineeringRows(settings, read(row('span', lintel))).framing
  expect(framing).toEqual(plain)

  const { groundPlan } = timberHouse().foundationInputs
  if (!groundPlan) throw new Error('The fixture has a plan')
  const basisAt = (windClass: 'N2' | 'N3') => {
    const house = designHouseFrame(groundPlan, {
      material: 'timber',
      site: { windClass },
      spanRules: [...framing.spanRules],
      overrides: { openings: { d1: { lintel: lintel.section } } },
    })
    expect(house.spec.spanRules).toHaveLength(1)
    return house.checks.some(({ basis }) => basis === 'table')
  }
  expect([basisAt('N2'), basisAt('N3')]).toEqual([false, true])
})

test('a review names the weakest row behind each check, brace and tie', () => {
  const house = timberHouse()
  const check = { id: 'j', application: 'floor-joist', subject: 'Joists', section: joist.section, span: 4000 } as const
  house.checks = [
    { ...check, status: 'pass', basis: 'table', ratio: 0.9, detail: '' },
    { ...check, id: 'k', status: 'pass', basis: 'calc', ratio: 0.9, detail: '' },
  ]
  const rows = [
    row('span', joist),
    row('span', { ...joist, windClass: 'C4' }, { id: 'elsewhere', basis: 'derived' }),
    row('span', joist, { id: 'weak', basis: 'derived' }),
    row('bracing', { key: 'ply-3.4' }, { label: 'Ply' }),
    row('connector', { key: 'framing-anchor' }, { label: 'Anchor' }),
  ]
  const review = frameBasisReview(house, rows)
  expect(review.findings.map(({ subject, rowId }) => [subject, rowId])).toEqual([
    ['Joists', 'weak'],
    ['Bracing — Ply', 'bracing-1'],
    ['Tie-down — Anchor', 'connector-1'],
  ])
  expect(review).toMatchObject({ route: 'engineer', reasons: [expect.stringContaining('derived row')] })
  expect(frameBasisReview(house, []).route).toBe('deemed-to-satisfy')
  const { wind: _, ...anywhere } = house
  expect(frameBasisReview(anywhere, rows).findings[0]?.rowId).toBe('elsewhere')
})

test('a footing is proposed from the best source there is', () => {
  const data = { siteClass: 'M', construction: 'CF', footing: 'Stiffened raft' }
  const rows = [
    row('footing', data, { id: 'derived', basis: 'derived' }),
    row('footing', data, { id: 'old', superseded_at: '2026-01-01' }),
    row('footing', data, { id: 'supplier', basis: 'supplier' }),
  ]
  const query = { siteClass: 'M', construction: 'CF', footing: 'RAFT' }
  expect(footingRowFor(rows, query)?.row.id).toBe('supplier')
  expect(footingRowFor(rows.slice(0, 1), query)?.decision.route).toBe('engineer')
  expect(footingRowFor(rows, { ...query, footing: 'strip' })).toBeNull()
  expect(footingRowFor(rows, { construction: 'CF' })).toBeNull()
})
