import { createClient } from '@supabase/supabase-js'
import { openBackend } from '@/backend/backend'
import { handle } from '@/backend/handle'
import { ensureSnapshot } from '@/backend/snapshot'
import { serviceKey } from '@/backend/token'
import { loadFinanceReportRows } from '@/domain/finance/costs/report-rows'
import { buildFinanceReport, type FinanceReportSource } from '@/domain/finance/reports/build-report'
import { FINANCE_REPORT_KINDS } from '@/domain/finance/reports/report-catalogue'
import { financeReportTable } from '@/domain/finance/reports/report-table'
import type { Schema } from '@/domain/shared/tables'
import { bench } from '@/scripts/bench'

const FIRM = '00000000-0000-4000-8000-000000000001'

/** 400 jobs with 500 costs each, from 2,000 suppliers. */
function largeFirm(): FinanceReportSource {
  const paidAt = (number: number) => (number % 3 ? `2025-0${1 + (number % 9)}-20` : null)
  const costEntries = Array.from({ length: 200_000 }, (_, number) => ({
    id: `cost-${number}`,
    project_id: `job-${number % 400}`,
    amount: (number % 90_000) / 100,
    amount_paid: number % 4 ? null : 100,
    source: number % 2 ? 'manual' : 'xero',
    approved: number % 5 > 0,
    type: 'supplier_invoice',
    supplier_name: `Supplier ${number % 2_000} Pty Ltd`,
    invoice_date: `2026-0${1 + (number % 9)}-15`,
    paid_at: paidAt(number),
    cost_codes: { code: `C${number % 50}`, name: 'Concrete', cost_type: 'material' },
  }))
  const subcontractorClaims = Array.from({ length: 10_000 }, (_, number) => ({
    id: `sc-${number}`,
    project_id: `job-${number % 400}`,
    subcontractor_id: `company-${number % 2_000}`,
    status: 'paid',
    net_payable: number,
    paid_at: '2025-02-01',
    cost_entry_id: `cost-${number * 7}`,
  }))
  return {
    projects: Array.from({ length: 400 }, (_, number) => ({
      id: `job-${number}`,
      status: 'in_progress',
      contract_sum: 500_000,
    })),
    claims: Array.from({ length: 8_000 }, (_, number) => ({
      id: `claim-${number}`,
      project_id: `job-${number % 400}`,
      status: number % 3 ? 'submitted' : 'paid',
      subtotal: number,
      issue_date: '2026-02-01',
    })),
    cost_entries: costEntries,
    budget_lines: [],
    approved_variations: [],
    subcontractor_claims: subcontractorClaims,
    tpar: {
      companies: Array.from({ length: 2_000 }, (_, number) => ({
        id: `company-${number}`,
        name: `Supplier ${number}`,
        roles: number % 2 ? ['subcontractor'] : [],
        abn: '51824753556',
        address: '2 Hill Rd, Ipswich QLD 4305',
      })),
      subcontractor_claims: subcontractorClaims,
      cost_entries: costEntries,
    },
  }
}

for (const report of FINANCE_REPORT_KINDS) {
  bench(`${report} report of a firm with 200,000 costs, as a table`, largeFirm, (rows) =>
    financeReportTable(buildFinanceReport(rows, { report, today: '2026-03-10' })),
  )
}

/** A tenth of a large firm: a full one takes half a minute for each run. */
async function firmWithCosts() {
  await ensureSnapshot()
  const backend = await openBackend({ secret: 'only for measuring' })
  await backend.asService(async (sql) => {
    await sql.query(`insert into organisations (id, name) values ('${FIRM}', 'Harbour Build')`)
    await sql.query(
      `insert into projects (organisation_id, name) select '${FIRM}', 'Job ' || n from generate_series(1, 400) n`,
    )
    await sql.query(
      `insert into cost_entries (organisation_id, project_id, amount, invoice_date, type)
       select '${FIRM}', p.id, n, '2026-01-01', 'supplier_invoice' from projects p, generate_series(1, 50) n`,
    )
    await sql.query('analyze')
  })
  return createClient<Schema>('http://local.test', await serviceKey(backend), {
    global: { fetch: (input, init) => handle(backend, new Request(input, init)) },
    realtime: { transport: class {} as never },
  })
}

bench('load the report rows of a firm with 20,000 costs', firmWithCosts, (db) => loadFinanceReportRows(db, FIRM))
