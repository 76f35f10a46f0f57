import { expect, it, test } from 'vitest'
import {
  quoteScopeLists,
  scopeWorksDescription,
  sowFromScope,
  tradeScopeText,
} from '@/domain/estimates/scope/scope-texts'
import { scopeItem, scopeSection, scopeTrade } from '@/tests/scope'

const electrical = scopeTrade(
  '3. Electrical',
  [
    scopeItem('priced', 'Install 12 downlights', { plan_refs: ['E01'], decision_note: 'never shown' }),
    scopeItem('gap', 'Smoke alarms', { decision: 'include', decision_note: 'hard-wired' }),
    scopeItem('gap', 'Data cabling', { decision: 'by_others' }),
  ],
  { summary: 'Power and lighting to the extension.', supply_split: { builder: ['light fittings'] } },
)
const undecided = scopeTrade('Plumbing', [scopeItem('gap', 'Hot water')])

test('the scope text of a trade', () => {
  const scope = {
    trades: [electrical, scopeTrade('Electrical', [scopeItem('priced', 'Other')]), undecided],
    sections: [],
  }
  const text = `Power and lighting to the extension.

INCLUSIONS
1. Install 12 downlights (refer E01)
2. Smoke alarms — hard-wired

SUPPLY
- We supply: light fittings

EXCLUSIONS
- Data cabling (by others)

Quantities are indicative. Verify them from the drawings and site before ordering.`
  expect(tradeScopeText(scope, 'Electrical', 'work_order')).toBe(text)
  expect(tradeScopeText(scope, 'electrical', 'tender')).toBe(text.replace('ordering', 'pricing'))
  expect(tradeScopeText(scope, 'Plumbing')).toBeNull()
  expect(tradeScopeText(scope, 'Roofing')).toBeNull()
})

test('the scope-of-works document', () => {
  const scope = {
    trades: [electrical, undecided],
    sections: [
      scopeSection('interfaces', { rows: [{ item: ' Power ', builder: 'connects', client: ' ' }, { item: '' }] }),
      scopeSection('exclusions', { body: 'Only bullets count' }),
      scopeSection('assumptions', { bullets: ['Dry ground', ' '] }),
      scopeSection('safety', { bullets: ['Fence'] }),
      scopeSection('quality', { heading: 'Checks', body: 'Weekly' }),
      scopeSection('staging_programme', { body: 'Two stages.', bullets: ['Kitchen first'] }),
    ],
  }
  const fields = { client: 'Ann', exclusions: [{ exclusion: ' Asbestos removal ' }, {}], programme: 'none' }
  expect(sowFromScope(scope, fields)).toEqual({
    client: 'Ann',
    trades: [
      {
        trade_name: 'Electrical',
        trade_summary_block: [{ trade_summary: 'Power and lighting to the extension.' }],
        items: [{ item_of_work: 'Install 12 downlights (refer E01)' }, { item_of_work: 'Smoke alarms — hard-wired' }],
        trade_details: [
          { detail_heading: 'Supply', detail_lines: [{ detail_line: 'We supply: light fittings' }] },
          { detail_heading: 'Not in this trade', detail_lines: [{ detail_line: 'Data cabling (by others)' }] },
        ],
      },
    ],
    interfaces_block: [{ interface_rows: [{ interface_item: 'Power', builder: 'connects' }] }],
    more_sections: [
      { section_heading: 'Checks', section_body: 'Weekly', section_bullets: [] },
      { section_heading: 'Safety and environment', section_bullets: [{ section_bullet: 'Fence' }] },
    ],
    exclusions: [{ exclusion: 'Asbestos removal' }],
    assumptions: [{ assumption: 'Dry ground' }],
    programme: 'Two stages. Kitchen first',
  })
  expect(sowFromScope({ trades: [], sections: [] }, fields)).toMatchObject({ programme: 'none', interfaces_block: [] })
})

const word = 'x'.repeat(250)
it.each([
  ['Power and lighting. And more.', 'Power and lighting'],
  ['Use e.g. timber studs.', 'Use e'],
  [`${'w'.repeat(190)} and the ${word}`, `${'w'.repeat(190)} and…`],
  [`${'w'.repeat(190)}, and ${word}`, `${'w'.repeat(190)},…`],
  [word, `${'x'.repeat(201)}…`],
])('a quote shows the first sentence of %o', (summary, shown) => {
  const trade = scopeTrade('Framing', [scopeItem('implied', 'Studs')], { summary })
  expect(quoteScopeLists({ trades: [trade], sections: [] }).inclusions).toEqual([`Framing — ${shown}`])
})

test('the lists of a quote and the works of a contract', () => {
  const [demolition, framing, roofing] = ['Demolition', 'Framing', 'Roofing'].map((name, at) =>
    scopeTrade(name, [scopeItem('implied', name), scopeItem('gap', 'Bins', { decision: 'exclude' })], {
      sort_order: at,
    }),
  )
  if (!demolition || !framing || !roofing) throw new Error('no trades')
  const sections = [scopeSection('exclusions', { body: ' Rock ' })]
  expect(quoteScopeLists({ trades: [framing, undecided, demolition], sections })).toEqual({
    inclusions: ['Demolition', 'Framing'],
    exclusions: ['Demolition: Bins', 'Framing: Bins', 'Rock'],
  })
  expect(scopeWorksDescription({ trades: [roofing, framing, demolition], sections })).toBe(
    'The works comprise Demolition, Framing and Roofing, as described in the scope of works forming part of this contract.',
  )
  expect(scopeWorksDescription({ trades: [undecided], sections })).toBeNull()
})
