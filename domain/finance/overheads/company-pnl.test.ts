import { describe, expect, it } from 'vitest'
import type { FinanceCostEntry } from '@/domain/finance/costs/cost-rules'
import {
  type CompanyPnlOptions,
  type CompanyPnlRows,
  computeCompanyPnl,
  fyBounds,
} from '@/domain/finance/overheads/company-pnl'
import { DEFAULT_OVERHEAD_RECOVERY } from '@/domain/finance/overheads/overhead-recovery'
import { cents } from '@/domain/shared/rounding'

it.each([
  ['07-01', '2026-03-15T09:00:00Z', '2025-07-01', '2026-06-30', 'FY26 (2025-07-01 – 2026-06-30)'],
  ['07-01', '2026-07-01', '2026-07-01', '2027-06-30', 'FY27 (2026-07-01 – 2027-06-30)'],
  ['04-06', '2026-04-05', '2025-04-06', '2026-04-05', 'FY26 (2025-04-06 – 2026-04-05)'],
  ['01-01', '2026-03-15', '2026-01-01', '2026-12-31', '2026'],
  ['', '2026-03-15', '2025-07-01', '2026-06-30', 'FY26 (2025-07-01 – 2026-06-30)'],
])('a financial year from "%s" that holds %s', (fyStart, day, start, end, label) => {
  expect(fyBounds(fyStart, day)).toEqual({ start, end, label })
})

const projects = [
  { id: 'job', source: null },
  { id: 'office', source: 'overhead' },
  { id: 'holding', source: 'xero_holding' },
  { id: 'shelf', source: 'stock' },
]

const pnlOf = (rows: Partial<CompanyPnlRows>, options: Partial<CompanyPnlOptions> = {}) =>
  computeCompanyPnl(
    { projects, claims: [], cost_entries: [], ...rows },
    { from: '2026-01-01', to: '2026-01-31', today: '2026-03-10', fy_start: '07-01', ...options },
  )

const day = { issue_date: '2026-01-10' }
const claim = { project_id: 'job', status: 'paid', subtotal: 1_000, ...day }
const bill = { project_id: 'job', amount: 100, invoice_date: '2026-01-10' }

describe('revenue', () => {
  it.each([
    ['a claim with no kind', [claim], 1_000],
    [
      'a draft, and retention asked back',
      [
        { ...claim, status: 'draft' },
        { ...claim, kind: 'retention_release_pc' },
      ],
      0,
    ],
    ['issued before, dated inside', [{ ...claim, issue_date: '2025-12-31', claim_date: '2026-01-10' }], 0],
    ['dated only', [{ ...claim, issue_date: null, claim_date: '2026-01-31' }], 1_000],
    [
      "the firm's own books, and no project",
      ['office', 'holding', 'shelf', null].map((project_id) => ({ ...claim, project_id })),
      0,
    ],
  ])('%s', (_, claims, recognised) => {
    expect(pnlOf({ claims }).revenue.recognised).toBe(recognised)
  })

  it('is less credit notes, but for those on a voided claim', () => {
    const note = { project_id: 'job', status: 'issued', amount: 200, issued_at: '2026-01-31T22:00:00Z' }
    const credit_notes = [
      note,
      { ...note, status: 'draft' },
      { ...note, project_id: 'office' },
      { ...note, claim_id: 'voided' },
    ]
    const claims = [claim, claim, { ...claim, id: 'voided', status: 'voided' }]
    expect(pnlOf({ claims, credit_notes }).revenue).toEqual({
      recognised: 2_000,
      credits: 200,
      net: 1_800,
      projects_counted: 1,
      claims_counted: 2,
    })
  })
})

describe('where a bill of 100 goes', () => {
  const sumOf = (amounts: object) => Object.values(amounts).reduce((total, amount) => total + amount, 0)
  const none = { labour: 0, material: 0, subcontract: 0, equipment: 0, other: 0 }
  it.each<[string, FinanceCostEntry, object, object]>([
    ['nowhere: from Xero, not approved', { source: 'xero' }, none, {}],
    ['nowhere: voided', { approved: true, voided_at: '2026-01-11' }, none, {}],
    ['nowhere: held as a possible duplicate', { approved: true, duplicate_of: 'x' }, none, {}],
    ['nowhere: on no project', { project_id: undefined }, none, {}],
    ['approved', { source: 'xero', approved: true, type: 'supplier_invoice' }, { ...none, material: 100 }, {}],
    [
      'its own word first',
      { cost_type: ' Plant ', cost_codes: { cost_type: 'labour' } },
      { ...none, equipment: 100 },
      {},
    ],
    ['then its cost code', { cost_codes: { cost_type: 'labour' }, type: 'equipment' }, { ...none, labour: 100 }, {}],
    ['taken from the shelf', { source: 'stock', approved: true }, none, {}],
    ['bought for the shelf', { project_id: 'shelf', type: 'equipment' }, { ...none, material: 100 }, { stock: 100 }],
    ['holding job', { project_id: 'holding' }, none, { unallocated: 100 }],
    ['own plant', { source: 'plant', approved: true, supplier_name: 'Own plant' }, none, { plant: 100 }],
    [
      'vehicle allowance',
      { source: 'plant', approved: true, supplier_name: 'Vehicle allowance' },
      { ...none, other: 100 },
      {},
    ],
    ['overhead', { project_id: 'office' }, none, { overheads: 100 }],
    ['own plant of the office', { project_id: 'office', source: 'plant', approved: true }, none, {}],
  ])('%s', (_, fields, byType, elsewhere) => {
    const { direct_cost, overheads, overhead_recovery } = pnlOf({ cost_entries: [{ ...bill, ...fields }] })
    expect(direct_cost.by_type).toEqual(byType)
    expect(direct_cost.total).toBe(sumOf(byType))
    expect({
      stock: direct_cost.stock_purchases,
      unallocated: direct_cost.unallocated_holding,
      plant: overhead_recovery.plant_charges,
      overheads: overheads.total,
    }).toEqual({ stock: 0, unallocated: 0, plant: 0, overheads: 0, ...elsewhere })
  })
})

it('takes bills before the plan, and labour only as posted', () => {
  const office = { ...bill, project_id: 'office' }
  const coded = (overhead_category: string) => ({ cost_codes: { overhead_category } })
  const { overheads } = pnlOf({
    cost_entries: [
      { ...office, amount: 1_200, ...coded('rent') },
      { ...office, amount: -50, ...coded('insurance') },
      { ...office, amount: 30, ...coded('yacht') },
      { ...office, amount: 400, type: 'labour_timesheet', ...coded('workshop') },
      { ...office, amount: 300, source: 'timesheet', approved: true, ...coded('rent') },
    ],
    business_overheads: [
      { category: 'rent', amount: 2_000 },
      { category: 'insurance', amount: 100 },
      { category: 'wages', amount: 500 },
      { category: 'workshop', amount: 900 },
    ],
  })
  const lines = overheads.lines.map(({ category, planned, actual_bills, labour, used, source }) =>
    [category, planned, actual_bills, labour, used, source].join(' '),
  )
  expect(lines).toEqual([
    'rent 2000 1200 0 1200 bills',
    'wages 500 0 0 500 planned',
    'insurance 100 -50 0 100 planned',
    'labour_nonbillable 0 0 300 300 labour',
    'workshop 900 0 400 400 labour',
    'other 0 30 0 30 bills',
  ])
  expect(overheads).toMatchObject({
    fixed_planned: 3_500,
    from_bills: 1_180,
    non_billable_labour: 700,
    total: 2_530,
    monthly_run_rate: 3_500,
  })
})

describe('margins and recovery', () => {
  const firm = (revenue: number, cost: number, overheads: number, plant = 0) =>
    pnlOf({
      claims: [{ ...claim, subtotal: revenue }],
      cost_entries: [
        { ...bill, amount: cost },
        { ...bill, amount: overheads, project_id: 'office' },
        { ...bill, amount: plant, source: 'plant', approved: true, supplier_name: 'Own plant' },
      ],
    })

  it('break even at the margin as it is shown', () => {
    expect(firm(100_000, 66_666.67, 10_000)).toMatchObject({
      gross_margin: 33_333.33,
      gross_margin_pct: 33.33,
      net_profit: 23_333.33,
      net_margin_pct: 23.33,
      breakeven_revenue: 30_003,
      revenue_to_breakeven: 0,
      overhead_on_cost_pct: 15,
    })
  })

  it('compare what jobs paid back with what the overheads came to', () => {
    expect(firm(400_000, 200_000, 40_000, 5_000)).toMatchObject({
      overhead_absorption_pct: 75,
      overhead_recovery: {
        charged_to_jobs: 30_000,
        plant_charges: 5_000,
        recovered: 35_000,
        spent: 40_000,
        over_under: -5_000,
      },
      required_margin_pct: 20,
    })
  })

  it('are unknown without revenue', () => {
    expect(firm(0, 100, 100)).toMatchObject({
      gross_margin: -100,
      gross_margin_pct: null,
      net_margin_pct: null,
      breakeven_revenue: null,
      revenue_to_breakeven: null,
      required_margin_pct: null,
    })
  })
})

it('says what it counted', () => {
  const holding = { ...bill, amount: 12_345.6, project_id: 'holding' }
  const plant = { ...bill, source: 'plant', approved: true }
  const toDate = { from: '2025-07-01', to: '2026-03-10T10:00:00Z', recovery: DEFAULT_OVERHEAD_RECOVERY }
  const { inputs, period } = pnlOf({ cost_entries: [holding, plant] }, toDate)
  expect(period).toEqual({
    from: '2025-07-01',
    to: '2026-03-10',
    label: '2025-07-01 – 2026-03-10',
    fy_to_date: true,
  })
  expect(inputs[0]).toBe('2025-07-01 – 2026-03-10 (financial year to date); financial year 2025-07-01 – 2026-06-30.')
  expect(inputs.slice(4)).toEqual([
    'Overheads recovered at 15% of direct cost (assumed — confirm in Settings).',
    '$100.00 of your own plant was charged to jobs: it recovers running costs already in the overheads, so it is not direct cost again.',
    '$12345.60 of bills on the holding job is unallocated — move each onto a job or file it as an overhead from the Money page.',
  ])
  expect(pnlOf({}, { ...toDate, to: '2026-03-09' }).period.fy_to_date).toBe(false)
})

it('puts every cent of a bill in one place', () => {
  let seed = 11
  const random = (below: number) => {
    seed = (seed * 48_271) % 2_147_483_647
    return seed % below
  }
  const types = ['supplier_invoice', 'subcontractor_invoice', 'labour_timesheet', 'equipment', 'strange']
  for (let firm = 0; firm < 300; firm += 1) {
    const cost_entries = Array.from({ length: random(25) }, () => ({
      ...bill,
      amount: random(9_000_000) / 100,
      project_id: projects[random(4)]?.id,
      source: random(3) ? 'manual' : 'plant',
      approved: true,
      type: types[random(5)],
    }))
    const { direct_cost, overheads, overhead_recovery, gross_margin, net_profit } = pnlOf({ cost_entries })
    const notOwnPlantOfOffice = cost_entries.filter((e) => e.project_id !== 'office' || e.source !== 'plant')
    const placed =
      direct_cost.total + direct_cost.unallocated_holding + overheads.total + overhead_recovery.plant_charges
    expect(cents(placed)).toBe(cents(notOwnPlantOfOffice.reduce((total, entry) => total + entry.amount, 0)))
    expect(cents(Object.values(direct_cost.by_type).reduce((total, amount) => total + amount, 0))).toBe(
      direct_cost.total,
    )
    expect(net_profit).toBe(cents(gross_margin - overheads.total))
  }
})
