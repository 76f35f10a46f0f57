import { expect, it, test } from 'vitest'
import {
  clientLineSpec,
  estimateMetadataCheatSheet,
  estimateMetadataLabel,
  normaliseEstimateMetadata,
} from '@/domain/estimates/lines/line-metadata'

const structure = (length: number) => ['x'.repeat(length - 4)] // ["…"]

test.each([
  [
    'other spellings',
    { Room: 'Kitchen', 'Item-Code': 'J06', COLOR: 'white' },
    { location: 'Kitchen', code: 'J06', finish: 'white' },
  ],
  ['numbers and flags as texts', { size: 0, tag: false, make: '  ' }, { dimensions: '0', code: 'false' }],
  ['nothing usable', { spec: null, '—': 'x', scope: ['a'] }, null],
  ['no record', ['a'], null],
  ['a structure of the largest size', { bom: structure(20_000) }, { bom: structure(20_000) }],
  ['a larger one', { bom: structure(20_001), brand: 'B' }, { brand: 'B' }],
  ['a long text', { material: 'm'.repeat(201) }, { material: `${'m'.repeat(199)}…` }],
  ['a long specification', { spec: 's'.repeat(700) }, { spec: `${'s'.repeat(599)}…` }],
  ['a cut through an emoji', { material: `${'m'.repeat(198)}😀😀` }, { material: `${'m'.repeat(198)}…` }],
  ['names that every record has', { constructor: 'a', 'to string': 'b' }, { constructor: 'a', to_string: 'b' }],
])('the details of a line: %s', (_, given, kept) => {
  expect(normaliseEstimateMetadata(given)).toEqual(kept)
})

it('takes sixteen details, and counts one that replaces another', () => {
  const plain = Object.fromEntries(Array.from({ length: 20 }, (_, at) => [`k${at}`, at]))
  expect(Object.keys(normaliseEstimateMetadata(plain) ?? {})).toHaveLength(16)
  const kept = normaliseEstimateMetadata({ location: 'A', room: 'B', ...plain }) ?? {}
  expect(kept.location).toBe('B')
  expect(Object.keys(kept)).toHaveLength(15)
})

it('tells the client what the item is, never what it costs', () => {
  const details = {
    spec: 'H1\n handles',
    code: 'J06',
    location: 'Kitchen',
    finish: 'satin, $ 45/m²',
    dimensions: '600 × 900',
  }
  expect(clientLineSpec(details)).toBe('Dimensions: 600 × 900 · H1 handles')
  expect(clientLineSpec({ spec: 'from $45' })).toBeNull()
  expect(clientLineSpec('spec')).toBeNull()
})

it('names and explains the keys', () => {
  expect(['spec', 'worker_bom', 'constructor'].map(estimateMetadataLabel)).toEqual([
    'Specification',
    'Worker Bom',
    'Constructor',
  ])
  const lines = estimateMetadataCheatSheet().split('\n')
  expect(lines).toHaveLength(10)
  expect(lines[0]).toMatch(/^code: The schedule.* e\.g\. "J06", "FL1", "D-07"$/)
  expect(lines[7]).toContain('column. [supply_install|supply_only|install_only|labour_only] e.g. "supply_install", ')
})
