import { describe, expect, it, vi } from 'vitest'
import { buildFinanceReport, type FinanceReport, type FinanceReportSource } from '@/domain/finance/reports/build-report'
import { FINANCE_REPORT_INPUTS, type FinanceReportKind } from '@/domain/finance/reports/report-catalogue'
import { financeReportTable } from '@/domain/finance/reports/report-table'

const TODAY = '2026-03-15'

const ROWS: FinanceReportSource = {
  projects: [
    { id: 'bay', name: 'Bay St', project_number: '24-01', status: 'in_progress', contract_sum: 500_000 },
    { id: 'hill', name: 'Hill Rd', project_number: null, status: 'Quoting', contract_sum: 90_000 },
    { id: 'park', name: 'Park Ave', status: 'in_progress', contract_sum: 0 },
  ],
  claims: [
    { id: 'c1', project_id: 'bay', status: 'submitted', subtotal: 1000, total: 1100, claim_date: '2026-02-01' },
    { id: 'c2', project_id: 'hill', status: 'disputed', subtotal: 200, total: 220, claim_date: '2025-08-01' },
    { id: 'c3', project_id: 'bay', status: 'submitted', subtotal: 50, total: 55 },
    { id: 'c4', project_id: 'gone', status: 'submitted', subtotal: 70, total: 77 },
  ],
  cost_entries: [
    { id: 'e1', project_id: 'bay', amount: 300, invoice_date: '2026-02-01', type: 'supplier_invoice' },
    { id: 'e2', project_id: 'bay', amount: 100, invoice_date: '2026-02-01', cost_codes: { code: 'A1', name: 'Slab' } },
    { id: 'e3', project_id: 'hill', amount: 40, invoice_date: '2026-02-01', gst_amount: 4 },
  ],
  budget_lines: [],
  approved_variations: [{ id: 'v1', project_id: 'bay', total_cost: 10_000 }],
  notes: ['1 archived job left out.'],
}

/** The report with its data typed by the kind that was asked for. */
function build<Kind extends FinanceReportKind>(report: Kind, request = {}, rows = ROWS) {
  return buildFinanceReport(rows, { report, today: TODAY, ...request }) as Extract<FinanceReport, { report: Kind }>
}

describe('what a report covers', () => {
  it('rolls the profit and loss up over the jobs with a contract', () => {
    const { inputs, projects, data } = build('pnl')
    expect(Object.keys(projects)).toEqual(['bay'])
    expect(data.contract).toEqual({ original: 500_000, approved_variations: 10_000, revised: 510_000 })
    expect(inputs).toEqual([
      ...FINANCE_REPORT_INPUTS.pnl,
      'Rolled up over 1 job with a contract sum; 2 without one (quoting, lost, or no contract entered) excluded.',
      '1 archived job left out.',
    ])
  })

  it('shows the job that was asked for, whatever its status', () => {
    const { inputs, scope, data } = build('pnl', { project_id: 'hill' })
    expect(scope).toEqual({ project_id: 'hill', project: 'Hill Rd', project_number: null, from: null, to: null })
    expect(data.contract.original).toBe(90_000)
    expect(inputs).toHaveLength(FINANCE_REPORT_INPUTS.pnl.length + 1)
  })

  it('takes a period only where the kind has one', () => {
    const period = { from: '2026-01-01', to: '2026-12-31' }
    const aged = build('aged_receivables', period)
    expect(aged.scope).toMatchObject({ from: null, to: null })
    expect([aged.data.rows.length, aged.data.disputed.length]).toEqual([2, 1])
    // An undated claim is in no bounded period.
    expect(build('claims', { from: '2026-01-01' }).data.rows.map((row) => row.claim_id)).toEqual(['c1'])
    expect(build('claims').data.rows.map((row) => row.claim_id)).toEqual(['c1', 'c2', 'c3'])
  })

  it('gives the profit of the whole company for the financial year to date', () => {
    const { scope, data, inputs } = build('company_pnl', { project_id: 'hill' })
    expect(scope).toEqual({ project_id: null, project: null, project_number: null, from: '2025-07-01', to: TODAY })
    expect(data.direct_cost.total).toBe(440)
    expect(inputs).toEqual([...FINANCE_REPORT_INPUTS.company_pnl, ...data.inputs, ...(ROWS.notes ?? [])])
  })

  it.each([
    [undefined, '2026-01-01'],
    ['previous', '2025-10-01'],
  ])('GST for the period: %s', (period, start) => {
    expect(build('gst', { period }).data.period.start).toBe(start)
  })

  it('reports the last whole financial year to the ATO, from what was loaded for it', () => {
    const empty = build('tpar')
    expect(empty.scope).toMatchObject({ from: '2024-07-01', to: '2025-06-30' })
    expect(empty).toMatchObject({ projects: {}, data: { payees: [], amendment: false } })
    expect(empty.inputs).toEqual([...FINANCE_REPORT_INPUTS.tpar, ...empty.data.notes])

    const tpar = {
      fy_end_year: 2024,
      subcontractor_claims: [{ id: 'a', status: 'paid', paid_at: '2024-01-01', net_payable: 100 }],
      cost_entries: [{ id: 'b', amount: 70, paid_at: '2024-01-01' }],
    }
    const loaded = build('tpar', { amendment: true }, { ...ROWS, tpar })
    expect(loaded.data.totals).toMatchObject({ gross: 110, excluded_paid: 70 })
    expect(loaded.data.amendment).toBe(true)
    expect(build('tpar', { fy: '2023' }, { ...ROWS, tpar }).data.fy_end_year).toBe(2023)
  })
})

it.each([
  ['2026-03-15T23:00:00+10:00', '2026-03-15'],
  [new Date('2026-03-15T23:00:00Z'), '2026-03-15'],
  ['', '2026-03-14'],
])('is as at %s', (today, day) => {
  vi.useFakeTimers({ toFake: ['Date'], now: new Date('2026-03-15T09:00:00+10:00') })
  const { as_at } = build('retention', { today })
  vi.useRealTimers()
  expect(as_at).toBe(day)
})

describe('on the morning of 1 July in Brisbane', () => {
  const at = '2026-06-30T22:00:00+00:00'
  const entry = {
    id: 'e',
    project_id: 'bay',
    amount: 100,
    type: 'subcontractor_invoice',
    due_date: null,
    created_at: at,
  }
  const rows: FinanceReportSource = {
    ...ROWS,
    claims: [],
    cost_entries: [entry],
    credit_notes: [{ id: 'n', project_id: 'bay', status: 'issued', amount: 10, gst: 1, issued_at: at }],
    tpar: { cost_entries: [{ ...entry, paid_at: at }] },
  }
  const today = { today: new Date(at), timeZone: 'Australia/Brisbane' }

  it('a new year has begun, and what happens counts in it', () => {
    const { period, revenue, direct_cost } = build('company_pnl', today, rows).data
    expect([period.from, revenue.credits, direct_cost.total]).toEqual(['2026-07-01', 10, 100])
    const paid = { ...rows, cost_entries: [{ ...entry, paid_at: at }] }
    expect(build('bills', { ...today, from: '2026-07-01' }, paid).data.rows).toMatchObject([{ paid_at: '2026-07-01' }])
    expect(build('gst', today, rows).data.period.start).toBe('2026-07-01')
    const reported = ['2026', '2027'].map((fy) => build('tpar', { ...today, fy }, rows).data.totals.gross)
    expect(reported).toEqual([0, 100])
  })

  it('a bill entered now has its whole credit before it', () => {
    expect(build('aged_payables', today, rows).data.rows).toMatchObject([{ due_date: '2026-07-31', days_overdue: -30 }])
  })
})

it('refuses a kind or a job that it does not know', () => {
  expect(() => buildFinanceReport(ROWS, { report: 'PNL' })).toThrow('Unknown report: PNL')
  expect(() => build('bills', { project_id: 'gone' })).toThrow('Project gone is not in scope for this organisation')
})

describe('as a table', () => {
  const table = (report: FinanceReportKind, request = {}, rows = ROWS) => {
    const laidOut = financeReportTable(build(report, request, rows))
    if (!laidOut) throw new Error(`No table for ${report}`)
    for (const row of laidOut.rows) {
      expect(Object.keys(row)).toEqual(expect.arrayContaining(laidOut.columns.map(({ key }) => key)))
    }
    return laidOut
  }
  const headline = ({ summary }: ReturnType<typeof table>, label: string) =>
    summary.find((figure) => figure.label === label)?.value

  it.each<[FinanceReportKind, object, string]>([
    ['pnl', { project_id: 'bay' }, '24-01 · Bay St   ·   as at 2026-03-15'],
    ['bills', { project_id: 'park' }, 'Park Ave   ·   as at 2026-03-15'],
    ['claims', { to: '2026-02-28' }, 'All projects   ·   … to 2026-02-28   ·   as at 2026-03-15'],
    ['retention', { to: '2026-02-28' }, 'All projects   ·   as at 2026-03-15'],
    ['company_pnl', {}, '2025-07-01 – 2026-03-15 · financial year to date'],
    ['company_pnl', { to: '2026-01-31' }, '2025-07-01 – 2026-01-31'],
    ['gst', {}, '1 Jan – 31 Mar 2026 · Cash basis, quarterly BAS, year from 1 July (assumed — confirm in Settings)'],
    [
      'tpar',
      { fy: 2026 },
      'Financial year 2025–26 (2025-07-01 to 2026-06-30)   ·   due to the ATO 2026-08-28   ·   as at 2026-03-15',
    ],
  ])('%s %j', (report, request, subtitle) => {
    expect(table(report, request).subtitle).toBe(subtitle)
  })

  it('a profit and loss lists cost types, then cost codes', () => {
    const { rows } = table('pnl')
    expect(rows.slice(12, 21).map((row) => [row.line, row.amount, row.note])).toEqual([
      ['Actual cost', 400, '2 entries: manual, purchase orders, timesheets and approved bills'],
      ['  Labour', 0, ''],
      ['  Material', 300, ''],
      ['  Subcontract', 0, ''],
      ['  Equipment', 0, ''],
      ['  Other', 100, ''],
      ['  A1 Slab', 100, 'by cost code'],
      ['  Uncoded', 300, 'by cost code'],
      ['Unapproved entries (excluded)', 0, '0 machine-read entries awaiting approval'],
    ])
    expect(rows).toHaveLength(13 + 5 + 2 + 8)
  })

  it('disputed claims come last and are in no total', () => {
    const receivables = table('aged_receivables')
    expect(receivables.rows.map((row) => [row.project, row.bucket])).toEqual([
      ['24-01 · Bay St', '1-30'],
      ['24-01 · Bay St', 'current'],
      ['Hill Rd', 'disputed'],
    ])
    expect(headline(receivables, 'Total outstanding')).toBe(1155)
    expect(headline(receivables, '1-30 days')).toBe(1100)
  })

  it('GST that was assumed is marked', () => {
    expect(table('aged_payables').rows.map((row) => row.gst_basis)).toEqual(['assumed 10%', 'assumed 10%', 'invoice'])
    const accrual = { ...ROWS, org_settings: { finance: { gst: { basis: 'accrual' } } } }
    expect(table('gst', {}, accrual).rows[0]).toEqual({
      date: '2026-02-01',
      direction: 'In',
      kind: 'Progress claim',
      party: null,
      reference: null,
      project: '24-01 · Bay St',
      ex_gst: 1000,
      gst: 100,
      gst_basis: 'assumed 10%',
    })
  })

  it('the company result shows costs below 0 and only the types that cost something', () => {
    const overhead = { id: 'o', source: 'overhead' }
    const { rows, summary } = table(
      'company_pnl',
      {},
      {
        ...ROWS,
        projects: [...ROWS.projects, overhead],
        cost_entries: [
          ...ROWS.cost_entries,
          {
            id: 'e4',
            project_id: 'o',
            amount: 1234.5,
            invoice_date: '2026-02-01',
            cost_codes: { overhead_category: 'rent' },
          },
        ],
      },
    )
    expect(rows.map((row) => [row.line, row.amount, row.note])).toEqual([
      ['Revenue recognised (ex GST)', 1000, '1 issued progress claims on 1 jobs, work value before retention'],
      ['  less credit notes', 0, ''],
      ['Net revenue', 1000, ''],
      ['Direct cost', -440, '3 counted bills on jobs'],
      ['  Materials', -300, ''],
      ['  Other', -140, ''],
      ['Gross margin', 560, '56% of net revenue'],
      ['Overheads', -1234.5, 'run rate $0 a month'],
      ['  Rent / Lease', -1234.5, 'from bills on the overhead project'],
      ['Net profit', -674.5, '-67.45% of net revenue'],
      ['Breakeven revenue', 2204.46, '$1,204 short of it'],
      [
        'Overheads as a share of direct cost',
        null,
        '280.57% · the recovery rule (15% of cost, assumed) collects 5.35% of them',
      ],
      ['Overheads under-recovered', -1168.5, 'jobs carried $66 at the recovery rule against $1,235 spent'],
      ['Gross margin needed for the target net', null, '133.45% to leave 10% net'],
      ['Unallocated (Xero holding job)', 0, 'in neither direct cost nor overheads until moved'],
    ])
    expect(summary.find(({ label }) => label === 'Direct cost')?.value).toBe(440)
  })

  it('a cash position says when the bank balance is missing', () => {
    const last = (request: object) =>
      table('cash', request)
        .rows.slice(-2)
        .map((row) => [row.amount, row.note])
    expect(last({})).toEqual([
      [null, 'Not supplied'],
      [null, 'Needs a bank balance'],
    ])
    expect(last({ bank: 1000 })).toEqual([
      [1000, ''],
      [1671, 'Bank plus net working position'],
    ])
  })

  it('a payee shows what is to mend before what is to know', () => {
    const tpar = {
      companies: [{ id: 'slab', name: 'Slab Co', roles: ['subcontractor'], abn: '51824753556', address: 'Ipswich' }],
      cost_entries: [
        { id: 'a', amount: 500, paid_at: '2025-01-01', supplier_name: 'Slab Co' },
        { id: 'b', amount: 70, paid_at: '2025-01-01', supplier_name: 'Timber' },
      ],
    }
    expect(table('tpar', {}, { ...ROWS, tpar }).rows).toMatchObject([
      {
        address: 'Ipswich',
        status: 'Fix before lodging',
        paid_ex_gst: 500,
        gross: 550,
        gst_basis: 'Assumed (ABN)',
        fixes: expect.stringMatching(/^Address "Ipswich" can't.*\. GST is assumed/),
      },
      { name: 'Timber', status: 'Not reported (materials)', paid_ex_gst: 70, gross: null, fixes: '' },
    ])
  })
})
