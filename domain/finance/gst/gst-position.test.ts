import { describe, expect, it } from 'vitest'
import type { CreditNoteRow } from '@/domain/finance/costs/cost-rules'
import { computeGstPosition, type GstRows } from '@/domain/finance/gst/gst-position'
import { DEFAULT_GST_SETTINGS, type GstSettings } from '@/domain/finance/gst/gst-settings'
import { cents } from '@/domain/shared/rounding'

/** The position in the quarter that holds the day: January to March 2026, unless another is named. */
function positionOf(rows: Partial<GstRows>, settings: Partial<GstSettings> = {}, today = '2026-03-10') {
  return computeGstPosition(
    { claims: [], cost_entries: [], ...rows },
    { settings: { ...DEFAULT_GST_SETTINGS, ...settings }, tax: 'AU', today },
  )
}

const claim = {
  id: 'claim',
  project_id: 'job',
  status: 'approved',
  claim_number: 4,
  issue_date: '2026-02-01',
  subtotal: 10_000,
  total_gst: 1_000,
  total: 11_000,
}
const paid = (amount_paid: number, last_payment_date: string) => ({ amount_paid, last_payment_date })
const bill = { id: 'bill', project_id: 'job', amount: 1_000, gst_amount: 100, invoice_date: '2026-02-01' }

describe('what counts, and when', () => {
  type Case = [string, 'cash' | 'accrual', Partial<GstRows>, object[]]
  it.each<Case>([
    [
      'a claim by its own day',
      'accrual',
      { claims: [claim] },
      [{ date: '2026-02-01', ex_gst: 10_000, gst: 1_000, reference: 'Claim 4' }],
    ],
    ['a draft', 'accrual', { claims: [{ ...claim, status: 'draft' }] }, []],
    ['an unpaid claim', 'cash', { claims: [claim] }, []],
    [
      'half a claim by the day it was paid',
      'cash',
      { claims: [{ ...claim, amount_paid: 5_500, last_payment_date: '2026-03-01', paid_date: '2026-01-01' }] },
      [{ date: '2026-03-01', ex_gst: 5_000, gst: 500 }],
    ],
    [
      'an overpaid claim, which owes no more GST',
      'cash',
      { claims: [{ ...claim, amount_paid: 12_000, last_payment_date: '2026-03-01' }] },
      [{ ex_gst: 10_000, gst: 1_000 }],
    ],
    [
      'what is raised again after a credited claim was voided',
      'accrual',
      {
        claims: [
          { ...claim, status: 'voided', amount_credited: 11_000 },
          { ...claim, id: 'again' },
        ],
        credit_notes: [{ claim_id: 'claim', status: 'issued', amount: 10_000, gst: 1_000, issued_at: '2026-02-10' }],
      },
      [{ source_id: 'again', gst: 1_000 }],
    ],
    ['a payment on no day', 'cash', { claims: [{ ...claim, amount_paid: 5_500 }] }, [{ date: null, gst: 500 }]],
    [
      'a claim marked paid, after retention',
      'cash',
      {
        claims: [
          { ...claim, status: 'paid', retention_held: 500, total_gst: null, total: null, paid_date: '2026-03-02' },
        ],
      },
      [{ date: '2026-03-02', ex_gst: 9_500, gst: 950, gst_basis: 'assumed_10', known: false }],
    ],
    [
      'a credit note',
      'cash',
      {
        credit_notes: [
          { status: 'issued', amount: 100, gst: 10, issued_at: '2026-03-01', credit_number: 2 },
          { status: 'draft', amount: 1 },
        ],
      },
      [{ ex_gst: -100, gst: -10, direction: 'in', reference: 'CN-2' }],
    ],
    ['a bill', 'accrual', { cost_entries: [bill] }, [{ direction: 'out', ex_gst: 1_000, gst: 100, known: true }]],
    [
      'a bill paid above its amount',
      'cash',
      { cost_entries: [{ ...bill, amount_paid: 3_000, last_payment_date: '2026-03-01' }] },
      [{ date: '2026-03-01', ex_gst: 1_000, gst: 100 }],
    ],
    [
      'bills that never count',
      'accrual',
      {
        cost_entries: [
          { ...bill, voided_at: '2026-03-01' },
          { ...bill, source: 'xero' },
          { ...bill, duplicate_of: 'other' },
          { ...bill, source: 'stock', approved: true },
          { ...bill, source: 'plant', approved: true },
          { ...bill, source: 'timesheet' },
          { ...bill, amount: 0.004 },
        ],
      },
      [],
    ],
    [
      'approved labour',
      'accrual',
      { cost_entries: [{ ...bill, source: 'timesheet', approved: true }] },
      [{ bucket: 'bas_excluded', gst: 0, ex_gst: 1_000 }],
    ],
    [
      "a subcontractor's claim in place of its bill",
      'accrual',
      {
        cost_entries: [bill],
        subcontractor_claims: [
          {
            status: 'certified',
            certified_amount: 2_000,
            certified_at: '2026-03-01T00:00:00Z',
            cost_entry_id: 'bill',
            claim_number: 3,
          },
        ],
      },
      [{ kind: 'subcontractor_claim', ex_gst: 2_000, gst: 200, known: false, reference: 'SC-3' }],
    ],
    [
      'an unpaid one: not even its bill',
      'cash',
      {
        cost_entries: [{ ...bill, paid_at: '2026-03-01' }],
        subcontractor_claims: [
          { status: 'certified', net_payable: 2_000, certified_at: '2026-03-01', cost_entry_id: 'bill' },
        ],
      },
      [],
    ],
  ])('%s (%s)', (_, basis, rows, transactions) => {
    expect(positionOf(rows, { basis }).transactions).toMatchObject(transactions)
  })
})

/** A credit on the claim, with its GST. */
const credit = (total: number, issued_at: string) => ({
  claim_id: 'claim',
  status: 'issued',
  amount: total / 1.1,
  gst: total / 11,
  issued_at,
})

it.each<[string, object, CreditNoteRow[], number[]]>([
  ['half is paid and the rest credited', paid(5_500, '2026-02-10'), [credit(5_500, '2026-05-10')], [500, 0, 0]],
  ['half is credited and the rest paid', paid(5_500, '2026-05-10'), [credit(5_500, '2026-02-10')], [0, 500, 0]],
  ['all is paid, and some given back', paid(11_000, '2026-02-10'), [credit(2_200, '2026-05-10')], [1_000, -200, 0]],
  ['all is paid although half was credited', paid(11_000, '2026-05-10'), [credit(5_500, '2026-02-10')], [0, 500, 0]],
  [
    'credits before and after the payment come to all of it',
    paid(8_800, '2026-05-10'),
    [credit(5_500, '2026-08-10'), credit(5_500, '2026-02-10')],
    [0, 500, -500],
  ],
  ['nobody pays, and all is credited', {}, [credit(11_000, '2026-05-10')], [0, 0, 0]],
  [
    'retention is held back, half is paid and the rest credited',
    { retention_held: 500, total_gst: 950, total: 10_450, ...paid(5_225, '2026-02-10') },
    [credit(5_225, '2026-05-10')],
    [475, 0, 0],
  ],
  [
    'it is marked paid without an amount, and some given back',
    { status: 'paid', paid_date: '2026-02-10' },
    [credit(2_200, '2026-05-10')],
    [1_000, -200, 0],
  ],
  [
    'the client disputes it and gets a credit',
    { status: 'disputed', ...paid(5_500, '2026-02-10') },
    [credit(5_500, '2026-05-10')],
    [0, 0, 0],
  ],
])('on the cash basis: %s', (_, values, credit_notes, quarters) => {
  const rows = { claims: [{ ...claim, ...values }], credit_notes }
  const owed = ['2026-03-10', '2026-06-10', '2026-09-10'].map(
    (today) => positionOf(rows, { basis: 'cash' }, today).net_gst_owing,
  )
  expect(owed).toEqual(quarters)
})

describe('at eight in the morning of 1 July in Brisbane', () => {
  const at = '2026-06-30T22:00:00+00:00'
  const certified = { status: 'certified', certified_amount: 2_000, gst: 200, certified_at: at }
  const creditNote = { status: 'issued', amount: 100, gst: 10, issued_at: at }
  it.each<[string, 'cash' | 'accrual', Partial<GstRows>, number]>([
    ['a claim certified', 'accrual', { subcontractor_claims: [certified] }, -200],
    ['a claim paid', 'cash', { subcontractor_claims: [{ ...certified, status: 'paid', paid_at: at }] }, -200],
    ['a credit issued', 'accrual', { credit_notes: [creditNote] }, -10],
    ['a credit issued', 'cash', { credit_notes: [creditNote] }, -10],
    ['a bill entered', 'accrual', { cost_entries: [{ ...bill, invoice_date: null, created_at: at }] }, -100],
    ['a bill paid', 'cash', { cost_entries: [{ ...bill, paid_at: at }] }, -100],
  ])('%s counts in the quarter that begins (%s)', (_, basis, rows, net) => {
    const settings = { ...DEFAULT_GST_SETTINGS, basis }
    const owed = (timeZone?: string) => {
      const { period, previous, net_gst_owing } = computeGstPosition(
        { claims: [], cost_entries: [], ...rows },
        { settings, today: at, timeZone },
      )
      return [period.start, net_gst_owing, previous.net_gst_owing]
    }
    expect(owed('Australia/Brisbane')).toEqual(['2026-07-01', net, 0])
    expect(owed()).toEqual(['2026-04-01', net, 0])
  })

  it('tax withheld counts in it too, and what has only a day keeps it', () => {
    const rows = {
      claims: [],
      cost_entries: [at, '2026-07-01', '2026-06-30'].map((paid_at) => ({ paid_at, withheld_amount: 47 })),
    }
    const options = { settings: DEFAULT_GST_SETTINGS, today: '2026-07-01', timeZone: 'Australia/Brisbane' }
    expect(computeGstPosition(rows, options).payg_withheld_w4).toBe(94)
  })
})

it('adds up a quarter, compares it and says how', () => {
  const rows: GstRows = {
    claims: [claim, { ...claim, id: 'before', issue_date: '2025-12-31', project_id: null }],
    cost_entries: [
      { ...bill, invoice_date: '2026-01-01' },
      { ...bill, gst_amount: null, invoice_date: '2026-03-31', project_id: 'other' },
      { ...bill, gst_basis: 'gst_free' },
      { id: 'withheld', source: 'xero', paid_at: '2026-03-01', withheld_amount: 1_034 },
    ],
    credit_notes: [{ status: 'applied', amount: 500, gst: 50, issued_at: '2026-02-01', project_id: 'job' }],
    subcontractor_claims: [{ status: 'paid', paid_at: '2026-03-01', withheld_amount: 47 }],
  }
  const position = positionOf(rows, { basis: 'accrual', set_aside_buffer_pct: 10 }, '2026-01-10')
  expect(position).toMatchObject({
    previous: { period: { start: '2025-10-01' }, net_gst_owing: 1_000, gst_collected: 1_000, gst_paid: 0 },
    sales: { gst_collected: 950, taxable_sales: 9_500, gst_free_sales: 0, credits_gst: -50, count: 2 },
    purchases: { gst_paid: 200, taxable_purchases: 2_000, gst_free_purchases: 1_000, bas_excluded: 0, count: 3 },
    net_gst_owing: 750,
    set_aside_recommended: 825,
    run_rate: { days_elapsed: 10, days_total: 90, projected_net: 6_750 },
    by_project: [
      { project_id: 'job', gst_collected: 950, gst_paid: 100, net: 850 },
      { project_id: 'other', gst_collected: 0, gst_paid: 100, net: -100 },
    ],
    unknown_gst: { count: 1, amount: 1_000, gst: 100 },
    payg_withheld_w4: 1_081,
  })
  expect(position.transactions.map(({ date, kind }) => `${date} ${kind}`)).toEqual([
    '2026-01-01 bill',
    '2026-02-01 claim',
    '2026-02-01 credit_note',
    '2026-02-01 bill',
    '2026-03-31 bill',
  ])
  expect(position.inputs).toHaveLength(7)
  expect(position.inputs[4]).toContain('plus a 10% buffer.')
  expect(position.inputs.slice(5)).toEqual([
    'Lodge by 2026-04-28.',
    'PAYG withholding (W4): $1,081.00 was kept from payments to payees with no ABN this period (47 %); it is owed to the ATO with the BAS, beside the GST.',
  ])
})

it.each([
  ['2025-12-31', { days_elapsed: 0, projected_net: null }],
  ['2026-01-06', { days_elapsed: 6, projected_net: null }],
  ['2026-01-07', { days_elapsed: 7, projected_net: 12_857.14 }],
  ['2026-04-01', { days_elapsed: 90, projected_net: 1_000 }],
])('where the quarter is heading on %s', (today, runRate) => {
  const { period } = positionOf({})
  const options = { settings: { ...DEFAULT_GST_SETTINGS, basis: 'accrual' as const }, today, period }
  expect(computeGstPosition({ claims: [claim], cost_entries: [] }, options).run_rate).toMatchObject(runRate)
})

it('names payments without a day', () => {
  const { undated, inputs } = positionOf({ claims: [{ ...claim, amount_paid: 11_000 }] })
  expect(undated).toEqual({ count: 1, gst: 1_000 })
  expect(inputs).toContain(
    '1 part payment carrying $1,000.00 of GST has no payment date recorded, so it sits in no period — it is listed as undated below.',
  )
})

it('of a firm that is not registered holds only what was withheld', () => {
  const rows = { claims: [claim], cost_entries: [{ ...bill, paid_at: '2026-03-01', withheld_amount: 5 }] }
  expect(positionOf(rows, { registered: false, basis: 'accrual' })).toMatchObject({
    transactions: [],
    net_gst_owing: 0,
    set_aside_recommended: 0,
    payg_withheld_w4: 5,
    inputs: [
      'Not registered for GST (assumed — confirm in Settings).',
      'Not registered for GST: nothing is collected on claims, nothing is set aside, and bills stand at their full cost.',
      'Lodge by 2026-04-28.',
      expect.stringContaining('$5.00'),
    ],
  })
})

it('counts every cent once, in the quarter it falls in and under its project', () => {
  let seed = 7
  const random = (below: number) => {
    seed = (seed * 48_271) % 2_147_483_647
    return seed % below
  }
  const day = () => `2026-0${1 + random(9)}-${10 + random(19)}`
  for (let firm = 0; firm < 300; firm += 1) {
    const entries = Array.from({ length: 1 + random(20) }, (_, number) => ({
      id: `${number}`,
      amount: random(9_000_000) / 100,
      gst_amount: random(900_000) / 100,
      project_id: `job ${random(4)}`,
      invoice_date: day(),
    }))
    const quarters = ['2026-01-01', '2026-04-01', '2026-07-01'].map((today) =>
      positionOf({ cost_entries: entries }, { basis: 'accrual' }, today),
    )
    const counted = entries.filter(({ amount }) => amount > 0)
    const paid = quarters.reduce((total, { purchases }) => total + purchases.gst_paid, 0)
    expect(cents(paid)).toBe(cents(counted.reduce((total, entry) => total + entry.gst_amount, 0)))
    for (const { by_project, net_gst_owing } of quarters) {
      expect(cents(by_project.reduce((total, project) => total + project.net, 0))).toBe(net_gst_owing)
    }
  }
})
