import { expect, test } from 'vitest'
import { engineeringCsvTemplate, parseCsvText, parseEngineeringCsv } from '@/domain/frame/engineering/engineering-csv'
import {
  citation,
  type EngineeringKind,
  type EngineeringRowInput,
  rowKeyFor,
  validateEngineeringRow,
} from '@/domain/frame/engineering/engineering-rows'

const SPAN_HEADER = 'standard,edition,table,basis,application,section,spacing,cladding,maxSpan'
const rafter = (spacing: number | string, maxSpan: number | string = 2100) =>
  `AS 1684.2,2021,7.3,licensed,rafter,90x45,${spacing},sheet,${maxSpan}`

test('a span file is read: header names, quotes, blank lines and short records', () => {
  const file = [
    '\uFEFFStandard, MAXSPAN ,Max Span,Table Ref,Basis,application,section,spacing,cladding,verified,label',
    'Timberline guide,"2,100",x,,supplier,rafter,90x45',
    '',
    ' , , ',
    '"Timberline ""Span"" guide",2100,x,Table 7,Supplier,rafter,90x45,600,sheet,Yes',
  ].join('\r\n')
  const { rows, errors, ignored } = parseEngineeringCsv('span', file)
  expect(ignored).toEqual(['Max Span'])
  expect(errors).toEqual([{ line: 2, errors: ['maxSpan: must be a number'] }])
  expect(rows).toEqual([
    {
      kind: 'span',
      row_key: 'rafter:90x45:600:::sheet:',
      label: 'rafter 90x45 @ 600 — 2100',
      data: { application: 'rafter', section: '90x45', spacing: 600, cladding: 'sheet', maxSpan: 2100, verified: true },
      standard: 'Timberline "Span" guide',
      edition: null,
      table_ref: 'Table 7',
      clause: null,
      basis: 'supplier',
      verified_by: null,
      verified_at: null,
      source_note: null,
      import_ref: null,
    },
  ])
})

test('a cell keeps its line breaks, and a lone carriage return ends a record', () => {
  expect(parseCsvText('a,b"1\n2"c\rd,')).toEqual([
    ['a', 'b1\n2c'],
    ['d', ''],
  ])
})

test('a file is refused whole only when it is empty or too long', () => {
  const file = (count: number) =>
    [SPAN_HEADER, ...Array.from({ length: count }, (_, index) => rafter(index + 1))].join('\n')
  expect(parseEngineeringCsv('span', ' \n\n').errors).toEqual([{ line: 1, errors: ['The file is empty.'] }])
  expect(parseEngineeringCsv('span', file(500)).rows).toHaveLength(500)
  expect(parseEngineeringCsv('span', file(501))).toEqual({
    rows: [],
    errors: [{ line: 1, errors: ['501 rows — import at most 500 at a time.'] }],
    ignored: [],
  })
})

test('of two rows with one key the first stands', () => {
  const { rows, errors } = parseEngineeringCsv('span', [SPAN_HEADER, rafter(600), rafter(600, 2400)].join('\n'))
  expect(rows.map(({ data }) => data.maxSpan)).toEqual([2100])
  expect(errors).toEqual([
    { line: 3, errors: ['Same row as line 2 — one row per application, section and spacing in a file.'] },
  ])
})

test('the note of a footing file is both its source note and its data', () => {
  expect(engineeringCsvTemplate('footing')).toBe(
    'label,standard,edition,table,clause,basis,verified_by,note,siteClass,construction,footing,edgeBeamDepth,edgeBeamWidth,internalBeamDepth,beamSpacingM,reinforcement,mesh,slabMm,note',
  )
  const file = 'standard,basis,note,siteClass,construction,footing\nAS 2870,derived,Dry site,M,CF,Raft'
  const [row] = parseEngineeringCsv('footing', file).rows
  expect(row).toMatchObject({ source_note: 'Dry site', data: { note: 'Dry site' }, label: 'Class M CF — Raft' })
})

const bracing = { key: 'ply', kind: 'sheet', unitKNm: '', minLength: '600' }

test.each<[string, Partial<EngineeringRowInput>, string[]]>([
  ['sound: an empty cell of a needed number is 0', { data: bracing }, []],
  ['0 is no length', { data: { ...bracing, minLength: '' } }, ['minLength: must be more than 0']],
  ['0 where a number may be left out', { data: { ...bracing, strapT: '0' } }, ['strapT: must be more than 0']],
  ['no decimal number', { data: { ...bracing, minLength: '0x10' } }, ['minLength: must be a number']],
  ['no data', { data: [] }, ['row: must be a record']],
  ['unknown kind', { kind: 'constructor' }, ['Unknown table kind "constructor".']],
  [
    'a licensed copy without edition and table',
    { data: bracing, basis: 'LICENSED' },
    [
      'edition: a row read off a licensed copy names the edition (e.g. 2021).',
      'table: a row read off a licensed copy names its table or clause.',
    ],
  ],
  [
    'nobody verified it',
    { data: bracing, basis: 'Engineer  Verified', verified_by: '  ' },
    ['verified_by: an engineer-verified row names the engineer.'],
  ],
  [
    'no source',
    { data: bracing, basis: 'guess', standard: ' ' },
    [
      'basis: say where the figure came from — one of licensed, supplier, engineer-verified, derived.',
      "standard: name the standard or the maker's document the row was read from.",
    ],
  ],
])('a row is checked: %s', (_, input, errors) => {
  const checked = validateEngineeringRow({ kind: 'bracing', standard: 'AS 1684.2', basis: 'supplier', ...input })
  expect(checked.ok ? [] : checked.errors).toEqual(errors)
})

test.each<[EngineeringKind, Record<string, unknown>, string, string]>([
  ['wind', { region: 'A', windClass: 'N2', terrainCategory: 2.5 }, 'A:2.5::', 'Region A TC2.5 → N2'],
  [
    'canopy',
    { role: 'blade', section: 'L1', loadWidth: 150, maxSpan: 3200 },
    'blade:L1::150::',
    'blade L1, LW 150 — 3200',
  ],
  ['deck', { role: 'joist', section: '90x45', spacing: 450 }, 'joist:90x45:450::', 'joist 90x45 @ 450'],
  ['sheet', { product: 'Corro', use: 'roof', bmt: 0.42 }, 'Corro:roof:0.42:', 'Corro roof'],
])('a %s row has a key and a name', (kind, data, key, label) => {
  const checked = validateEngineeringRow({ kind, data, standard: 'Guide', basis: 'supplier' })
  expect(checked).toMatchObject({ ok: true, row: { row_key: key, label } })
  expect(rowKeyFor(kind, data)).toBe(key)
})

test.each([
  [
    { standard: 'AS 1684.2', edition: '2021', table_ref: 'table 7.3', clause: 'Clause 7.2.1' },
    'AS 1684.2:2021 Table 7.3 cl 7.2.1',
  ],
  [{ standard: 'AS 1684.2:2021', edition: '2021', clause: 'cl. 4' }, 'AS 1684.2:2021 cl 4'],
  [{ edition: '2021' }, ''],
])('a source is cited', (row, cited) => {
  expect(citation(row)).toBe(cited)
})
