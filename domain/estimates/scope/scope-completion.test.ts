import { expect, test } from 'vitest'
import {
  planScopeCompletion,
  scopeCompletionPrompt,
  scopeCompletionRequest,
} from '@/domain/estimates/scope/scope-completion'
import { SCOPE_SECTION_ORDER } from '@/domain/estimates/scope/scope-model'
import { scopeItem, scopeSection, scopeTrade } from '@/tests/scope'

const line = (section: string) => ({ id: section, section, description: null })
const estimate = {
  sections: ['3. Electrical', 'Electrical', 'Plumbing', 'Roofing'].map((name) => ({ id: name, name })),
  lines: [line('Electrical'), line('3. Electrical'), line('Plumbing')],
}

test('a job without a scope gets all of it', () => {
  const plan = planScopeCompletion(null, estimate)
  expect(plan).toMatchObject({ state: 'empty', action: 'generate', label: 'Generate scope' })
  expect(plan.tradesToWrite).toEqual([
    { section_name: 'Electrical', estimate_section_id: '3. Electrical', lines: 2 },
    { section_name: 'Plumbing', estimate_section_id: 'Plumbing', lines: 1 },
  ])
  expect(scopeCompletionRequest(plan)).toBe('Generate the scope: 2 trades and 10 sections to write.')
})

test('only what is missing is written', () => {
  const written = SCOPE_SECTION_ORDER.filter((key) => key !== 'exclusions').map((key) =>
    key === 'safety' ? scopeSection(key, { edited: true }) : scopeSection(key, { body: 'Written' }),
  )
  const gap = (text: string) => scopeItem('gap', text, { decision: 'exclude' })
  const draft = { trades: [scopeTrade('Electrical', [scopeItem('priced', 'Lights')])], sections: written }
  const plan = planScopeCompletion(draft, estimate)
  expect(plan).toMatchObject({
    state: 'partial',
    label: 'Complete scope',
    summary: '1 trade and 1 section to write · 1 trade kept as it is',
    sectionsToWrite: ['exclusions'],
    kept: [{ trade: 'Electrical', why: 'confirmed' }],
  })
  const prompt = scopeCompletionPrompt(plan, { id: 'p1', name: ' Harbour house ' })
  for (const part of [
    'Complete the scope of works for the project Harbour house (p1).',
    '- Plumbing: 1 approved line\n',
    '- exclusions — Exclusions\n',
    '- Electrical (confirmed)\n',
  ]) {
    expect(prompt).toContain(part)
  }

  const trades = [
    scopeTrade('Electrical', [gap('Data'), gap('Alarms')], { status: 'drafted' }),
    scopeTrade('Plumbing', [scopeItem('priced', 'Taps', { source: 'user' })], { status: 'stale' }),
    scopeTrade('Landscaping', [scopeItem('priced', 'Turf')], { status: 'stale' }),
    scopeTrade('Fencing', [], { status: 'drafted' }),
  ]
  const sections = [...written, scopeSection('exclusions', { rows: [{ item: 'Rock' }] })]
  expect(planScopeCompletion({ trades, sections }, estimate)).toMatchObject({
    state: 'complete',
    action: null,
    kept: [
      { trade: 'Electrical', why: '2 gaps decided' },
      { trade: 'Plumbing', why: 'edited by a person' },
      { trade: 'Landscaping', why: 'out of date — review it, not regenerate it' },
    ],
    tradesNotInEstimate: ['Landscaping', 'Fencing'],
  })
  expect(planScopeCompletion(draft, { sections: estimate.sections, lines: [] })).toMatchObject({
    state: 'no_estimate',
    action: null,
    label: 'Generate scope',
  })
})
