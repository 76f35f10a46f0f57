import { describe, expect, it } from 'vitest'
import {
  claimInvoiceTotal,
  claimIsPartPaid,
  claimMoneyForWrite,
  claimMoneyFromWorkValue,
  claimOwedAmount,
  claimReceivedAmount,
  claimWorkValue,
  computeClaimTotals,
  computeSimpleClaimTotals,
  parseClaimLine,
  parseClaimLines,
} from '@/domain/finance/claims/claim-money'
import { cents } from '@/domain/shared/rounding'

describe('a stored claim', () => {
  const old = { subtotal: 0, claimed_amount: 104.5, total: 104.5, total_gst: 9.5, retention_held: 5 }

  it.each([
    ['the subtotal', { subtotal: 80, claimed_amount: 100 }, 80],
    ['a subtotal with parts of a cent', { subtotal: 80.004 }, 80],
    ['an old row that holds its invoice total', old, 100],
    ['the same without GST', { ...old, total_gst: 0 }, 104.5],
    ['a row without money', {}, 0],
  ])('work value: %s', (_, claim, value) => {
    expect(claimWorkValue(claim)).toBe(value)
  })

  it('takes the tax of the job when it has no total', () => {
    expect(claimInvoiceTotal({ total: 0, subtotal: 100 })).toBe(110)
    expect(claimInvoiceTotal({ total: 0, subtotal: 100 }, 'UK')).toBe(120)
  })

  it.each([
    ['paid without an amount', { status: 'paid', total: 110, amount_credited: 10 }, 100, 0, false],
    ['part paid', { status: 'submitted', total: 110, amount_paid: 40, amount_credited: 10 }, 40, 60, true],
    ['disputed', { status: 'disputed', total: 110 }, 0, 110, false],
    ['draft', { status: 'draft', total: 110, amount_paid: 5 }, 5, 0, false],
    ['a credit below zero is none', { status: 'submitted', total: 110, amount_credited: -10 }, 0, 110, false],
    ['overpaid', { status: 'approved', total: 110, amount_paid: 120 }, 120, 0, false],
  ])('received and owed: %s', (_, claim, received, owed, partPaid) => {
    expect([claimReceivedAmount(claim), claimOwedAmount(claim), claimIsPartPaid(claim)]).toEqual([
      received,
      owed,
      partPaid,
    ])
  })
})

describe('retention', () => {
  const terms = { retention_pct: 5, retention_cap_pct: 5, contract_sum: 1000 }

  it.each([
    [600, 0, { retention_held: 30, net_this_claim: 570, gst: 57, total: 627 }],
    [500, 600, { retention_held: 20, retention_held_to_date: 50, net_this_claim: 480, gst: 48, total: 528 }],
    [200, 1100, { retention_held: 0, retention_held_to_date: 50, total: 220 }],
    [-400, 1000, { retention_held: -20, retention_held_to_date: 30, net_this_claim: -380, total: -418 }],
  ])('a claim of %d after %d, on a cap of 50', (subtotal, previously_claimed, totals) => {
    expect(computeSimpleClaimTotals({ ...terms, subtotal, previously_claimed })).toMatchObject(totals)
  })

  it('has no cap without a contract sum', () => {
    const lines = [
      { this_claim: 5000, claimed_to_date: 9000 },
      { this_claim: 1000, claimed_to_date: 1000 },
    ]
    expect(computeClaimTotals({ ...terms, contract_sum: 0, lines })).toMatchObject({
      this_claim: 6000,
      claimed_to_date: 10000,
      retention_held: 300,
      retention_held_to_date: 500,
    })
  })

  it('counts what is no number as 0', () => {
    const lines = [
      { this_claim: 100, claimed_to_date: '100' },
      { this_claim: undefined, claimed_to_date: null },
    ]
    const totals = computeClaimTotals({ retention_pct: null, retention_cap_pct: 5, contract_sum: undefined, lines })
    expect(totals).toMatchObject({ this_claim: 100, claimed_to_date: 100, retention_held: 0, total: 110 })
  })

  it('keeps every cent over a whole job: what the claims hold adds up to what is held', () => {
    let seed = 7
    const random = () => {
      seed = (seed * 48271) % 2147483647
      return seed / 2147483647
    }
    for (let job = 0; job < 3000; job++) {
      const jobTerms = { retention_pct: Math.round(random() * 200) / 20, contract_sum: cents(random() * 900_000) }
      let claimed = 0
      let held = 0
      for (let claim = 0; claim < 8; claim++) {
        const work_value = cents(random() * 150_000)
        const money = claimMoneyForWrite({ ...jobTerms, work_value, previously_claimed: claimed })
        claimed = cents(claimed + work_value)
        held = cents(held + money.retention_held)
        expect(money.retention_held_to_date).toBe(held)
        expect(money.total).toBe(cents(work_value - money.retention_held + money.total_gst))
      }
      expect(held).toBeLessThanOrEqual(cents(jobTerms.contract_sum * 0.05))
    }
  })
})

describe('invoice lines', () => {
  it.each([
    [{ unit_price: 50 }, { quantity: 1, line_net: 50, tax_amount: 5, line_total: 55 }],
    [
      { quantity: '3', unit_price: '19.99', discount_pct: 100 },
      { line_net: 0, line_total: 0 },
    ],
    [
      { quantity: 2, unit_price: 10, tax_rate: 0, discount_pct: '' },
      { line_net: 20, tax_amount: 0 },
    ],
  ])('%o', (input, line) => {
    expect(parseClaimLine(input)).toMatchObject({ ok: true, line })
  })

  it.each([
    [[{}, { quantity: 'two' }, { tax_rate: 101 }], 'line 2 quantity must be a number (got "two")'],
    [[{ tax_rate: 101 }], 'line 1 tax_rate must be between 0 and 100 (got 101)'],
    [[{ discount_pct: -1, tax_rate: 101 }], 'line 1 discount_pct must be between 0 and 100 (got -1)'],
  ])('the first bad line is named: %j', (lines, error) => {
    expect(parseClaimLines(lines)).toEqual({ ok: false, error })
  })

  it('keep their mix of tax rates after retention', () => {
    const lines = parseClaimLines([{ unit_price: 60 }, { unit_price: 40, tax_rate: 0 }])
    if (!lines.ok) throw new Error(lines.error)
    expect(lines).toMatchObject({ subtotal: 100, total_gst: 6, total: 106 })
    expect(claimMoneyForWrite({ lines, retention_pct: 5 })).toMatchObject({
      claimed_amount: 100,
      retention_held: 5,
      total_gst: 5.7,
      total: 100.7,
    })
    expect(claimMoneyForWrite({ lines })).toMatchObject({ retention_held: 0, total_gst: 6, total: 106 })
  })
})

describe('money from a bare work value', () => {
  it('caps retention at 5 % unless the job says otherwise', () => {
    const job = { work_value: 1000, retention_pct: 10, contract_sum: 1000 }
    expect(claimMoneyFromWorkValue(job)).toEqual({
      claimed_amount: 1000,
      subtotal: 1000,
      total_gst: 95,
      total: 1045,
      retention_pct: 10,
      retention_held: 50,
      retention_held_to_date: 50,
    })
    expect(claimMoneyFromWorkValue({ ...job, retention_cap_pct: 0 }).retention_held).toBe(0)
    expect(claimMoneyForWrite({ ...job, tax: 'UK' })).toMatchObject({ total_gst: 190, total: 1140 })
  })

  it.each([-1, Number.NaN, Number.POSITIVE_INFINITY])('refuses %d', (work_value) => {
    expect(() => claimMoneyFromWorkValue({ work_value })).toThrow(
      new RangeError(`claimed_amount must be a non-negative number (got ${work_value})`),
    )
  })
})

it('a claim for no work yet is worth nothing, and is no mistake', () => {
  expect(claimMoneyFromWorkValue({ work_value: 0 })).toMatchObject({ claimed_amount: 0, total: 0 })
})

it('ends every figure at the cent', () => {
  const owing = { status: 'submitted', total: 110.1, amount_paid: 40.304 }
  expect([claimReceivedAmount(owing), claimOwedAmount(owing)]).toEqual([40.3, 69.8])
  expect(claimWorkValue({ claimed_amount: 80.004 })).toBe(80)
  const terms = { retention_pct: 5, retention_cap_pct: 5, contract_sum: 1000 }
  expect(computeSimpleClaimTotals({ ...terms, subtotal: 33.33, previously_claimed: 0.1 })).toEqual({
    this_claim: 33.33,
    claimed_to_date: 33.43,
    retention_pct: 5,
    retention_held: 1.66,
    retention_held_to_date: 1.67,
    net_this_claim: 31.67,
    gst: 3.17,
    total: 34.84,
  })
  expect(parseClaimLines([{ unit_price: 33.33 }, { unit_price: 0.17 }])).toMatchObject({
    lines: [{ tax_amount: 3.33 }, { tax_amount: 0.02 }],
    subtotal: 33.5,
    total_gst: 3.35,
    total: 36.85,
  })
})
