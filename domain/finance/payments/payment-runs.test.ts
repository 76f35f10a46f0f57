import { describe, expect, it } from 'vitest'
import { buildAbaFile } from '@/domain/finance/payments/aba-file'
import {
  abaItemsFromRunItems,
  assemblePaymentRun,
  type BillStanding,
  claimLinkedBillReason,
  groupItemsByPayee,
  isNoAbnMode,
  itemNetToPayee,
  type PaymentCandidate,
  partitionClaimLinkedBills,
  paymentRunSecondPersonRefusal,
  roundMoney,
} from '@/domain/finance/payments/payment-runs'

const approved: BillStanding = { approved: true, voided_at: null, paid_at: null, hold_reason: null }
const UNPAYABLE: [reason: string, standing: Partial<BillStanding>][] = [
  ['this bill is voided', { voided_at: '2026-03-01T00:00:00Z' }],
  ['this bill is already paid', { paid_at: '2026-03-01T00:00:00Z' }],
  ['This bill is marked as a possible duplicate of one already recorded', { duplicate_of: 'b0' }],
  ['This bill is marked as a possible duplicate of one already recorded', { hold_reason: 'Possible duplicate: x' }],
  ['this bill is held: wrong price', { hold_reason: ' wrong price ' }],
  ['this bill is not approved — approve it on Job Costs before paying', { approved: false }],
  ['this bill is not approved', { approved: null }],
]
const details = {
  id: 'b1',
  amount: 100,
  bank: { bsb: '062000', account_number: '12 345 678', account_name: ' Slab ' },
  payee_name: 'Slab & Sons',
}
type Details = Partial<Omit<PaymentCandidate, 'kind'>>
const bill = (more: Details = {}): PaymentCandidate => ({ ...details, ...more, kind: 'bill' })
const claim = (more: Details = {}): PaymentCandidate => ({ ...details, ...more, kind: 'subcontractor_claim' })

it('makes an item of what may be paid', () => {
  const run = assemblePaymentRun([
    bill({ payee_email: ' a@slab.au ', reference: ' INV-7 ', project_id: 'p1', abn_status: 'valid' }),
    claim({ gst: 0, amount: '50.005' }),
  ])
  expect(run.items[0]).toEqual({
    kind: 'bill',
    cost_entry_id: 'b1',
    subcontractor_claim_id: null,
    prepayment_id: null,
    project_id: 'p1',
    payee_name: 'Slab & Sons',
    payee_email: 'a@slab.au',
    payee_bsb: '062-000',
    payee_account_number: '12345678',
    payee_account_name: 'Slab',
    amount: 100,
    gst: 10,
    amount_inc_gst: 110,
    withheld_amount: 0,
    reference: 'INV-7',
  })
  expect(run).toMatchObject({
    held_back: [],
    item_count: 2,
    total: 150.01,
    gst_total: 10,
    total_inc_gst: 160.01,
    total_withheld: 0,
  })
})

describe('holds back', () => {
  it.each<[string, PaymentCandidate]>([
    ['already on payment run r9', bill({ open_run_id: 'r9', approved: false })],
    ['this claim is already paid', claim({ paid_at: '2026-03-01T00:00:00Z' })],
    ['this claim is already paid', claim({ status: 'paid' })],
    ['this claim is voided', claim({ status: 'voided' })],
    ...['paid', 'applied', 'recovered'].map((status): [string, PaymentCandidate] => [
      'this prepayment is already paid',
      { ...details, kind: 'prepayment', status },
    ]),
    ['this prepayment is cancelled', { ...details, kind: 'prepayment', status: 'cancelled' }],
    ...UNPAYABLE.map(([reason, standing]): [string, PaymentCandidate] => [reason, bill(standing)]),
    [
      'no invoice attached for INV-7 — a bill is paid from its invoice; attach it on Job Costs',
      bill({ invoice_missing: true, reference: 'INV-7' }),
    ],
    ['no invoice attached — a bill', bill({ invoice_missing: true })],
    ['amount must be greater than zero (got 0.004)', bill({ amount: 0.004 })],
    ['amount must be greater than zero (got NaN)', bill({ amount: 'ten' })],
    ['no bank details on file for payee', bill({ bank: null, payee_name: null })],
    [
      'bank details for Slab & Sons: BSB must be six digits (NNN-NNN), account name is required',
      bill({ bank: { account_number: '1' } }),
    ],
    [
      'new bank details for Slab & Sons (changed 2026-03-01) are waiting',
      bill({ bank: { ...details.bank, confirm_pending_since: '2026-03-01T09:00:00Z' } }),
    ],
    [
      'no ABN on file for Slab & Sons — a payment over $75 to a payee with no ABN must have 47% withheld;',
      bill({ abn_status: 'missing', amount: 75.01 }),
    ],
    ['the ABN on file for Slab & Sons is not valid', bill({ abn_status: 'invalid' })],
  ])('%s', (reason, candidate) => {
    const run = assemblePaymentRun([candidate])
    expect(run).toMatchObject({ items: [], total: 0, held_back: [{ candidate }] })
    expect(run.held_back[0]?.reason.slice(0, reason.length)).toBe(reason)
  })

  it('a second choice of the same bill, also when the first was held back', () => {
    const run = assemblePaymentRun([bill({ amount: 0 }), bill(), claim()])
    expect(run.held_back[1]?.reason).toBe('duplicate: already selected once in this run')
    expect(run.items).toMatchObject([{ kind: 'subcontractor_claim' }])
  })
})

describe('without an ABN', () => {
  it('pays up to $75 in full', () => {
    expect(assemblePaymentRun([bill({ abn_status: 'missing', amount: 75 })])).toMatchObject({
      total_withheld: 0,
      total: 75,
    })
  })

  it('withholds 47 % of the payment with GST, where the firm wants that', () => {
    const { items } = assemblePaymentRun([bill({ abn_status: 'missing' })], { no_abn: 'withhold' })
    expect(items).toMatchObject([{ amount_inc_gst: 110, withheld_amount: 51.7, withholding_scheme: 'no_abn' }])
    expect(abaItemsFromRunItems(items, 'Payment')).toMatchObject([
      { amount_cents: 5830, withholding_cents: 5170, reference: 'Payment' },
    ])
  })

  it('never pays a wrong ABN', () => {
    const { held_back } = assemblePaymentRun([bill({ abn_status: 'invalid' })], { no_abn: 'withhold' })
    expect(held_back).toHaveLength(1)
  })
})

describe('in the United Kingdom', () => {
  it.each<[Details, object]>([
    [
      { cis_status: 'registered', materials_amount: 200 },
      { withheld_amount: 160, cis_materials_amount: 200, cis_rate: 0.2, withholding_scheme: 'cis' },
    ],
    [{ cis_status: 'gross' }, { withheld_amount: 0, cis_materials_amount: 0, cis_rate: 0 }],
    [
      { cis_status: 'unregistered', materials_amount: 1200 },
      { withheld_amount: 0, cis_materials_amount: 1000, cis_rate: 0.3 },
    ],
    [
      { cis_status: 'registered', materials_amount: -5, gst: 'x' },
      { withheld_amount: 200, gst: 200 },
    ],
  ])('takes the share of the labour: %o', (more, expected) => {
    const { items } = assemblePaymentRun([claim({ amount: 1000, abn_status: 'missing', ...more })], { tax: 'UK' })
    expect(items).toMatchObject([expected])
    expect('withholding_scheme' in (items[0] ?? {})).toBe(
      'withholding_scheme' in expected || items[0]?.withheld_amount !== 0,
    )
  })

  it('asks for the status of a subcontractor, not of a supplier', () => {
    const run = assemblePaymentRun([claim(), bill({ abn_status: 'missing', gst: -1 })], { tax: 'UK' })
    expect(run.held_back[0]?.reason).toMatch(/^no CIS status on file for Slab & Sons — record whether HMRC verified/)
    expect(run.items).toMatchObject([{ kind: 'bill', gst: 20, withheld_amount: 0 }])
  })
})

it('pays every cent once: run, remittance advice and bank file agree', () => {
  let seed = 7
  const random = (below: number) => {
    seed = (seed * 48_271) % 2_147_483_647
    return seed % below
  }
  for (let firm = 0; firm < 500; firm += 1) {
    const candidates = Array.from({ length: 1 + random(30) }, (_, n) =>
      bill({
        id: String(n),
        amount: (1 + random(5_000_000)) / 1000,
        payee_name: `Payee ${random(5)}`,
        abn_status: random(3) === 0 ? 'missing' : 'valid',
      }),
    )
    const run = assemblePaymentRun(candidates, { no_abn: random(2) === 0 ? 'withhold' : 'hold' })
    expect(run.items.length + run.held_back.length).toBe(candidates.length)
    if (run.items.length === 0) continue
    const groups = groupItemsByPayee(run.items)
    const file = buildAbaFile({
      bank: { ...details.bank, bank_name: 'CBA', apca_user_id: 1 },
      items: abaItemsFromRunItems(run.items, 'Payment'),
      processing_date: '2026-03-10',
    })
    expect(roundMoney(groups.reduce((sum, group) => sum + group.total_inc_gst, 0))).toBe(run.total_inc_gst)
    expect(roundMoney(run.total + run.gst_total)).toBe(run.total_inc_gst)
    expect(file.total_cents / 100).toBe(roundMoney(run.total_inc_gst - run.total_withheld))
  }
})

it('groups by payee, with the first e-mail address there is', () => {
  const items = [
    { payee_name: ' Slab ', payee_email: null, amount: 1, amount_inc_gst: 1.1 },
    { payee_name: 'Roofer', payee_email: 'r@x.au', amount: 5, amount_inc_gst: 5.5 },
    { payee_name: 'SLAB', payee_email: 's@x.au', amount: 2, amount_inc_gst: 2.2 },
  ]
  expect(groupItemsByPayee(items)).toEqual([
    { payee_name: 'Slab', payee_email: 's@x.au', items: [items[0], items[2]], total: 3, total_inc_gst: 3.3 },
    { payee_name: 'Roofer', payee_email: 'r@x.au', items: [items[1]], total: 5, total_inc_gst: 5.5 },
  ])
  expect(itemNetToPayee({ amount_inc_gst: 110, withheld_amount: -5 })).toBe(110)
})

it('keeps apart the bills of claims; the run then says what else may not be paid', () => {
  const bills = [
    { id: 'a', ...approved },
    { id: 'b', ...approved },
    ...UNPAYABLE.map(([, standing], n) => ({ id: String(n), ...approved, ...standing })),
  ]
  const claims = [
    { cost_entry_id: 'b', claim_number: 1 },
    { cost_entry_id: null },
    { cost_entry_id: 'b', claim_number: 2 },
  ]
  const { payable, claimLinked } = partitionClaimLinkedBills(bills, claims)
  expect(claimLinked).toEqual([{ bill: bills[1], claim: claims[2] }])
  expect(payable).toEqual(bills.filter(({ id }) => id !== 'b'))
  const run = assemblePaymentRun(payable.map((one) => bill(one)))
  expect(run.items).toMatchObject([{ cost_entry_id: 'a' }])
  expect(run.held_back.map(({ reason }, n) => reason.startsWith(UNPAYABLE[n]?.[0] ?? '?'))).toEqual(
    UNPAYABLE.map(() => true),
  )
  expect(partitionClaimLinkedBills(null, undefined)).toEqual({ payable: [], claimLinked: [] })
  expect(claimLinkedBillReason({ claim_number: 2 })).toBe(
    'this bill is the cost record of subcontractor claim #2 — it is paid through the claim, not as a bill',
  )
  expect(claimLinkedBillReason({})).toMatch(/^this bill is the cost record of a subcontractor claim —/)
})

it.each<[(string | null)[], string | null]>([
  [[], null],
  [['Ann'], 'Ann'],
  [[' '], 'another admin'],
  [[null, ''], 'any of the other 2 admins'],
  [['Ann', null, 'Bob'], 'Ann or Bob'],
  [['Ann', 'Bob', 'Cat'], 'Ann, Bob or Cat'],
  [['Ann', 'Bob', 'Cat', 'Dan'], 'Ann, Bob or one of 2 other admins'],
])('lets nobody approve a run they built: others %j', (names, who) => {
  const admins = ['Me', ...names].map((name, n) => ({ id: String(n), name }))
  const refusal = who && `Someone else has to approve a run you built: ${who} can.`
  expect(paymentRunSecondPersonRefusal({ created_by: '0' }, '0', [...admins, { id: '0' }])).toBe(refusal)
  expect(paymentRunSecondPersonRefusal({ created_by: '0' }, '1', admins)).toBeNull()
  expect(paymentRunSecondPersonRefusal({ created_by: null }, null, admins)).toBeNull()
})

it('rounds half a cent away from zero', () => {
  expect([1.005, -1.005, 10.075, 'x', null].map(roundMoney)).toEqual([1.01, -1.01, 10.08, 0, 0])
  expect(['hold', 'withhold', 'pay', null].map(isNoAbnMode)).toEqual([true, true, false, false])
})
