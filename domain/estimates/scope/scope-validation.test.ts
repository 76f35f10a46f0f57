import { expect, it, test } from 'vitest'
import {
  scopeSectionKey,
  scopeSectionLabel,
  tradeClarifications,
  tradeCoverage,
  tradeExclusions,
  tradeIsEmpty,
  tradeIsSettled,
} from '@/domain/estimates/scope/scope-model'
import { validateScope } from '@/domain/estimates/scope/scope-validation'
import { scopeItem, scopeSection, scopeTrade } from '@/tests/scope'

const line = (id: string, section: string, more = {}) => ({ id, section, description: `Line ${id}`, ...more })

it.each([
  ['3.1 Electrical', 'Electrical'],
  ['3.Demo', '3.Demo'],
  ['3. 2 Storey extension', '3. 2 Storey extension'],
  ['3 Demolition', '3 Demolition'],
  [' ', 'General'],
])('the scope of %o is called %o, and found by either', (name, label) => {
  expect(scopeSectionLabel(name)).toBe(label)
  if (name.trim()) expect(scopeSectionKey(label)).toBe(scopeSectionKey(name))
})

it.each([
  ['include', null, { isEmpty: false, exclusions: [], clarifications: [] }],
  ['add_to_estimate', null, { isEmpty: false, exclusions: [], clarifications: [] }],
  ['exclude', null, { isEmpty: true, exclusions: ['Tiles'], clarifications: [] }],
  ['by_others', ' ', { isEmpty: true, exclusions: ['Tiles (by others)'], clarifications: [] }],
  ['by_client', 'only', { isEmpty: true, exclusions: ['Tiles (by the client) — only'], clarifications: [] }],
  ['custom', 'later', { isEmpty: true, exclusions: [], clarifications: ['Tiles — later'] }],
  ['custom', null, { isEmpty: true, exclusions: [], clarifications: [] }],
  ['constructor', 'x', { isEmpty: true, exclusions: [], clarifications: [] }],
])('a gap decided %o with the note %o', (decision, decision_note, expected) => {
  const trade = scopeTrade('Tiling', [scopeItem('gap', 'Tiles', { decision, decision_note })])
  expect({
    isEmpty: tradeIsEmpty(trade),
    exclusions: tradeExclusions(trade),
    clarifications: tradeClarifications(trade),
  }).toEqual(expected)
})

test('a trade is settled once it is confirmed, decided and covers its lines', () => {
  const lines = [
    line('a', '3. Electrical'),
    line('b', 'electrical'),
    line('c', 'Electrical', { line_kind: 'discount' }),
  ]
  const power = scopeItem('priced', 'Power', { estimate_item_ids: ['a'] })
  const half = scopeTrade('Electrical', [power])
  expect(tradeIsSettled(half, lines)).toBe(false)
  expect(tradeCoverage('', half, lines)).toMatchObject({ priced: 1, uncovered: [{ id: 'b', description: 'Line b' }] })

  const open = scopeTrade('Electrical', [power, scopeItem('gap', 'Alarms', { estimate_item_ids: ['b'] })])
  expect(tradeCoverage('', open, lines)).toMatchObject({ gaps: 1, undecidedGaps: 1, included: 1, uncovered: [] })
  expect(tradeIsSettled(open, lines)).toBe(false)
  const items = open.items.map((item) => ({ ...item, decision: item.kind === 'gap' ? 'exclude' : null }))
  expect(tradeIsSettled({ ...open, items }, lines)).toBe(true)
  expect(tradeCoverage('Electrical', null, lines).uncovered).toHaveLength(2)
})

test('everything that stands in the way of an approval is listed, in order', () => {
  const estimate = {
    sections: ['3. Electrical', 'Plumbing', 'Roofing'].map((name) => ({ id: name, name })),
    lines: [line('e', 'Electrical'), line('p', 'Plumbing', { line_kind: 'discount' }), line('r', 'Roofing')],
  }
  const roofing = scopeTrade(
    'Roofing',
    [scopeItem('gap', 'Gutters'), scopeItem('gap', 'Flashing', { decision: 'exclude', decision_note: 'saves $90' })],
    { status: 'drafted' },
  )
  const sections = [
    scopeSection('staging_programme', { body: 'Deposit $5,000 on signing' }),
    scopeSection('interfaces', { rows: [{ item: 'Power' }, { item: 'Water', others: 'Council' }] }),
  ]
  const scope = { trades: [roofing, scopeTrade('', [scopeItem('priced', 'Clean')])], sections }
  expect(validateScope(scope, estimate).problems).toEqual([
    { code: 'section_without_trade', trade: 'Electrical', detail: 'Electrical is in the estimate but has no scope.' },
    { code: 'trade_not_confirmed', trade: 'Roofing', detail: 'Roofing has not been confirmed.' },
    {
      code: 'empty_trade',
      trade: 'Roofing',
      detail: 'Roofing has nothing in scope — no priced, implied or included item.',
    },
    { code: 'gap_undecided', trade: 'Roofing', detail: 'Undecided: Gutters' },
    {
      code: 'line_not_covered',
      trade: 'Roofing',
      estimate_item_id: 'r',
      detail: 'Estimate line not in the scope: Line r',
    },
    {
      code: 'priced_without_lines',
      trade: 'General',
      detail: '"Clean" is marked priced but names no estimate line.',
    },
    {
      code: 'money_in_scope',
      detail: 'Roofing: gap detail carries a price: "saves $90". Prices live in the estimate.',
    },
    {
      code: 'money_in_scope',
      detail: 'Staging and programme carries a price: "Deposit $5,000 on signing". Prices live in the estimate.',
    },
    { code: 'interface_without_owner', detail: 'Nobody owns "Power".' },
  ])
})
