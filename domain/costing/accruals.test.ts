import { describe, expect, test } from 'vitest'
import { type AccrualOrder, accrualsReport, accruedForLine } from '@/domain/costing/accruals'
import { cashView } from '@/domain/costing/cash-view'
import type { FinanceCostEntry } from '@/domain/finance/costs/cost-rules'

const order = (values: Partial<AccrualOrder> = {}): AccrualOrder => ({
  id: 'order',
  budget_line_id: 'line',
  status: 'issued',
  value: 40_000,
  ...values,
})
const bill = (amount: number, values: FinanceCostEntry = {}): FinanceCostEntry => ({
  budget_line_id: 'line',
  amount,
  ...values,
})
const awaited: FinanceCostEntry = { source: 'xero', approved: false }

describe('accruals', () => {
  test('a bill that waits for approval counts once: it is cost, and it lowers the work done without a bill', () => {
    const bills = [
      bill(12_000, { work_order_id: 'order' }),
      bill(3000, { work_order_id: 'order', ...awaited }),
      bill(900, { work_order_id: 'order', voided_at: '2026-03-01' }),
      bill(12_000, { work_order_id: 'order', hold_reason: 'Possible duplicate' }),
    ]
    const line = { id: 'line', trade: 'Framing', pct_complete: 50, pct_complete_method: 'physical' }
    expect(accruedForLine(line, bills, [order({ po_number: 'PO-7' })])).toEqual({
      budget_line_id: 'line',
      trade: 'Framing',
      unapproved_bills: 3000,
      work_done_unbilled: 5000,
      accrued: 8000,
      basis: 'physical',
      orders: [
        {
          order_id: 'order',
          reference: 'PO-7',
          value: 40_000,
          invoiced: 12_000,
          pct_used: 50,
          basis: 'physical',
          work_done: 20_000,
          accrued: 5000,
        },
      ],
    })
  })

  test.each([
    ['a completed order', { status: 'completed' }, {}, [40_000, 'completed']],
    ['work that nobody measured', {}, {}, [0, 'none']],
    ['a percent from cost', {}, { pct_complete: 50, pct_complete_method: 'cost' }, [0, 'none']],
    ['a percent without a method', {}, { pct_complete: 50 }, [20_000, 'judgement']],
    ['a draft', { status: 'draft' }, { pct_complete: 50 }, []],
  ])('%s', (_, orderValues, lineValues, expected) => {
    const { orders } = accruedForLine({ id: 'line', ...lineValues }, [], [order(orderValues)])
    expect(orders.flatMap((row) => [row.accrued, row.basis])).toEqual(expected)
  })

  test('billed beyond the work done accrues nothing', () => {
    const line = { id: 'line', pct_complete: 10 }
    expect(accruedForLine(line, [bill(5000, { work_order_id: 'order' })], [order()]).accrued).toBe(0)
  })

  test('the whole job, with bills on none of its lines', () => {
    const lines = [
      { id: 'line', committed_cost: 40_000, actual_cost: 100, forecast_cost: 50_000 },
      { id: 'measured', pct_complete: 100 },
    ]
    const bills = [bill(10, awaited), bill(20, { ...awaited, budget_line_id: null }), bill(30, { budget_line_id: 'x' })]
    const { totals, note } = accrualsReport(lines, bills, [order(), order({ budget_line_id: 'measured' })])
    expect(totals).toEqual({
      committed: 40_000,
      actual: 100,
      forecast: 50_000,
      unapproved_bills: 30,
      unplaced_bills: 20,
      work_done_unbilled: 40_000,
      accrued: 40_030,
      lines_measured: 1,
      lines_unmeasured_with_orders: 1,
    })
    expect(note).toContain(' 1 line with orders has no measured % — record one')
  })
})

describe('cash', () => {
  const today = '2026-03-10T08:00:00Z'

  test('what is paid and what is due', () => {
    const approved = { approved: true, source: 'xero' }
    const bills = [
      bill(100, { ...approved, paid_at: '2026-03-01' }),
      bill(100, { ...approved, amount_paid: 40, due_date: '2026-03-09' }),
      bill(100, { ...approved, due_date: '2026-03-10' }),
      bill(0.004, approved),
      bill(50, { source: 'manual' }),
      bill(100, { ...approved, type: 'labour_timesheet' }),
      bill(100, { ...approved, source: 'stock' }),
      bill(100, { ...approved, voided_at: '2026-03-01' }),
      bill(100, { ...approved, duplicate_of: 'bill' }),
    ]
    expect(cashView(bills, { today })).toMatchObject({
      paid: 140,
      due: { amount: 160, count: 2, overdue_amount: 60, overdue_count: 1 },
      scheduled: null,
    })
  })

  test('what is scheduled, for the firm and for one job', () => {
    const month = (name: string) => ({
      month: name,
      outgoings: 100,
      income: '250.555',
      projects: [{ project_id: 'job', outgoings: 30, income: null }],
    })
    const forecast = { months: ['2026-03', '2026-04', '2026-05', '2026-06'].map(month) }
    expect(cashView([], { today, forecast }).scheduled).toMatchObject({ amount: 300, months: { length: 3 } })
    expect(cashView([], { today, forecast, months: 0 }).scheduled?.months).toHaveLength(1)
    expect(cashView([], { today, forecast, months: 1, project_id: 'job' }).scheduled).toEqual({
      amount: 30,
      months: [{ month: '2026-03', outgoings: 30, income: 0 }],
    })
    expect(cashView([], { today, forecast, project_id: 'other' }).scheduled?.amount).toBe(0)
  })
})
