import { describe, expect, it } from 'vitest'
import type { ProgressClaimRow } from '@/domain/finance/claims/claim-money'
import type { FinanceCostEntry } from '@/domain/finance/costs/cost-rules'
import { agedPayables, agedReceivables, cashPosition } from '@/domain/finance/reports/aged-reports'
import { billsRegister, claimsRegister, retentionSchedule } from '@/domain/finance/reports/registers'
import { cents } from '@/domain/shared/rounding'

const TODAY = '2026-03-10'

describe('what clients owe', () => {
  const claim = (values: ProgressClaimRow): ProgressClaimRow => ({
    id: 'a',
    status: 'submitted',
    total: 110,
    ...values,
  })

  it('lists issued claims with money due, the latest first, and disputed ones apart', () => {
    const report = agedReceivables(
      [
        claim({ id: 'undated' }),
        claim({ id: 'small', claim_date: '2026-01-31', amount_paid: 50, amount_credited: 10 }),
        claim({ id: 'large', claim_date: '2026-01-31' }),
        claim({ id: 'disputed', status: 'disputed', claim_date: '2025-01-01' }),
        claim({ status: 'paid', amount_paid: 50 }),
        claim({ status: 'draft' }),
        claim({ status: 'voided' }),
        claim({ status: 'withdrawn' }),
        claim({ status: 'approved', amount_paid: 110 }),
      ],
      new Date('2026-03-10T00:00:00Z'),
      14,
    )
    expect(report.rows.map((row) => [row.claim_id, row.days_overdue, row.amount_due])).toEqual([
      ['large', 24, 110],
      ['small', 24, 50],
      ['undated', 0, 110],
    ])
    expect(report).toMatchObject({
      as_at: TODAY,
      buckets: { current: 110, '1-30': 160, '31-60': 0, '61-90': 0, '90+': 0 },
      total: 270,
      overdue: 160,
      disputed: [{ claim_id: 'disputed', kind: 'progress' }],
      disputed_total: 110,
    })
  })

  it.each([
    ['2026-03-02', 30, '1-30'],
    ['2026-03-03', 31, '31-60'],
  ])('a claim due on 31 January, as at %s', (asAt, days_overdue, bucket) => {
    const { rows } = agedReceivables([claim({ payment_due_date: '2026-01-31' })], asAt, 14)
    expect(rows).toMatchObject([{ days_overdue, bucket }])
  })
})

describe('what suppliers are owed', () => {
  const bill = (values: FinanceCostEntry): FinanceCostEntry => ({ amount: 100, invoice_date: '2026-03-01', ...values })

  it('leaves out what is paid or internal, and counts apart what waits for an approval', () => {
    const report = agedPayables(
      [
        bill({ id: 'a', amount_paid: 40, gst_amount: 10, cost_codes: { code: 'A1', name: 'Slab' } }),
        bill({ id: 'b', type: 'subcontractor_invoice', gst_basis: null }),
        bill({ source: 'timesheet', approved: true }),
        bill({ source: 'xero', amount: 200 }),
        bill({ paid_at: '2026-03-02', source: 'xero' }),
        bill({ voided_at: '2026-03-02' }),
      ],
      TODAY,
      { labour: 7, material: 0, subcontract: 30, equipment: 14, other: 5 },
    )
    expect(report.rows).toMatchObject([
      { entry_id: 'a', cost_code: 'A1 Slab', days_overdue: 4, amount_due: 60, gst_due: 6, gst_known: true },
      {
        entry_id: 'b',
        cost_code: null,
        days_overdue: -21,
        due_date: '2026-03-31',
        bucket: 'current',
        gst_known: false,
      },
    ])
    expect(report).toMatchObject({
      total: 160,
      overdue: 60,
      gst_due: 16,
      total_inc_gst: 176,
      overdue_inc_gst: 66,
      assumed_gst_count: 1,
      excluded_unapproved: 200,
      excluded_count: 1,
    })
  })

  it('takes one number of days for all', () => {
    expect(agedPayables([bill({ type: 'subcontractor_invoice' })], TODAY, 0).rows).toMatchObject([
      { due_date: '2026-03-01' },
    ])
  })

  it('is set against what comes in, with and without a bank balance', () => {
    const receivables = agedReceivables([{ status: 'approved', total: 1000 }], TODAY, 14)
    const payables = agedPayables([bill({ amount: 2000 })], TODAY, 0)
    expect(cashPosition({ receivables, payables })).toMatchObject({ net_working: -1200, bank: null, projected: null })
    expect(cashPosition({ receivables, payables, bank: 5000 })).toMatchObject({ bank: 5000, projected: 3800 })
  })
})

it('retention is held by issued claims and given back by issued releases', () => {
  const claims: ProgressClaimRow[] = [
    { project_id: 'a', status: 'paid', retention_held: 60 },
    { project_id: 'a', status: 'approved', retention_held: 40 },
    { project_id: 'a', status: 'disputed', retention_held: 7 },
    { project_id: 'a', status: 'submitted', kind: 'retention_release_pc', subtotal: 50 },
    { project_id: 'a', status: 'disputed', kind: 'retention_release_final', subtotal: 20 },
    { project_id: 'a', status: 'voided', kind: 'retention_release_final', subtotal: 30 },
  ]
  const { rows, totals } = retentionSchedule([{ id: 'a', name: 'Bay St', retention_pct: 5 }, { id: 'b' }], claims)
  expect(rows).toMatchObject([
    { project: 'Bay St', held_to_date: 100, released_pc: 50, draft_final: 20, outstanding: 50, claims_counted: 2 },
    { project: '', project_number: null, held_to_date: 0, outstanding: 0, claims_counted: 0 },
  ])
  expect(totals).toEqual({ held_to_date: 100, released_total: 50, outstanding: 50 })
})

it('a draft claim is listed, but its money is in no total', () => {
  const { rows, totals } = claimsRegister(
    [
      { project_id: 'a', status: 'draft', subtotal: 500, total: 550 },
      {
        project_id: 'a',
        status: 'disputed',
        subtotal: 100,
        total: 110,
        total_gst: 10,
        amount_paid: 30,
        amount_credited: 5,
      },
    ],
    { a: { name: 'Bay St', project_number: '24-01' } },
    14,
  )
  expect(rows[0]).toMatchObject({ project: 'Bay St', project_number: '24-01', outstanding: 550 })
  expect(totals).toEqual({
    count: 2,
    work_value: 100,
    retention_held: 0,
    gst: 10,
    total: 110,
    amount_paid: 30,
    outstanding: 80,
  })
})

it('a part-paid bill is outstanding as a whole', () => {
  const { rows, totals } = billsRegister(
    [
      { amount: 1000, amount_paid: 400 },
      { amount: 300, paid_at: '2026-03-01' },
      { amount: 50, voided_at: '2026-03-01' },
      { amount: 70, source: 'stock' },
    ],
    {},
  )
  expect(rows.map((row) => row.outstanding)).toEqual([1000, 0, 0])
  expect(totals).toEqual({ count: 3, counted: 2, amount: 1300, outstanding: 1000, excluded_unapproved: 50 })
})

it('every dollar that goes in comes out once', () => {
  let seed = 7
  const below = (limit: number): number => {
    seed = (seed * 48_271) % 2_147_483_647
    return seed % limit
  }
  const pick = <T>(...values: T[]): T => values[below(values.length)] as T
  const day = () => `2026-0${1 + below(3)}-${10 + below(19)}`
  const add = (amounts: number[]) => cents(amounts.reduce((sum, amount) => sum + amount, 0))

  for (let firm = 0; firm < 3_000; firm++) {
    const entries = Array.from({ length: below(12) }, (): FinanceCostEntry => {
      const amount = (below(1_000_000) - 50_000) / 100
      return {
        amount,
        amount_paid: pick(null, below(500_000) / 100),
        gst_amount: pick(null, 0, cents(amount / 10)),
        source: pick('manual', 'xero', 'receipt', null),
        approved: pick(true, false, null),
        paid_at: pick(null, null, day()),
        voided_at: pick(null, null, day()),
        hold_reason: pick(null, null, 'Possible duplicate: x'),
        invoice_date: pick(null, day()),
      }
    })
    const aged = agedPayables(entries, TODAY, 14)
    const register = billsRegister(entries, {})
    const due = entries.map(({ amount, amount_paid, paid_at, voided_at }) =>
      paid_at || voided_at ? 0 : Math.max(0, (amount ?? 0) - Math.max(0, amount_paid ?? 0)),
    )
    expect(add([aged.total, aged.excluded_unapproved])).toBe(add(due.map(cents)))
    expect(add(Object.values(aged.buckets))).toBe(aged.total)
    expect(add([aged.total, aged.gst_due])).toBe(aged.total_inc_gst)
    expect(add([register.totals.amount, register.totals.excluded_unapproved])).toBe(
      add(entries.map(({ amount }) => amount ?? 0)),
    )
  }
})
