import { describe, expect, it } from 'vitest'
import {
  existingSectionMeant,
  isSameSectionName,
  sectionKey,
  sectionLabel,
  sectionTotalsKey,
  tradeWords,
} from '@/domain/estimates/lines/section-names'

describe('names of sections', () => {
  it.each([
    ['3.1 Electrical', 'electrical'],
    ['3. Electrical', 'electrical'],
    ['2) Plumbing', 'plumbing'],
    ['  12   Painting  Works ', 'painting works'],
    ['7\u00a0Tiling', 'tiling'],
    ['2024 Works', 'works'],
    ['3.Demo', '3.demo'],
    ['3.1', '3.1'],
    [null, ''],
  ])('%o has the key %o', (name, key) => {
    expect(sectionKey(name)).toBe(key)
  })

  it.each([
    ['3.1. Electrical', 'Electrical'],
    ['3. Electrical', 'Electrical'],
    ['3.1 Electrical', 'Electrical'],
    ['1.2.3 Fire Services', 'Fire Services'],
    ['2) Plumbing', 'Plumbing'],
    ['03 Demolition', 'Demolition'],
    ['01.2 Demolition', 'Demolition'],
    ['3 Demolition', '3 Demolition'],
    ['3.Demo', 'Demo'],
    ['10.2) Joinery package', 'Joinery package'],
    ['  Fit   out ', 'Fit out'],
    [undefined, ''],
  ])('%o is shown as %o', (name, label) => {
    expect(sectionLabel(name)).toBe(label)
  })

  it.each([
    ['Fire Services & Sprinklers', 'fire sprinklers'],
    ['Electrical &amp; Data', 'electrical data'],
    ['Electrical/&amp;/Data', 'electrical data'],
    ['3. Electrical Services', 'electrical'],
    ['General Builder', 'builder'],
    ['Painting and decorating', 'painting decorating'],
    ['Strip-out', 'strip out'],
    ['Café fitout', 'caf fitout'],
    ['Workshop', 'workshop'],
    ['2024 Works', ''],
  ])('%o has the trade words %o', (name, words) => {
    expect(tradeWords(name)).toBe(words)
  })
})

it('a section is matched through entities, and kept apart in totals', () => {
  const [encoded, plain] = ['Power &amp; Data', 'power & data ']
  expect(isSameSectionName(encoded, plain)).toBe(true)
  expect(sectionTotalsKey(encoded)).not.toBe(sectionTotalsKey(plain))
  expect(sectionTotalsKey(' Power \u00a0&  Data')).toBe(sectionTotalsKey(plain))
})

describe('existingSectionMeant', () => {
  const sections = [
    { name: null, section_number: 3 },
    { name: 'Electrical', section_number: 3 },
    { name: 'Plumbing', section_number: 4 },
  ]
  const twins = [
    { name: 'Electrical works', section_number: 3 },
    { name: 'Electrical package', section_number: 3 },
  ]

  it.each([
    ['the same key', sections, { name: 'electrical' }, 'Electrical'],
    ['the same number and trade', sections, { name: 'Electrical Services', section_number: '3' }, 'Electrical'],
    ['another number', sections, { name: 'Electrical Services', section_number: 5 }, null],
    ['no number', sections, { name: 'Electrical Services', section_number: '' }, null],
    ['two that could be meant', twins, { name: 'Electrical Services', section_number: 3 }, null],
    [
      'a section stored without a number, as 0',
      [{ name: 'Electrical', section_number: null }],
      { name: 'Electrical Services', section_number: 0 },
      'Electrical',
    ],
    ['nothing but a number', sections, { name: '3. ', section_number: 3 }, null],
  ])('%s', (_, existing, wanted, expected) => {
    expect(existingSectionMeant(existing, wanted)).toBe(expected)
  })
})
