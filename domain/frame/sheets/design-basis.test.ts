import { expect, test } from 'vitest'
import type { FrameSpec, HouseFrameDesign } from '@/domain/frame/records/house-frame-design'
import { designBasis } from '@/domain/frame/sheets/design-basis'
import { designBasisSheetSvg } from '@/domain/frame/sheets/design-basis-sheet'
import { steelHouse, timberHouse } from '@/tests/frames'
import { sheetTexts } from '@/tests/sheets'

const rowsOf = (house: HouseFrameDesign, spec: Partial<FrameSpec> = {}) => {
  Object.assign(house.spec, spec)
  const rows = designBasis(house).sections.flatMap((section) => section.rows)
  return (label: string) => rows.filter((row) => row.label === label).map(({ value }) => value)
}

test.each<[string, HouseFrameDesign, Partial<FrameSpec>, string, string[]]>([
  ['a sheet roof', timberHouse(), {}, 'Roof dead load', ['0.4 kPa (sheet roof incl. battens, trusses, ceiling)']],
  [
    'a tile roof',
    timberHouse(),
    { roof: { cladding: 'tile' } },
    'Roofing / ceiling',
    ['tile roof, ≈ 92 kg/m² all-in (battens, ceiling, insulation); ceiling battened'],
  ],
  [
    'heavy tiles, on a house with sheets',
    timberHouse(),
    { loads: { roofG: { tile: 1.1 } } },
    'Roof dead load',
    ['0.4 kPa (sheet roof incl. battens, trusses, ceiling)'],
  ],
  ['no roof', steelHouse(), { roof: null }, 'Roof', ['none (by others)', 'none']],
  [
    'the Top End',
    steelHouse(),
    { site: { jurisdiction: 'AU-NT' } },
    'Wind region',
    ['C (suggested for the NT Top End — confirm)'],
  ],
  ['steel', steelHouse(), {}, 'Timber k6', ['—']],
  ['timber', timberHouse(), {}, 'Timber k6', ['1']],
  [
    'pitches, each once',
    timberHouse(),
    { roof: { overhang: 600 } },
    'Truss spacing / pitches',
    ['900 crs; 22.5°; eaves 600'],
  ],
])('%s', (_, house, spec, label, expected) => {
  expect(rowsOf(house, spec)(label)).toEqual(expected)
})

test('timber that was weakened for the tropics says so', () => {
  const house = timberHouse()
  house.assumptions = ['Timber strength × k6 0.9 (AS 1720.1, north of 16°S).']
  expect(rowsOf(house)('Timber k6')).toEqual(['0.9'])
})

test('what stands before the issue, warnings apart, is on the sheet with the exclusions last', () => {
  const house = timberHouse()
  const issue = { code: 'x', message: 'Too high.', source: 'AS 1684' }
  house.compliance.issues = (['block', 'engineer', 'warn'] as const).map((severity) => ({ ...issue, severity }))
  house.compliance.issuable = false
  expect(designBasis(house).outstanding).toEqual([
    'NOT FOR CONSTRUCTION: Too high. [AS 1684]',
    'ENGINEER: Too high. [AS 1684]',
  ])
  const texts = sheetTexts(designBasisSheetSvg(house, { projectName: 'Hillview' }))
  const headings = texts.filter(({ x, text }) => x < 340 && text === text.toUpperCase() && /^[A-Z]{5}/.test(text))
  expect(headings.slice(-2).map(({ text }) => text)).toEqual(['OUTSTANDING BEFORE ISSUE', 'EXCLUDED — BY OTHERS'])
  expect(Math.min(...texts.filter(({ x }) => x === 180).map(({ y }) => y))).toBe(26)
  expect(texts.map(({ text }) => text).join(' ')).toContain('until the outstanding items are resolved.')
})
