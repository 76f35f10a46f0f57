import { createClient } from '@supabase/supabase-js'
import { openBackend } from '@/backend/backend'
import { handle } from '@/backend/handle'
import { ensureSnapshot } from '@/backend/snapshot'
import { serviceKey } from '@/backend/token'
import type { FinanceCostEntry } from '@/domain/finance/cost-rules'
import { loadFinanceReportRows } from '@/domain/finance/report-rows'
import { agedPayables } from '@/domain/finance/reports/aged-reports'
import { billsRegister } from '@/domain/finance/reports/registers'
import type { Schema } from '@/domain/shared/tables'
import { bench } from '@/scripts/bench'

const FIRM = '00000000-0000-4000-8000-000000000001'

const costs = (): FinanceCostEntry[] =>
  Array.from({ length: 200_000 }, (_, number) => ({
    id: `cost-${number}`,
    project_id: `job-${number % 400}`,
    amount: (number % 90_000) / 7,
    amount_paid: number % 3 ? null : 100,
    source: number % 2 ? 'manual' : 'xero',
    approved: number % 5 > 0,
    type: 'supplier_invoice',
    invoice_date: `2026-0${1 + (number % 9)}-15`,
    cost_codes: { code: `C${number % 50}`, name: 'Concrete', cost_type: 'material' },
  }))

bench('aged payables of 200,000 costs', costs, (entries) => agedPayables(entries, '2026-10-01', 14))
bench('bills register of 200,000 costs', costs, (entries) => billsRegister(entries, {}))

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
