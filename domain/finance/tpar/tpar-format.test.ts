import { describe, expect, it } from 'vitest'
import { TparFileError } from '@/domain/finance/tpar/tpar-error'
import {
  abnChecksumValid,
  encodeRecord,
  financialYearOf,
  formatTparPhone,
  tparEmailValid,
  tparField,
  tparFileName,
  tparReportEndDate,
  tparText,
  tparWholeDollars,
  validDdmmccyy,
} from '@/domain/finance/tpar/tpar-format'
import { checkLayout, TPAR_LAYOUTS, type TparKind } from '@/domain/finance/tpar/tpar-layouts'

const ignore = () => {}

it.each([
  ['  Zoë\t“Béton” – O’Brien\r\n& Söhne ', 'Zoe "Beton" - O\'Brien & Sohne'],
  ['株式会社 Ⅳ ½', 'IV 1 2'],
  ['Łódź 🏗️ Ltd', 'odz Ltd'],
  ['Иван Γιώργος محمد', ''],
  [null, ''],
  [4000, '4000'],
])('writes %j as %j', (value, text) => {
  expect(tparText(value)).toBe(text)
})

it.each([
  [0.99, 0],
  [0.995, 1],
  [1.004, 1],
  [99.99, 99],
  [99.996, 100],
  [1234.999, 1235],
  [-5, 0],
  ['a lot', 0],
  [null, 0],
  [Number.POSITIVE_INFINITY, 0],
])('counts $%s as %i whole dollars', (amount, dollars) => {
  expect(tparWholeDollars(amount)).toBe(dollars)
})

it.each([
  ['51 824 753 556', true],
  ['51 824 753 557', false],
  ['00 000 000 019', false],
  ['5182475355', false],
  [null, false],
])('tests the ABN %s', (abn, isValid) => {
  expect(abnChecksumValid(abn)).toBe(isValid)
})

it.each([
  ['+61 412 345 678', '0412 345 678'],
  ['(07) 3123 4567', '07 3123 4567'],
  ['1300123456', '1300 123 456'],
  ['31234567', '3123 4567'],
  ['131234', '13 12 34'],
  ['3123456', '3123456'],
  ['00441632960961123', '004416329609611'],
  ['', null],
  ['none', null],
])('writes the phone number %s as %s', (phone, written) => {
  expect(formatTparPhone(phone)).toBe(written)
})

it.each([
  ['Ann@Example.com', true],
  ['ann@mail@example.com', false],
  ['@example.com', false],
  ['ann@', false],
  ['ann smith@example.com', false],
  [`${'a'.repeat(64)}@example.com`, true],
  [`${'a'.repeat(65)}@example.com`, false],
])('tests the e-mail address %s', (email, isValid) => {
  expect(tparEmailValid(email)).toBe(isValid)
})

it('knows the financial year', () => {
  expect(financialYearOf('2024-06-30')).toBe(2024)
  expect(financialYearOf('2024-07-01T08:00')).toBe(2025)
  expect(financialYearOf(new Date('2024-07-01T00:00:00Z'))).toBe(2025)
  expect(financialYearOf('')).toBeNaN()
  expect(financialYearOf(new Date('soon'))).toBeNaN()
  expect(tparReportEndDate(2024)).toBe('30062024')
  expect(tparFileName(2024, '')).toBe('TPAR-2024.TXT')
  expect(tparFileName(2024, '51 824 753 556')).toBe('TPAR-2024-51824753556.TXT')
})

it.each([
  ['29022024', true],
  ['29022023', false],
  ['31042024', false],
  ['01132024', false],
  ['00012024', false],
  ['1012024', false],
])('tests the date %s', (date, isReal) => {
  expect(validDdmmccyy(date)).toBe(isReal)
})

describe('a record', () => {
  it.each(Object.keys(TPAR_LAYOUTS) as TparKind[])('%s is 996 characters, also with nothing in it', (kind) => {
    expect(encodeRecord(kind, {}, ignore, '')).toMatch(/^996[ -~]{993}$/)
  })

  it('cuts a long text, with a word to the person', () => {
    const warnings: string[] = []
    const name = `${'é'.repeat(199)} Bau GmbH`
    const record = encodeRecord('payee', { business_name: name }, (text) => warnings.push(text), 'payee 1')
    expect(tparField(record, 'payee', 'business_name')).toBe(`${'E'.repeat(199)} `)
    expect(warnings).toEqual([
      `payee 1: business name "${'E'.repeat(199)} BAU GMBH" is longer than 200 characters and was cut to fit`,
    ])
  })

  it('keeps an e-mail address as it is, and the whole part of a number', () => {
    const record = encodeRecord('payee', { email: 'Ann@x.au', gross_amount: 12.9, bsb: '06-2000' }, ignore, '')
    expect(tparField(record, 'payee', 'email').trim()).toBe('Ann@x.au')
    expect(tparField(record, 'payee', 'gross_amount')).toBe('00000000012')
    expect(tparField(record, 'payee', 'bsb')).toBe('062000')
  })

  it.each([
    [{ gross_amount: 123_456_789_012 }, 'payee 1: gross_amount "123456789012" does not fit 11 digits'],
    [{ gross_amount: 1e21 }, 'payee 1: gross_amount "1000000000000000000000" does not fit 11 digits'],
    [{ grant_date: '1 July' }, 'payee 1: grant_date "1 July" is not DDMMCCYY'],
  ])('refuses %o', (values, problem) => {
    expect(() => encodeRecord('payee', values, ignore, 'payee 1')).toThrow(new TparFileError([problem]))
  })

  it('has no other fields', () => {
    expect(() => tparField('', 'payee', 'surname_2')).toThrow('No field surname_2 in TPAR payee record')
  })
})

it.each([
  [[1, 3, 5, 996], 'TPAR layout test.b starts at 5, expected 4'],
  [[1, 3, 3, 996], 'TPAR layout test.b starts at 3, expected 4'],
  [[1, 3, 4, 3], 'TPAR layout test.b starts at 4, expected 4'],
  [[1, 3, 4, 995], 'TPAR layout test ends at 995, expected 996'],
])('finds a layout that leaves or doubles a position: %j', ([first = 0, last = 0, start = 0, end = 0], problem) => {
  const field = { fmt: 'AN', type: 'M' } as const
  const layout = [
    { ...field, key: 'a', start: first, end: last },
    { ...field, key: 'b', start, end },
  ]
  expect(() => checkLayout('test', layout)).toThrow(problem)
})
