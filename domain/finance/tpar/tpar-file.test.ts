import { describe, expect, it } from 'vitest'
import { TparFileError } from '@/domain/finance/tpar/tpar-error'
import { buildTparFile, type TparFileInput, type TparPayee, type TparPayer } from '@/domain/finance/tpar/tpar-file'
import { validateTparFile } from '@/domain/finance/tpar/tpar-validate'

const ABN = '51 824 753 556'
const address = { line1: '12 Example Street', suburb: 'Sampleton', state: 'qld', postcode: '4000' }
const payer: TparPayer = {
  abn: ABN,
  name: 'Béton Builders',
  trading_name: 'BETON builders',
  address,
  contact_name: 'Ann Lee',
  contact_phone: '+61 412 345 678',
  contact_email: 'Ann@Example.com',
}
const payee: TparPayee = { abn: ABN, business_name: 'Slab & Sons', address, gross: 1100.9, gst: 100.4 }
const input: TparFileInput = {
  fyEndYear: 2025,
  today: '2025-08-01',
  payer,
  payees: [payee, { ...payee, abn: null, business_name: 'Roofer', gross: 250, gst: 0, tax_withheld: 117.5 }],
}

const withPayer = (change: Partial<TparPayer>): TparFileInput => ({ ...input, payer: { ...payer, ...change } })
const withPayee = (change: Partial<TparPayee>): TparFileInput => ({ ...input, payees: [{ ...payee, ...change }] })

/** The characters from one position of a record to another, counted from 1. */
const at = (text: string, record: number, from: number, to: number) =>
  text.slice((record - 1) * 996 + from - 1, (record - 1) * 996 + to)

function problemsOf(wrong: TparFileInput): readonly string[] {
  try {
    buildTparFile(wrong)
  } catch (error) {
    if (error instanceof TparFileError) return error.problems
    throw error
  }
  return []
}

describe('the file', () => {
  const { text, warnings } = buildTparFile(input)

  it('has its records in their order, and passes its own check', () => {
    expect(warnings).toEqual([])
    expect(text).toHaveLength(8 * 996)
    expect(validateTparFile(text, { payees: 2, gross: 1350.5, gst: 100.4, withheld: 117.5 })).toEqual({
      ok: true,
      errors: [],
      line_ending: 'none',
      record_count: 8,
      payee_count: 2,
      financial_year: 2025,
      totals: { gross: 1350, gst: 100, withheld: 117 },
    })
  })

  it.each([
    [1, 1, 50, '996IDENTREGISTER151824753556P30062025PCMFPAIVV03.0'],
    [2, 18, 31, 'BETON BUILDERS'],
    [2, 256, 270, '0412 345 678   '],
    [3, 94, 127, 'SAMPLETON                  QLD4000'],
    [3, 254, 257, '0000'],
    [3, 278, 293, 'Ann@Example.com '],
    [4, 23, 43, '0012025BETON BUILDERS'],
    [4, 230, 429, ' '.repeat(200)],
    [5, 12, 61, 'COMMERCIAL TARNEL MANAGEMENT TARNEL PM VERSION 1.0'],
    [6, 1, 20, '996DPAIVS51824753556'],
    [6, 626, 640, '000000000000000'],
    [6, 641, 673, '000000011000000000000000000000100'],
    [6, 674, 682, 'P00000000'],
    [7, 10, 20, '00000000000'],
    [7, 641, 662, '0000000025000000000117'],
    [7, 959, 961, 'NO '],
    [8, 4, 21, 'FILE-TOTAL00000008'],
  ])('has in record %i at %i to %i: %s', (record, from, to, expected) => {
    expect(at(text, record, from, to)).toBe(expected)
  })
})

it.each([
  ['crlf', '', 'crlf', 998],
  [null, '', 'none', 996],
  [null, '\r\n', 'final_crlf', 996],
  [null, '\u001a', 'none', 996],
  ['crlf', '\u001a', 'crlf', 998],
])('reads line ends: %s with %j after it', (lineEnding, more, line_ending, length) => {
  const { text } = buildTparFile({ ...input, lineEnding })
  expect(text).toHaveLength(8 * length)
  expect(validateTparFile(text + more)).toMatchObject({ ok: true, line_ending, record_count: 8 })
})

it('tells all problems at once', () => {
  const wrong = { ...withPayer({ abn: '123', contact_name: ' ' }), payees: [{ ...payee, gross: 0.5, gst: 0 }] }
  expect(() => buildTparFile(wrong)).toThrow(
    new TparFileError([
      'payer ABN "123" is not a valid ABN',
      'contact name is blank',
      'payee 1 (Slab & Sons): gross amount paid must be at least $1 (6.61)',
    ]),
  )
  expect(problemsOf({ fyEndYear: 'x' })).toEqual([
    'financial year x is before 2013',
    'payer ABN "" is not a valid ABN',
    'payer name is blank',
    'payer: no address',
    'contact name is blank',
    'contact phone number is blank',
    'there are no payees to report',
  ])
})

it.each<[TparFileInput, string[]]>([
  [{ ...input, fyEndYear: 2026 }, []],
  [{ ...input, fyEndYear: 2027 }, ['financial year 2027 is later than the current financial year (2026)']],
  [{ ...input, fyEndYear: 2012 }, ['financial year 2012 is before 2013']],
  [withPayer({ branch: '1234' }), ['branch number "1234" is more than three digits']],
  [withPayee({ gross: 100.9, gst: 100.4 }), []],
  [withPayee({ gross: 100.9, gst: 101.2 }), ['payee 1 (Slab & Sons): GST is more than the gross amount']],
  [withPayee({ business_name: '建設' }), ['payee 1 (no name): business name is blank']],
  [withPayee({ abn: 'none' }), ['payee 1 (Slab & Sons): ABN "none" is not a valid ABN']],
  [
    withPayer({ address: { state: 'Qld.', postcode: '400' } }),
    [
      'payer: address line 1 is blank',
      'payer: suburb, town or locality is blank',
      'payer: state "Qld." is not one of ACT, NSW, NT, QLD, SA, TAS, VIC, WA, OTH',
      'payer: postcode "400" is not four digits',
    ],
  ],
  [withPayer({ address: { ...address, state: 'OTH' } }), ['payer: an overseas address must use postcode 9999']],
  [withPayer({ address: { ...address, state: 'OTH', postcode: 9999 } }), ['payer: postcode 9999 needs a country']],
])('refuses what the ATO would refuse (%#)', (wrong, problems) => {
  expect(problemsOf(wrong)).toEqual(problems)
})

it.each<[Partial<TparPayee>, number, number, string, string[]]>([
  [{ bsb: '06-200' }, 626, 631, '000000', []],
  [{ bsb: '062-0001' }, 626, 631, '000000', ['BSB "062-0001" is longer than 6 digits and was left out']],
  [{ account_number: '12 345 678' }, 632, 640, '012345678', []],
  [
    { account_number: 1234567890 },
    632,
    640,
    '000000000',
    ['account number "1234567890" is longer than 9 digits and was left out'],
  ],
  [
    { email: 'ann lee@x.au' },
    883,
    958,
    ' '.repeat(76),
    ['email "ann lee@x.au" is not a valid address and was left out'],
  ],
  [{ statement_by_supplier: true, amendment: 'A' }, 959, 960, 'YA', []],
])('leaves out what cannot be written: %o', (change, from, to, expected, warnings) => {
  const file = buildTparFile(withPayee(change))
  expect(at(file.text, 6, from, to)).toBe(expected)
  expect(file.warnings).toEqual(warnings.map((warning) => `payee 1 (Slab & Sons): ${warning}`))
})

it('keeps every field in its place, whatever people are called', () => {
  const texts = ['Zoë\r\nBéton', '株式会社 A', '“Ł” – 🏗️ x', '\u0000\u001a\u007fB', 'ﬃ'.repeat(90), ' a  b ', 'مبانی 1']
  const payees = texts.map((text, n) => ({
    ...payee,
    business_name: text,
    trading_name: texts[(n + 1) % texts.length],
    address: { ...address, line1: text, line2: text, suburb: text, country: text },
    email: text,
    phone: text,
  }))
  for (const text of texts) {
    const file = buildTparFile({
      ...withPayer({
        name: text,
        trading_name: `x${text}`,
        contact_name: text,
        contact_fax: text,
        contact_email: text,
      }),
      payees,
      senderFileReference: text,
    })
    expect(file.text).toMatch(/^[ -~]+$/)
    expect(validateTparFile(file.text, { payees: texts.length })).toMatchObject({ errors: [], record_count: 13 })
  }
})

describe('the check', () => {
  const { text } = buildTparFile(input)
  /** The file with other characters from a position of a record on. */
  const changed = (record: number, from: number, characters: string) => {
    const start = (record - 1) * 996 + from - 1
    return text.slice(0, start) + characters + text.slice(start + characters.length)
  }
  const without = (record: number) => text.slice(0, (record - 1) * 996) + text.slice(record * 996)
  const recount = 'record 7: number of records says 8, the file has 7 (6.72)'

  it.each<[string, string, string[]]>([
    [
      'a CR LF in the middle',
      changed(6, 300, '\r\n'),
      [
        'CR/LF characters must follow every record, or appear once at the very end of the file (§5 CR, LF and EOF markers)',
        'record 6 contains a character outside printable ASCII',
      ],
    ],
    ['characters over', `${text}${' '.repeat(10)}`, ['file length 7978 is not a multiple of 996 (10 characters over)']],
    [
      'no software record',
      without(5),
      ['record 5: a DPAIVS record must follow the SOFTWARE record or another DPAIVS', recount],
    ],
    [
      'no first record',
      without(1),
      [
        'record 1 is IDENTREGISTER2; expected IDENTREGISTER1',
        'record 2 is IDENTREGISTER3; expected IDENTREGISTER2',
        'record 3 is IDENTITY; expected IDENTREGISTER3',
        'record 4 is SOFTWARE; expected IDENTITY',
        recount,
      ],
    ],
    ['no last record', without(8), ['the last record is DPAIVS; it must be FILE-TOTAL (6.71)']],
    [
      'an unknown record',
      changed(7, 1, '99 DPAIVX'),
      [
        'record 7: record length field is "99 ", must be 996 (6.1)',
        'record 7: unknown record identifier "DPAIVX00000000"',
      ],
    ],
    ['two blanks', changed(6, 81, 'A  B'), ['record 6 (DPAIVS) business name contains two spaces between words']],
    ['a blank in front', changed(6, 81, ' A'), ['record 6 (DPAIVS) business name must not start with a blank']],
    ['filler', changed(8, 500, 'x'), ['record 8 (FILE-TOTAL) filler must be blank']],
    ['filler of a payee', changed(6, 970, 'x'), []],
    [
      'letters in a number',
      changed(6, 641, '0000000001O'),
      [
        'record 6 (DPAIVS) gross amount must be digits only: "0000000001O"',
        'record 6: gross amount paid must be greater than zero (6.61)',
      ],
    ],
    ['no date', changed(1, 30, '00000000'), ['record 1 (IDENTREGISTER1) report end date is mandatory']],
    [
      'no real date',
      changed(1, 30, '31062025'),
      ['record 1 (IDENTREGISTER1) report end date is not a valid DDMMCCYY date: "31062025"'],
    ],
    [
      'a date of another year',
      changed(1, 30, '01072025'),
      ['report end date 01072025 is not within financial year 2025 (6.5)'],
    ],
    ['the first day of the year', changed(1, 30, '01072024'), []],
    [
      'wrong letters',
      changed(1, 29, 'X30062025XXXFPAIVV02.0'),
      [
        'record 1: run type must be T or P (6.4)',
        'record 1: data type must be P (6.6)',
        'record 1: type of report must be C (6.7)',
        'record 1: format of return media must be M (6.8)',
        'record 1: specification version must be FPAIVV03.0 (6.9)',
      ],
    ],
    [
      'a postal suburb alone',
      changed(3, 224, 'SAMPLETON'),
      ['record 3: postal address is blank but its suburb or postcode is not (6.24, 6.26)'],
    ],
    [
      'a postal address without a state',
      changed(3, 148, 'PO BOX 1'),
      ['record 3: postal state "" is not a valid state code'],
    ],
    [
      'an early year',
      changed(4, 23, '0002012'),
      [
        'record 4: branch number must be 001 when there is none (6.31)',
        'record 4: financial year 2012 is before 2013 (6.32)',
        'report end date 30062025 is not within financial year 2012 (6.5)',
      ],
    ],
    [
      'a grant without a name',
      changed(6, 674, 'G'),
      ['record 6: a grant needs its date and program name (6.65, 6.66)'],
    ],
    [
      'a payment with a grant date',
      changed(6, 675, '01012025'),
      ['record 6: grant date must be zero filled for a payment (6.65)'],
    ],
    [
      'other wrong letters',
      changed(6, 959, 'XXX'),
      [
        'record 6: statement by a supplier must be Y or N (6.68)',
        'record 6: amendment indicator must be O or A (6.69)',
        'record 6: NANE must be N, Y, U or blank (6.70)',
      ],
    ],
    [
      'a payer after the software',
      changed(6, 1, text.slice(3 * 996, 4 * 996)),
      [
        "record 6: a further IDENTITY record must follow the previous payer's payee records",
        'record 7: a DPAIVS record must follow the SOFTWARE record or another DPAIVS',
      ],
    ],
    [
      'nothing',
      '',
      [
        'a TPAR file needs at least six records (three sender, payer, software, file total); this has 0',
        'the file has no payee (DPAIVS) records',
      ],
    ],
  ])('finds %s', (_, file, errors) => {
    expect(validateTparFile(file)).toMatchObject({ ok: errors.length === 0, errors })
  })

  it('compares with what was expected', () => {
    expect(validateTparFile(text, { payees: 3, gross: 1, gst: null, withheld: 0 }).errors).toEqual([
      'expected 3 payee records, found 2',
      'expected gross $1, the file totals $1350',
      'expected tax withheld $0, the file totals $117',
    ])
  })
})
