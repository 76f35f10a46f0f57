import { type AutoCostToComplete, computeAutoCostToComplete } from '@/domain/costing/auto-cost-to-complete'
import { type BudgetLineExtra, openExtrasTotal } from '@/domain/costing/budget-line-extras'
import { type EstimateSplit, itemBreakdownsOf, itemTotalsOf } from '@/domain/costing/estimate-split'
import type { BillOnItem } from '@/domain/costing/invoiced-scope'
import { computeForecast, type Forecast } from '@/domain/costing/line-forecast'
import {
  computeLineExposure,
  type ExposureEngagement,
  type ExposureOrder,
  isLiveEntry,
  type LineExposure,
  orderCoverageByItem,
} from '@/domain/costing/order-exposure'
import { type ProvisionalLabour, provisionalLabourEntries } from '@/domain/costing/provisional-labour'
import type { FinanceCostEntry } from '@/domain/finance/costs/cost-rules'
import type { Row } from '@/domain/shared/tables'

/*
 * Where a budget line stands and what it will end at, from its own orders and bills and what is known of the whole job.
 * The roll-up stores it, the cost-to-complete report shows how it comes about. All amounts are dollars ex GST.
 */

/** A budget line with the columns that the database has. */
export type ReadBudgetLine = Partial<Row<'budget_lines'>> & Pick<Row<'budget_lines'>, 'id' | 'project_id'>

export interface LineOutlookInputs {
  line: ReadBudgetLine
  /** The engagements in the line's trade. */
  engagements: readonly ExposureEngagement[]
  /** The unapproved labour of the whole job. */
  provisionalLabour: ProvisionalLabour | null
  /** The estimate's split of the line, with approved variations. */
  split: EstimateSplit | null
  entries: readonly FinanceCostEntry[]
  /** The line's orders, with the estimate lines that they name. */
  orders: readonly ExposureOrder[]
  /** The line's open extras. */
  extras: readonly BudgetLineExtra[]
  /** Puts bills on estimate lines, given the dollars that orders cover of each. */
  billsByItem?: (coverage: ReadonlyMap<string, number>) => ReadonlyMap<string, readonly BillOnItem[]>
  now?: Date
  staleDays?: number
  progressMinPct?: number
}

export interface LineOutlook {
  exposure: LineExposure
  auto: AutoCostToComplete
  forecast: Forecast
}

export function lineOutlook(inputs: LineOutlookInputs): LineOutlook {
  const { line, split, orders } = inputs
  const coverage = orderCoverageByItem(orders, itemTotalsOf(split))
  const exposure = computeLineExposure({
    budget: line.estimated_cost,
    entries: [...inputs.entries.filter(isLiveEntry), ...provisionalLabourEntries(inputs.provisionalLabour, line.id)],
    orders,
    engagements: inputs.engagements,
    itemBreakdowns: itemBreakdownsOf(split),
  })
  const auto = computeAutoCostToComplete({
    budget: line.estimated_cost,
    budgetByType: split?.byType,
    splitItems: split?.matched,
    itemCoverage: coverage,
    itemInvoices: inputs.billsByItem?.(coverage),
    exposure,
    pctComplete: line.pct_complete,
    progressMinPct: inputs.progressMinPct,
  })
  const forecast = computeForecast({
    estimatedCost: line.estimated_cost,
    actual: exposure.actual,
    remainingCommitment: exposure.remainingCommitment + exposure.engagedUncovered,
    costToComplete: line.cost_to_complete,
    forecastBasis: line.forecast_basis,
    forecastSetAt: line.forecast_set_at,
    autoCostToComplete: auto.costToComplete,
    autoMethod: auto.method,
    extras: openExtrasTotal(inputs.extras, null, { invoicedByOrder: exposure.invoicedByOrder }),
    now: inputs.now,
    staleDays: inputs.staleDays,
  })
  return { exposure, auto, forecast }
}
