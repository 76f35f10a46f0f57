import { describe, expect, it } from 'vitest'
import { buildTparFile } from '@/domain/finance/tpar/tpar-file'
import { identityGstFromDetail, type TparClaim, type TparCompany } from '@/domain/finance/tpar/tpar-payees'
import {
  buildTparReport,
  defaultTparYear,
  type TparReportInput,
  tparFileInputFromReport,
  tparPeriod,
} from '@/domain/finance/tpar/tpar-report'
import { normaliseTparSettings, resolveTparSettings } from '@/domain/finance/tpar/tpar-settings'
import { validateTparFile } from '@/domain/finance/tpar/tpar-validate'

const ABN = '51 824 753 556'

const FIRM = {
  abn: ABN,
  name: 'Harbour Build',
  address: '1 Bay St, Manly QLD 4179',
  settings: { finance: { tpar: { contact_name: 'Ann Lee', contact_phone: '07 3333 4444' } } },
}

const company = (values: Partial<TparCompany> = {}): TparCompany => ({
  id: 'slab',
  name: 'Slab Co',
  roles: ['subcontractor'],
  abn: ABN,
  address: '2 Hill Rd, Ipswich QLD 4305',
  ...values,
})

const claim = (values: TparClaim = {}): TparClaim => ({
  id: 'claim-1',
  subcontractor_id: 'slab',
  status: 'paid',
  paid_at: '2025-06-30T10:00:00Z',
  net_payable: 1000,
  ...values,
})

type Bill = NonNullable<TparReportInput['costEntries']>[number]
const bill = (values: Bill = {}): Bill => ({
  id: 'bill-1',
  amount: 500,
  paid_at: '2024-07-01',
  supplier_name: 'Slab Co',
  type: 'supplier_invoice',
  ...values,
})

const report = (input: TparReportInput) =>
  buildTparReport({ fyEndYear: 2025, org: FIRM, companies: [company()], today: '2025-08-01', ...input })

describe('a claim counts when it is paid in the year', () => {
  it.each<[string, TparClaim, Bill | null, number]>([
    ['paid on the last day', {}, null, 1100],
    ['paid a day later', { paid_at: '2025-07-01' }, null, 0],
    ['certified, its bill paid', { status: 'certified', paid_at: null }, bill(), 1100],
    ['certified, its bill not paid', { status: 'certified' }, bill({ paid_at: null }), 0],
    ['paid on the day of its bill', { paid_at: null }, bill(), 1100],
    ['paid without a day, its bill voided', { paid_at: null }, bill({ voided_at: '2025-01-01' }), 0],
    ['assessed', { status: 'assessed' }, bill(), 0],
    ['GST recorded as 0', { gst: 0 }, null, 1000],
    ['net of retention', { net_payable: null, certified_amount: 800, retention_held: 40 }, null, 836],
    ['more retention than work', { net_payable: null, certified_amount: 800, retention_held: 1000 }, null, 0],
  ])('%s', (_, values, claimBill, gross) => {
    const { totals } = report({
      claims: [claim({ ...values, cost_entry_id: claimBill && 'bill-1' })],
      costEntries: claimBill ? [claimBill] : [],
    })
    expect(totals).toMatchObject({ gross, payees: gross ? 1 : 0, excluded_paid: 0 })
  })
})

describe('a bill counts when it pays a contractor', () => {
  it.each<[string, Partial<TparCompany>, Bill, object]>([
    ['a subcontractor', {}, {}, { reasons: ['role'], gross: 550, gst: 50, gst_basis: 'assumed' }],
    ['no subcontractor, but labour', { roles: [] }, { cost_type: 'labour' }, { reasons: ['cost_type'], gross: 550 }],
    ['switched on', { roles: null, tpar_reportable: true }, {}, { reasons: ['override'], gross: 550 }],
    ['no valid ABN', { abn: '51 824 753 557' }, {}, { gst_basis: 'not_registered', gross: 500, abn_valid: false }],
    ['known by another name', { name: 'Slab Holdings', also_known_as: ['SLAB CO PTY LTD'] }, {}, { gross: 550 }],
    ['a name in another alphabet', { name: '建設' }, { supplier_name: '建設' }, { gross: 550, company_id: 'slab' }],
    ['more kept back than paid', {}, { withheld_amount: 900 }, { gross: 550, withheld: 550 }],
  ])('%s', (_, values, entry, expected) => {
    const { payees, excluded } = report({ companies: [company(values)], costEntries: [bill(entry)] })
    expect(payees).toMatchObject([expected])
    expect(excluded).toEqual([])
  })

  it.each<[string, Partial<TparCompany>, Bill, object]>([
    ['materials', { roles: [] }, {}, { key: 'company:slab', reason: 'materials', paid_ex_gst: 500, bills: 1 }],
    ['materials of a stranger', {}, { supplier_name: 'Timber & Co' }, { key: 'name:timber and co', company_id: null }],
    ['no name', {}, { supplier_name: null }, { key: 'name:__none__', name: '(no supplier name)' }],
    ['switched off', { tpar_reportable: false }, {}, { reason: 'override' }],
  ])('not reported: %s', (_, values, entry, expected) => {
    const { payees, excluded } = report({ companies: [company(values)], costEntries: [bill(entry)] })
    expect(payees).toEqual([])
    expect(excluded).toMatchObject([expected])
  })

  it('claims and bills of a business that is switched off stand together', () => {
    const { excluded, totals } = report({
      companies: [company({ tpar_reportable: false })],
      claims: [claim()],
      costEntries: [bill()],
    })
    expect(excluded).toMatchObject([{ paid_ex_gst: 1500, bills: 1, reason: 'override' }])
    expect(totals).toMatchObject({ excluded_paid: 1500, gross: 0 })
  })

  it('the bill of a claim is never counted as a bill, whenever the claim was paid', () => {
    const { payees, excluded } = report({
      claims: [claim({ paid_at: '2025-07-01', cost_entry_id: 'bill-1' })],
      costEntries: [bill()],
    })
    expect([payees, excluded]).toEqual([[], []])
  })

  it('a name belongs to the first company, but rather to a subcontractor', () => {
    const namesakes = [company({ id: 'a', roles: [] }), company({ id: 'b' }), company({ id: 'c' })]
    const alias = company({ id: 'd', name: 'Other', also_known_as: ['Slab Co'] })
    expect(report({ companies: [alias, ...namesakes], costEntries: [bill()] }).payees).toMatchObject([
      { company_id: 'b' },
    ])
  })
})

it('of a company that is given twice, the later row holds for claims and bills alike', () => {
  const companies = [company({ tpar_reportable: false }), company({ tpar_reportable: true })]
  const { payees, excluded } = report({ companies, claims: [claim()], costEntries: [bill()] })
  expect([payees.length, excluded.length]).toEqual([1, 0])
})

describe('the ABN register settles the GST', () => {
  const looked = { company_id: 'slab', identifier: ABN.replaceAll(' ', '') }

  it.each([
    ['registered', { ...looked, gst_registered: true }, { gst: 50, gst_basis: 'abr', warnings: [] }],
    ['not registered', { ...looked, gst_registered: false }, { gst: 0, gst_basis: 'not_registered', warnings: [] }],
    [
      'asked for an ABN that the company no longer has',
      { ...looked, identifier: '53004085616', gst_registered: false },
      { gst: 50, gst_basis: 'assumed', warnings: [expect.stringContaining('not checked')] },
    ],
  ])('%s', (_, identity, expected) => {
    expect(report({ identity: [identity], costEntries: [bill()] }).payees).toMatchObject([expected])
  })

  it.each<[unknown, boolean | null]>([
    [{ gst_registered: 'yes', gst_from: '2001-07-01' }, true],
    [{ registered_for_gst: false, gst: true }, false],
    [{ gst_from: null }, false],
    [{ Gst: ' Registered ' }, true],
    [{ gst: 'cancelled' }, false],
    [{ gst: 10, gstFrom: { from: null } }, false],
    [{ gst: { effectiveFrom: '2001-07-01' } }, true],
    [{ abr: { result: { gst_from: '2001-07-01' } } }, true],
    [{}, null],
    ['registered', null],
  ])('%j', (detail, registered) => {
    expect(identityGstFromDetail(detail)).toBe(registered)
  })
})

describe('what has to be mended first', () => {
  const fixesFor = (input: TparReportInput) => {
    const { fixes, ready } = report({ claims: [claim()], ...input })
    expect(ready).toBe(fixes.length === 0)
    return fixes
  }

  it.each<[string, TparReportInput, string, string | null]>([
    ['no ABN', { org: { ...FIRM, abn: null } }, 'Your business has no ABN', '/settings/business-profile'],
    ['a wrong ABN', { org: { ...FIRM, abn: '123' } }, 'Your ABN "123" fails', '/settings/business-profile'],
    [
      'an odd address',
      { org: { ...FIRM, address: 'Manly' } },
      'Your business address "Manly"',
      '/settings/business-profile',
    ],
    ['a year to come', { fyEndYear: 2027, claims: [claim({ paid_at: '2026-08-01' })] }, 'The 2026–27 financial', null],
    ['a year too old', { fyEndYear: 2012, claims: [claim({ paid_at: '2012-01-01' })] }, 'The ATO takes', null],
    ['no payments', { claims: [] }, 'No reportable payments', null],
    ['a payee without ABN', { companies: [company({ abn: ' ' })] }, 'No ABN on record', '/contacts/slab'],
    ['a payee without address', { companies: [company({ address: null })] }, 'No address on record', '/contacts/slab'],
    [
      'a payee on claims whose name has no letter that the file can hold',
      { companies: [company({ name: '建設' })] },
      'Business name is blank',
      '/contacts/slab',
    ],
    [
      'such a payee on bills',
      { companies: [company({ name: '建設' })], claims: [], costEntries: [bill({ supplier_name: '建設' })] },
      'Business name is blank',
      '/contacts/slab',
    ],
    ['a payee that is gone', { companies: [] }, 'The subcontractor on these claims', '/contacts'],
    [
      'a payee who was never saved',
      { claims: [], costEntries: [bill({ supplier_name: 'Joe', cost_type: 'labour' })] },
      'Not in Contacts — add Joe as',
      '/contacts',
    ],
  ])('%s', (_, input, message, href) => {
    expect(fixesFor(input)).toMatchObject([{ message: expect.stringContaining(message), href }])
  })

  it('an ABN that came as a number is one too', () => {
    const abn = 51824753556 as never
    expect(report({ org: { ...FIRM, abn }, companies: [company({ abn })], claims: [claim()] }).ready).toBe(true)
  })

  it('a firm that has told nothing about itself', () => {
    expect(buildTparReport({ fyEndYear: 'soon', today: '2025-08-01' })).toMatchObject({
      fy_end_year: 0,
      ready: false,
      fixes: expect.objectContaining({ length: 7 }),
    })
  })

  it('a payee in another alphabet is lodged under its Latin name, if a bill has one', () => {
    const companies = [company({ name: '建設', also_known_as: ['Kensetsu'] })]
    const { payees, ready } = report({ companies, costEntries: [bill({ supplier_name: 'Kensetsu' })] })
    expect(payees).toMatchObject([{ name: 'Kensetsu' }])
    expect(ready).toBe(true)
  })

  it('a company without a name is lodged as unknown', () => {
    const { payees, ready } = report({ companies: [company({ name: '' })], claims: [claim()] })
    expect(payees).toMatchObject([{ name: 'Unknown subcontractor', fixes: [] }])
    expect(ready).toBe(true)
  })

  it('whoever runs the report stands in for the contact', () => {
    const org = { ...FIRM, phone: '0412345678', settings: { profile: { email: 'office@harbour.test' } } }
    const { payer, warnings, ready } = report({ org, claims: [claim()], contact_fallback: { name: 'Bo Ek' } })
    expect(payer.contact).toEqual({ name: 'Bo Ek', phone: '0412 345 678', email: 'office@harbour.test' })
    expect(warnings).toEqual([expect.stringContaining('set to Bo Ek'), expect.stringContaining('0412 345 678')])
    expect(ready).toBe(true)
  })

  it('an ABN that was never quoted is no obstacle when tax was kept back', () => {
    const { payees, ready } = report({
      companies: [company({ abn: null })],
      claims: [claim({ net_payable: 2500, withheld_amount: 1292.5 })],
    })
    expect(ready).toBe(true)
    expect(payees).toMatchObject([{ abn: null, withheld: 1292, warnings: [expect.stringContaining('$1,292.50 was')] }])
  })
})

it('warnings count what the figures leave out', () => {
  const { warnings, payees, totals } = report({
    fyEndYear: 2026,
    companies: [company(), company({ id: 'b', name: 'Small', abn: null })],
    costEntries: [
      bill({ paid_at: '2025-07-01' }),
      bill({ paid_at: '2025-07-01', source: 'xero', amount: 1200 }),
      bill({ paid_at: '2025-07-01', supplier_name: 'Small', amount: 0.99 }),
    ],
    part_paid_undated: 2,
  })
  expect(payees).toHaveLength(1)
  expect(totals).toMatchObject({ unapproved_paid: 1200, unapproved_paid_count: 1 })
  expect(warnings).toEqual([
    'The 2025–26 financial year is not over yet; this is a report to date.',
    'GST on bills for 1 payee is assumed from their ABN — Tarnel stores bills ex GST and has no ABN register result for them.',
    '1 paid bill ($1,200.00 ex GST) came from Xero, a receipt or an AI read and nobody has approved it, so it is not counted. Approve the real ones.',
    "2 bills are part-paid with no paid date, so they can't be placed in a year and are not counted.",
    '1 payee was paid less than $1 in total and left out (the ATO needs a gross amount above zero).',
  ])
})

describe('the file', () => {
  it('is made from a report that is ready', () => {
    const ready = report({ claims: [claim()], costEntries: [bill({ id: 'other' })], amendment: true })
    const input = tparFileInputFromReport(ready, { today: '2025-08-01' })
    expect(input.payees).toMatchObject([{ business_name: 'Slab Co', gross: 1650, gst: 150, amendment: 'A' }])
    expect(validateTparFile(buildTparFile(input).text)).toMatchObject({ ok: true })
  })

  it('waits until all is mended', () => {
    expect(() => tparFileInputFromReport(report({}))).toThrow('The TPAR has 1 thing to fix before it can be lodged')
  })
})

it('the year is the last one that is over', () => {
  expect([defaultTparYear('2024-08-01'), defaultTparYear('2024-06-30')]).toEqual([2024, 2023])
  expect(defaultTparYear('2024-06-30T22:00:00Z', 'Australia/Brisbane')).toBe(2024)
  expect(tparPeriod(2024)).toEqual({ from: '2023-07-01', to: '2024-06-30' })
})

describe('settings', () => {
  const NONE = { contact_name: null, contact_phone: null, contact_email: null, branch_number: null, legal_name: null }

  it.each<[object, object, string[]]>([
    [
      { branch_number: 1, contact_email: 'Ann@Harbour.test' },
      { branch_number: '001', contact_email: 'ann@harbour.test' },
      [],
    ],
    [{ branch_number: '00' }, { branch_number: '000' }, ['branch number must be one to three digits, not 000']],
    [{ branch_number: 'x' }, {}, ['branch number must be one to three digits, not 000']],
    [{ contact_phone: '12345' }, { contact_phone: '12345' }, ['contact phone does not look like a phone number']],
    [{ contact_email: 'ann' }, { contact_email: 'ann' }, ['contact email is not a valid email address']],
    [{ contact_name: 'n'.repeat(40) }, { contact_name: 'n'.repeat(38) }, ['contact name is longer than 38 characters']],
    [[], {}, []],
  ])('%j', (input, value, errors) => {
    expect(normaliseTparSettings(input)).toEqual({ value: { ...NONE, ...value }, errors })
  })

  it('are read back without blanks', () => {
    const stored = { finance: { tpar: { contact_name: ' Ann ', legal_name: '  ', branch_number: 7 } } }
    expect(resolveTparSettings(stored)).toEqual({ ...NONE, contact_name: 'Ann' })
    expect(resolveTparSettings(null)).toEqual(NONE)
  })
})
