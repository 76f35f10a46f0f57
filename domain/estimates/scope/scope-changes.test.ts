import { expect, it, test } from 'vitest'
import { scopeChangeSummary, staleReasons } from '@/domain/estimates/scope/scope-changes'
import { hashOfText, scopeFingerprint } from '@/domain/estimates/scope/scope-fingerprint'
import { scopeItem, scopeSection, scopeTrade } from '@/tests/scope'

const line = (id: string, more = {}) => ({ id, description: 'Studs', qty: 2, unit: 'm', is_excluded: false, ...more })
const evidence = {
  items: [line('a'), line('b')],
  documents: [{ id: 'd', name: 'Plans.pdf', sha: '1' }],
  drawings: [
    { number: 'A101', revision: 'B' },
    { number: 'A102', revision: null },
  ],
  variation_ids: ['v', 'w'],
}

// Stored fingerprints are compared with fresh ones: these values may never change.
test('the fingerprint of evidence', () => {
  expect(hashOfText('abc')).toBe('1a47e90b40d8bc7e')
  expect(scopeFingerprint(null)).toBe('f1e81f407940eeab')
  const shuffled = {
    items: [line('x', { line_kind: 'discount' }), ...evidence.items.toReversed()],
    documents: evidence.documents,
    drawings: evidence.drawings.toReversed(),
    variation_ids: [' w', '', 'v'],
  }
  expect(scopeFingerprint(shuffled)).toBe(scopeFingerprint(evidence))
  expect(scopeFingerprint({ ...evidence, items: [line('a'), line('b', { qty: 3 })] })).not.toBe(
    scopeFingerprint(evidence),
  )
})

it.each([
  [{}, []],
  [{ items: [line('a'), line('b', { qty: 3 })] }, ['1 estimate line changed']],
  [{ items: ['a', 'c', 'd'].map((id) => line(id)) }, ['2 estimate lines added', '1 estimate line removed']],
  [{ documents: [{ id: 'd', name: ' ', sha: '2' }] }, ['A document has been replaced']],
  [{ documents: [{ id: 'other', sha: '2' }], drawings: [], variation_ids: [] }, []],
  [{ drawings: [{ number: 'A101', revision: 'C' }] }, ['Drawing A101 is now revision C']],
  [{ drawings: [{ number: 'A101', revision: null }] }, ['Drawing A101 is now revision (none)']],
  [{ variation_ids: ['v', 'x', 'y'] }, ['2 variations approved since']],
])('evidence that is now %o gives %o', (changed, reasons) => {
  expect(staleReasons(evidence, { ...evidence, ...changed })).toEqual(reasons)
})

test('how a version differs from the one before', () => {
  const trade = scopeTrade('3. Electrical', [scopeItem('priced', 'Lights')], { summary: 'Power' })
  const before = { trades: [trade, scopeTrade('Roofing', [])], sections: [scopeSection('safety', { body: 'Fence' })] }
  expect(scopeChangeSummary(null, before)).toBe('First approved version.')
  expect(scopeChangeSummary(before, structuredClone(before))).toBe('No changes to the scope.')
  // As it may have been stored.
  const bare = JSON.parse('{"trades":[]}')
  expect(scopeChangeSummary(bare, { trades: [], sections: [] })).toBe('No changes to the scope.')

  const respaced = {
    ...trade,
    items: [scopeItem('priced', ' LIGHTS '), scopeItem('gap', 'Data', { decision: 'exclude' })],
  }
  expect(scopeChangeSummary({ trades: [trade], sections: [] }, { trades: [respaced], sections: [] })).toBe(
    'Electrical: exclusions changed',
  )
  const items = ['Power', 'Data'].map((text) => scopeItem('implied', text))
  const now = {
    trades: [scopeTrade('electrical', items, { summary: 'power' }), scopeTrade('Tiling', [])],
    sections: [scopeSection('safety', { body: 'Gate' }), scopeSection('quality', { bullets: ['Weekly'] })],
  }
  expect(scopeChangeSummary(before, now)).toBe(
    [
      'electrical: 2 items added, 1 item removed, description reworded',
      'Tiling: added',
      'Roofing: removed',
      'Safety and environment: changed',
      'Quality and inspections: added',
    ].join('\n'),
  )
})
