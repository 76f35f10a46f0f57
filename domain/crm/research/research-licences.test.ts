import { expect, test } from 'vitest'
import { licenceFromQbcc, licenceLine, qbccRevenueBand } from '@/domain/crm/research/research-licences'

const row = (number: string, name: string, values: object = {}) => ({
  'Licence Number': number,
  'Licensee Name': name,
  ...values,
})

test('a category is found however it is written', () => {
  const codes = ['Category 3', 3, ' category 3 ', 'sc1', '8', null]
  expect(codes.map((code) => qbccRevenueBand(code)?.label ?? null)).toEqual([
    '$12m–$30m a year',
    '$12m–$30m a year',
    '$12m–$30m a year',
    'up to $200k a year',
    null,
    null,
  ])
})

test('the licensee whose name is most alike wins', () => {
  const distant = row('1', 'ACME CONSTRUCTIONS (QLD) PTY LTD')
  const contained = row('2', 'Acme Building')
  const equal = row('3', 'ACME BUILDING GROUP')
  const find = (...rows: object[]) => licenceFromQbcc('Acme Building Group Pty Ltd', rows as never)?.number
  expect([find(distant), find(distant, contained), find(distant, contained, equal), find(row('4', 'Zed'))]).toEqual([
    '1',
    '2',
    '3',
    undefined,
  ])
  expect(licenceFromQbcc('', [row('5', 'Zed')], { exact: true })?.number).toBe('5')
  expect(licenceFromQbcc('', [row('5', 'Zed')])).toBeNull()
})

test('a licence has the classes of all its rows, in a line of three', () => {
  const classes = ['Builder', 'Carpentry', 'Carpentry', 'Joinery', ' ', 'Tiling', 'Painting']
  const rows = classes.map((type) =>
    row(' 77 ', 'Acme', { 'Licence Class Type': type, 'Financial Category DESC': 'Category 2', ABN: 12345678901 }),
  )
  const licence = licenceFromQbcc('Acme', rows)
  expect(licence).toEqual({
    source: 'qbcc',
    number: '77',
    classes: ['Builder', 'Carpentry', 'Joinery', 'Tiling', 'Painting'],
    grade: null,
    financial_category: 'Category 2',
    revenue_band: '$3m–$12m a year',
    abn: '12345678901',
  })
  expect(licenceLine(licence)).toBe('QBCC: Builder, Carpentry, Joinery +2 · licensed for $3m–$12m a year')
  expect(licenceFromQbcc('Acme', [row('1', 'Acme', { 'Financial Category CODE': 'SC2' })])).toMatchObject({
    financial_category: 'Category SC2',
    revenue_band: 'up to $800k a year',
  })
  expect(licenceLine({ classes: [], grade: null, revenue_band: null })).toBe('QBCC: licensed')
})
