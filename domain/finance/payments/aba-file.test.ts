import { describe, expect, it } from 'vitest'
import {
  AbaError,
  type AbaFileInput,
  type AbaItem,
  buildAbaFile,
  normaliseAccountNumber,
  normaliseBsb,
  type PayingAccount,
  toCents,
  validatePayeeBank,
} from '@/domain/finance/payments/aba-file'

const bank: PayingAccount = {
  bsb: '062 000',
  account_number: '12 345 678',
  account_name: 'Beton Builders Pty Ltd',
  bank_name: ' cba ',
  apca_user_id: '301 500',
}
const item: AbaItem = { bsb: '484799', account_number: '123-456', account_name: 'Slab & Sons', amount_cents: 5830 }
const input: AbaFileInput = { bank, items: [item], processing_date: '2026-07-01T09:00:00Z', description: 'Payments' }
const withItem = (change: Partial<AbaItem>): AbaFileInput => ({ ...input, items: [{ ...item, ...change }] })
const withBank = (change: Partial<PayingAccount>): AbaFileInput => ({ ...input, bank: { ...bank, ...change } })

/** Where the bank looks for each field, counted from 1, and what may stand there. */
const TEXT = "[A-Z0-9 &'()*+,\\-./:]"
const BSB = '\\d{3}-\\d{3}'
const ACCOUNT = '(?= *[\\d-]+$)[ \\d-]{9}'
const FIELDS: Record<string, [from: number, to: number, pattern: string][]> = {
  0: [
    [1, 18, '0 {17}'],
    [19, 20, '01'],
    [21, 23, '[A-Z]{3}'],
    [24, 30, ' {7}'],
    [31, 56, `${TEXT}{26}`],
    [57, 62, '\\d{6}'],
    [63, 74, `${TEXT}{12}`],
    [75, 80, '\\d{6}'],
    [81, 120, ' {40}'],
  ],
  1: [
    [1, 1, '1'],
    [2, 8, BSB],
    [9, 17, ACCOUNT],
    [18, 18, ' '],
    [19, 20, '50|13'],
    [21, 30, '\\d{10}'],
    [31, 62, `${TEXT}{32}`],
    [63, 80, `${TEXT}{18}`],
    [81, 87, BSB],
    [88, 96, ACCOUNT],
    [97, 112, `${TEXT}{16}`],
    [113, 120, '\\d{8}'],
  ],
  7: [
    [1, 8, '7999-999'],
    [9, 20, ' {12}'],
    [21, 50, '\\d{30}'],
    [51, 74, ' {24}'],
    [75, 80, '\\d{6}'],
    [81, 120, ' {40}'],
  ],
}

function recordsOf(content: string): string[] {
  const records = content.split('\r\n')
  expect(records.pop()).toBe('')
  for (const record of records) {
    expect(record).toHaveLength(120)
    for (const [from, to, pattern] of FIELDS[record.slice(0, 1)] ?? []) {
      expect(record.slice(from - 1, to)).toMatch(new RegExp(`^(?:${pattern})$`))
    }
  }
  return records
}

function errorsOf(wrong: unknown): readonly string[] {
  try {
    buildAbaFile(wrong as AbaFileInput)
  } catch (error) {
    if (error instanceof AbaError) return error.errors
    throw error
  }
  return []
}

it('writes the file to the last character', () => {
  const second = { ...item, amount_cents: 170, reference: 'INV-7', remitter: 'Beton', withholding_cents: 5170 }
  const file = buildAbaFile({ ...input, items: [item, second], balancing_debit: true })
  expect(recordsOf(file.content)).toEqual([
    '0                 01CBA       BETON BUILDERS PTY LTD    301500PAYMENTS    010726                                        ',
    '1484-799  123-456 500000005830SLAB & SONS                                       062-000 12345678BETON BUILDERS P00000000',
    '1484-799  123-456 500000000170SLAB & SONS                     INV-7             062-000 12345678BETON           00005170',
    '1062-000 12345678 130000006000BETON BUILDERS PTY LTD          PAYMENTS          062-000 12345678BETON BUILDERS P00000000',
    '7999-999            000000000000000060000000006000                        000003                                        ',
  ])
  expect(file).toMatchObject({
    record_count: 3,
    total_cents: 6000,
    credit_total_cents: 6000,
    debit_total_cents: 6000,
    net_total_cents: 0,
    warnings: ['remitter name: truncated to 16 characters'],
  })
})

it('totals the credits when nothing balances them', () => {
  const file = buildAbaFile(input)
  expect(recordsOf(file.content)[2]).toMatch(/^7999-999 {12}000000583000000058300000000000 {24}000001/)
  expect(file).toMatchObject({ record_count: 1, debit_total_cents: 0, net_total_cents: 5830 })
})

it('keeps every field in its place, whatever people are called', () => {
  const texts = [
    'Zoë\r\nBéton',
    '株式会社',
    '“Ł” – 🏗️ x',
    '\u0000\u001a\tB',
    'ﬃ'.repeat(40),
    ' a  b ',
    'مبانی',
    'Straße_1',
    '',
  ]
  for (const text of texts) {
    const file = buildAbaFile({
      ...withBank({ account_name: text || 'x', remitter_name: text }),
      items: texts.filter(Boolean).map((name) => ({ ...item, account_name: name, reference: text, remitter: name })),
      description: text,
      balancing_debit: true,
    })
    expect(recordsOf(file.content)).toHaveLength(texts.length + 2)
  }
})

it.each([undefined, ' ', '株式会社'])('a file described as %j has a description all the same', (description) => {
  const [head, , debit] = recordsOf(buildAbaFile({ ...input, description, balancing_debit: true }).content)
  expect([head?.slice(62, 74), debit?.slice(62, 80)]).toEqual(['PAYMENTS    ', 'PAYMENTS          '])
})

it('tells once what it had to adjust', () => {
  const long = 'A remitter of many words'
  const file = buildAbaFile({
    ...input,
    items: [
      { ...item, remitter: long, account_name: 'Zoë' },
      { ...item, remitter: long, reference: 'Job #12, the second floor' },
    ],
    description: 'Payments of this week',
    balancing_debit: true,
  })
  expect(file.warnings).toEqual([
    'description: truncated to 12 characters',
    'account name "Zoë": characters outside the Direct Entry set were removed',
    'remitter name: truncated to 16 characters',
    'reference "Job #12, the second floor": characters outside the Direct Entry set were removed',
    'reference "Job #12, the second floor": truncated to 18 characters',
    'description: truncated to 18 characters',
  ])
})

describe('refuses', () => {
  it.each<[string, unknown, string[]]>([
    [
      'no details at all',
      {},
      [
        'org bank details: BSB must be six digits (NNN-NNN)',
        'org bank details: account number must be 1–9 digits',
        'org bank details: account name is required',
        'org bank details: bank name must be the three-letter abbreviation (e.g. CBA, WBC, NAB, ANZ)',
        'org bank details: APCA user id must be 1–6 digits',
        'no items to pay',
      ],
    ],
    [
      'a long user id, before the date',
      { ...withBank({ apca_user_id: 1234567 }), processing_date: null },
      ['org bank details: APCA user id must be 1–6 digits'],
    ],
    [
      'no date, before the items',
      { ...withItem({ bsb: '' }), processing_date: undefined },
      ['processing date must be YYYY-MM-DD'],
    ],
    ['a date that is none', { ...input, processing_date: new Date('soon') }, ['processing date is not a valid date']],
    [
      'every wrong item',
      {
        ...input,
        items: [
          { ...item, bsb: '1', account_number: '1234567890', account_name: ' ', amount_cents: 12.5 },
          { ...item, account_name: '', amount_cents: 0 },
          { ...item, amount_cents: 10_000_000_000 },
        ],
      },
      [
        'item 1 ( ): BSB must be six digits (NNN-NNN)',
        'item 1 ( ): account number must be 1–9 digits',
        'item 1: account name is required',
        'item 1 ( ): amount must be a positive whole number of cents',
        'item 2: account name is required',
        'item 2 (unnamed): amount must be a positive whole number of cents',
        'item 3 (Slab & Sons): amount 10000000000 does not fit in 10 digits',
      ],
    ],
    [
      'a total of 11 digits',
      { ...input, items: [{ ...item, amount_cents: 9_999_999_999 }, item] },
      ['net total: 10000005829 does not fit in 10 digits'],
    ],
    [
      'a withholding of 9 digits',
      withItem({ withholding_cents: 123_456_789 }),
      ['item Slab & Sons withholding: 123456789 does not fit in 8 digits'],
    ],
    [
      'a withholding that is no number',
      withItem({ withholding_cents: Number.NaN }),
      ['item Slab & Sons withholding: must be a non-negative integer number of cents'],
    ],
  ])('%s', (_, wrong, errors) => {
    expect(errorsOf(wrong)).toEqual(errors)
  })
})

it.each([
  ['2026-02-30', '020326'],
  ['2026-03-00', '280226'],
  [' 2026-12-31 ', '311226'],
  [new Date(2026, 6, 1, 23, 59), '010726'],
])('reads the day %s', (processing_date, day) => {
  expect(buildAbaFile({ ...input, processing_date }).content.slice(74, 80)).toBe(day)
})

it('cleans bank details', () => {
  expect(['062 000', '062-000', 62000, '06200O', null].map(normaliseBsb)).toEqual([
    '062-000',
    '062-000',
    null,
    null,
    null,
  ])
  expect(
    ['12 345 678', '123-456', '---', '000-000', '1234567890', 'A1', undefined].map(normaliseAccountNumber),
  ).toEqual(['12345678', '123-456', null, null, null, null, null])
  expect(validatePayeeBank({ ...bank, account_name: ' ' })).toEqual(['account name is required'])
})

it.each([
  [1.005, 101],
  [10.075, 1008],
  [-1.005, -101],
  ['58.30', 5830],
  ['x', Number.NaN],
  [undefined, Number.NaN],
])('counts $%s as %d cents', (dollars, cents) => {
  expect(toCents(dollars)).toBe(cents)
})
