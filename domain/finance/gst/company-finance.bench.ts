import type { FinanceCostEntry } from '@/domain/finance/costs/cost-rules'
import { computeGstPosition } from '@/domain/finance/gst/gst-position'
import { DEFAULT_GST_SETTINGS } from '@/domain/finance/gst/gst-settings'
import { computeCompanyPnl } from '@/domain/finance/overheads/company-pnl'
import { bench } from '@/scripts/bench'

const rows = () => ({
  projects: [{ id: 'job-0', source: 'overhead' }],
  claims: [],
  cost_entries: Array.from(
    { length: 200_000 },
    (_, number): FinanceCostEntry => ({
      id: `cost-${number}`,
      project_id: `job-${number % 400}`,
      amount: (number % 90_000) / 100,
      source: number % 2 ? 'manual' : 'xero',
      approved: number % 5 > 0,
      type: 'supplier_invoice',
      invoice_date: `2026-0${1 + (number % 9)}-15`,
      paid_at: number % 3 ? `2026-0${1 + (number % 9)}-28` : null,
    }),
  ),
})
const today = '2026-06-30'

bench('GST position of 200,000 costs', rows, (firm) =>
  computeGstPosition(firm, { settings: DEFAULT_GST_SETTINGS, tax: 'AU', today }),
)
bench('company profit and loss of 200,000 costs', rows, (firm) =>
  computeCompanyPnl(firm, { from: '2026-01-01', to: today, today, fy_start: '07-01' }),
)
