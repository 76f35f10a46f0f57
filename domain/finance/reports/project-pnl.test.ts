import { expect, test } from 'vitest'
import { type ProfitAndLossInputs, projectProfitAndLoss } from '@/domain/finance/reports/project-pnl'

const reportOf = (inputs: Partial<ProfitAndLossInputs>) =>
  projectProfitAndLoss({ claims: [], cost_entries: [], budget_lines: [], ...inputs })

test('an empty job', () => {
  expect(reportOf({})).toMatchObject({
    contract: { original: 0, revised: 0 },
    revenue: { recognised: 0, billed_inc_gst: 0, claims_counted: 0 },
    costs: { actual: 0, still_to_buy: null, expected_final: 0, by_code: [], excluded_count: 0 },
    margin: { gross: 0, gross_pct: null, forecast_pct: null },
    has_budget: false,
  })
})

test('revenue is what went to the client; releases of retention are billed, not earned', () => {
  const claim = { status: 'submitted', subtotal: 1000, total_gst: 100, total: 1045, retention_held: 50 }
  const { revenue } = reportOf({
    claims: [
      claim,
      { ...claim, status: 'paid' },
      { ...claim, status: 'disputed' },
      { ...claim, status: 'draft', subtotal: 300 },
      { ...claim, status: 'voided' },
      { kind: 'retention_release_pc', status: 'submitted', subtotal: 40, total_gst: 4, total: 44 },
    ],
  })
  expect(revenue).toMatchObject({
    recognised: 2000,
    disputed: 1000,
    draft: 300,
    billed_inc_gst: 2134,
    cash_received: 1045,
    outstanding_inc_gst: 1089,
    retention_held: 100,
    retention_released: 40,
    retention_outstanding: 60,
    claims_counted: 2,
  })
})

test('costs by type and by code, coded ones first', () => {
  const { costs } = reportOf({
    cost_entries: [
      { amount: 200, cost_codes: { code: 'A1', name: 'Slab' }, type: 'supplier_invoice' },
      { amount: 300, type: 'subcontractor_invoice' },
      { amount: 400, cost_codes: { name: 'Sundries' } },
      { amount: 100, cost_codes: { code: 'A1', name: 'Slab on ground' } },
      { amount: 300, cost_codes: { code: 'A0' } },
      { amount: 50, voided_at: '2026-03-01' },
      { amount: 70, source: 'xero', approved: false },
    ],
  })
  expect(costs).toMatchObject({
    actual: 1300,
    by_type: { labour: 0, material: 200, subcontract: 300, equipment: 0, other: 800 },
    by_code: [
      { code: 'A0', name: 'A0', amount: 300 },
      { code: 'A1', name: 'Slab', amount: 300 },
      { code: null, name: 'Sundries', amount: 400 },
      { code: null, name: 'Uncoded', amount: 300 },
    ],
    excluded_unapproved: 120,
    excluded_count: 2,
    entries_counted: 5,
  })
})

test('the margin that the job is heading for', () => {
  const report = reportOf({
    contract_sum: 20_000,
    approved_variations: 1000,
    claims: [{ status: 'approved', subtotal: 4000, total: 4400 }],
    cost_entries: [{ amount: 1000, budget_line_id: 'line', work_order_id: 'order' }],
    budget_lines: [
      { id: 'line', estimated_cost: 10_000, forecast_cost: 12_000, committed_cost: 5000, actual_cost: 1000 },
      { id: 'over', estimated_cost: 2000, forecast_cost: 2000, committed_cost: 100, actual_cost: 500 },
    ],
    work_orders: [{ id: 'order', budget_line_id: 'line', status: 'issued', value: 5000 }],
  })
  expect(report).toMatchObject({
    contract: { original: 20_000, approved_variations: 1000, revised: 21_000 },
    costs: {
      spent: 1000,
      owed: 4000,
      still_to_buy: 9000,
      expected_final: 14_000,
      forecast: 14_000,
      estimated: 12_000,
      committed: 5100,
      committed_not_spent: 4000,
    },
    margin: {
      gross: 3000,
      gross_pct: 75,
      forecast_at_completion: 7000,
      forecast_pct: 33.33,
      variance_to_estimate: -2000,
    },
    has_budget: true,
  })
})
