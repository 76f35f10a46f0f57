import { describe, expect, it } from 'vitest'
import {
  applyPrepaymentToBill,
  depositRecoveryForClaim,
  type InstalmentEntry,
  parseDepositRecoveryRule,
  planInstalments,
  prepaidTotalFor,
  prepaymentGross,
} from '@/domain/finance/payments/prepayments'

it.each([
  [{ deposit_amount: 2500 }, 2500],
  [{}, 0],
  [{ payment_basis: 'prepay_in_full', deposit_amount: 2500 }, 9000],
  [{ payment_basis: 'on_account', deposit_amount: 2500 }, 0],
  [{ payment_basis: 'whenever', deposit_amount: '2500' }, 2500],
])('an order of 9,000 with %o puts %d ahead', (order, total) => {
  expect(prepaidTotalFor({ order_value: 9000, ...order })).toBe(total)
})

describe('instalments', () => {
  it.each<[number, InstalmentEntry[], number[]]>([
    [1000, [], [1000]],
    [1000, [{ pct: 30 }, { due_date: '2026-04-01' }], [300, 700]],
    [100, [{ pct: 33.33 }, { pct: 33.33 }, { pct: 33.33 }], [33.33, 33.33, 33.34]],
    [1000, [{ amount: '400' }, {}, { amount: 600 }], [400, 600]],
  ])('%d in %j', (total, instalments, amounts) => {
    const plan = planInstalments({ total, instalments, default_due_date: '2026-03-20' })
    expect(plan).toMatchObject({ ok: true, errors: [], total })
    expect(plan.instalments.map((one) => one.amount)).toEqual(amounts)
    expect(plan.instalments.map((one) => one.instalment_number)).toEqual(amounts.map((_, index) => index + 1))
  })

  it('are due when they say, or all at once on the day given', () => {
    expect(planInstalments({ total: 5, default_due_date: '2026-03-20' }).instalments[0]?.due_date).toBe('2026-03-20')
    expect(planInstalments({ total: 5, instalments: [{ amount: 5 }] }).instalments[0]?.due_date).toBeNull()
    // A date that was cleared in a form: no column for days takes an empty text.
    expect(planInstalments({ total: 5, instalments: [{ due_date: '' }] }).instalments[0]?.due_date).toBeNull()
  })

  it.each<[number, InstalmentEntry[], string[]]>([
    [0, [{ amount: 5 }], ['nothing to pay ahead — the order has no deposit or prepayment amount']],
    [1000, [{ pct: 30 }, {}], ['the instalments come to $300, $700 short of the $1,000 to be paid ahead']],
    [
      1234.5,
      [{ amount: 600 }, { amount: 700 }],
      ['the instalments come to $1,300, more than the $1,234.5 to be paid ahead'],
    ],
    [1000, [{ amount: 400 }, { due_date: 'x' }, { amount: 600 }], ['instalment 2: give an amount or a percentage']],
    [1000, [{ amount: 1000 }, { due_date: 'x' }], ['instalment 2: nothing left for the balance instalment']],
    [
      1000,
      [{ pct: 0 }, { pct: 120 }, { amount: -1 }],
      [
        'instalment 1: percentage must be between 0 and 100',
        'instalment 2: percentage must be between 0 and 100',
        'instalment 3: amount must be more than zero',
      ],
    ],
  ])('refuses %d in %j', (total, instalments, errors) => {
    expect(planInstalments({ total, instalments })).toMatchObject({ ok: false, errors })
  })
})

it('sets a prepayment against the bill that follows', () => {
  const pay = (prepaid_available: number) => applyPrepaymentToBill({ bill_amount: 500, prepaid_available })
  expect(pay(800)).toEqual({ applied: 500, payable: 0, unapplied: 300 })
  expect(pay(300)).toEqual({ applied: 300, payable: 200, unapplied: 0 })
  expect(pay(-5)).toEqual({ applied: 0, payable: 500, unapplied: 0 })
  expect(prepaymentGross({ amount: '100.10', gst_amount: 10.01 })).toBe(110.11)
})

describe('winning a deposit back', () => {
  const splits = [
    { claim_number: 0, amount: 1 },
    { claim_number: 1.5, amount: 1 },
    { claim_number: 2, amount: -1 },
    { claim_number: '2', amount: '700.005' },
  ]

  it('drops splits that make no sense', () => {
    expect(parseDepositRecoveryRule({ mode: 'custom', splits })).toEqual({
      mode: 'custom',
      splits: [{ claim_number: 2, amount: 700.01 }],
    })
    expect(parseDepositRecoveryRule({ mode: 'custom' })).toBeNull()
    expect(parseDepositRecoveryRule('pro_rata')).toBeNull()
  })

  const job = { deposit_paid: 10_000, certified_amount: 20_000, contract_amount: 100_000, certified_to_date: 20_000 }
  it.each([
    ['by its share of the contract', {}, [2000, 'pro_rata', 8000]],
    ['all that is left at the end', { certified_to_date: 100_000, recovered_to_date: 4000 }, [6000, 'remainder', 0]],
    ['never more than the claim', { certified_to_date: 100_000, certified_amount: 500 }, [500, 'remainder', 9500]],
    ['as set by hand, up to what is left', { override: 5000, recovered_to_date: 7000 }, [3000, 'override', 0]],
    ['nothing, when set so', { override: 0 }, [0, 'none', 10_000]],
    ['by the rule of the order', { rule: { mode: 'custom', splits }, claim_number: 2 }, [700.01, 'custom', 9299.99]],
    ['nothing without a split', { rule: { mode: 'custom', splits }, claim_number: 3 }, [0, 'none', 10_000]],
    ['nothing once it is all back', { recovered_to_date: 10_000 }, [0, 'none', 0]],
  ])('%s', (_, more, [amount, basis, remaining_after]) => {
    expect(depositRecoveryForClaim({ ...job, ...more })).toEqual({ amount, basis, remaining_after })
  })
})
