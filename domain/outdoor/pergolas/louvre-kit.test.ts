import { expect, test } from 'vitest'
import type { EngineeringRow } from '@/domain/frame/engineering/engineering-rows'
import {
  louvreBasis,
  louvreBladeCount,
  louvreBladeDepth,
  louvreBladeRows,
  louvreBladeWidth,
  louvreBookAs,
  louvreCovering,
  louvreRowFromTable,
} from '@/domain/outdoor/pergolas/louvre-kit'

test('blades of every size that a brief may hold', () => {
  const widths = [undefined, 0, -50, 'abc', 80, 500, '250'].map((width) =>
    louvreBladeWidth({ bladeWidth: width as number }),
  )
  expect(widths).toEqual([200, 200, 200, 200, 120, 400, 250])
  expect([null, { bladeDepth: 10 }, { bladeDepth: 120 }].map(louvreBladeDepth)).toEqual([40, 20, 80])
  expect([3990, 0, -10].map((clear) => louvreBladeCount(clear, 200))).toEqual([19, 0, 0])
})

test('the kit is named after its product', () => {
  expect(louvreCovering(null)).toMatchObject({
    label: 'Opening louvre roof',
    bookAs: 'Opening louvre blade',
    cover: 200,
  })
  expect(louvreCovering({ product: 'Breeze ' })).toMatchObject({
    label: 'Opening louvre roof (Breeze )',
    bookAs: 'Opening louvre blade — Breeze',
  })
  expect(louvreBookAs({ drive: 'manual', product: 'Breeze' }, 'drive')).toBe('Louvre manual winder — Breeze')
  expect(louvreBookAs({ drive: 'motor' }, 'drive')).toBe('Louvre motor drive with controller')
  expect(louvreBookAs(null, 'frame')).toBeUndefined()
})

const row = (data: Record<string, unknown>, given: Partial<EngineeringRow> = {}): EngineeringRow => ({
  id: 'row',
  kind: 'canopy',
  row_key: 'blade:200',
  label: 'Blade 200',
  data: { role: 'blade', section: 'B200', maxSpan: 4500, ...data },
  standard: 'Breeze span chart',
  edition: '2024',
  table_ref: null,
  clause: null,
  basis: 'supplier',
  verified_by: null,
  superseded_at: null,
  ...given,
})

test('a supplier row gives the blade span', () => {
  expect(louvreRowFromTable(row({ windClass: 'N2' }))).toEqual({
    maxSpan: 4500,
    basis: 'supplier',
    label: 'Blade 200',
    standard: 'Breeze span chart',
    edition: '2024',
    table_ref: null,
    clause: null,
    verified_by: null,
    row_key: 'blade:200',
    windClass: 'N2',
  })
  expect(louvreRowFromTable(row({}, { basis: 'manufacturer' as 'supplier' }))?.basis).toBe('derived')
  for (const data of [{ maxSpan: 0 }, { maxSpan: 'long' }, { role: 'beam' }])
    expect(louvreRowFromTable(row(data))).toBeNull()
})

test('rows that somebody vouches for come first, and replaced ones are gone', () => {
  const rows = [
    row({}, { id: 'derived', basis: 'derived' }),
    row({}, { id: 'old', superseded_at: '2026-01-01T00:00:00Z' }),
    row({ section: 'B150' }, { id: 'other' }),
    row({}, { id: 'deck', kind: 'deck' }),
    row({}, { id: 'supplier' }),
  ]
  expect(louvreBladeRows(rows).map(({ id }) => id)).toEqual(['other', 'supplier', 'derived'])
  expect(louvreBladeRows(rows, ' b200 ').map(({ id }) => id)).toEqual(['supplier', 'derived'])
})

test('without a row the blade span is for an engineer', () => {
  expect(louvreBasis(null)).toMatchObject({
    basis: 'none',
    route: 'engineer',
    reason: expect.stringMatching(/^No supplier blade-span row — enter the maker's table/),
  })
  expect(louvreBasis(louvreRowFromTable(row({})))).toMatchObject({ basis: 'supplier', route: 'deemed-to-satisfy' })
})
