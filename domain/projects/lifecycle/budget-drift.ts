import type { BudgetDrift, BudgetDriftRow } from '@/domain/costing/budget-adjustments'
import { estimateLineCost } from '@/domain/estimates/estimate-line-cost'
import { isDiscountLine } from '@/domain/estimates/estimate-line-kinds'
import { type EstimateLine, type EstimateSection, sectionOfLine } from '@/domain/estimates/estimate-records'
import { totalOf } from '@/domain/finance/totals'
import { numberOrZero } from '@/domain/shared/numbers'
import { cents } from '@/domain/shared/rounding'

/**
 * How far a job's budget has moved away from its estimate: each live estimate section beside the budget line that stands
 * for it. Give it the lines of `estimateBasisLines`, or risk and variation lines turn up as orphans.
 */

export interface DriftBudgetLine {
  id: string
  trade?: string | null
  estimated_cost?: unknown
  estimate_section_id?: string | null
}

/** Dollars by which a line may differ and still match. */
const MATCH_TOLERANCE = 1

/** "3. Framing" is the trade "Framing". */
const tradeOf = (title: string | null | undefined): string => (title ?? '').trim().replace(/^\d+\.\s+/, '')
const tradeKeyOf = (title: string | null | undefined): string => tradeOf(title).toLowerCase()

const costOf = (line: DriftBudgetLine): number => cents(numberOrZero(line.estimated_cost))

/** The first of several with one key stands. */
function firstByKey<Item>(items: readonly Item[], keyOf: (item: Item) => string | null | undefined): Map<string, Item> {
  const found = new Map<string, Item>()
  for (const item of items) {
    const key = keyOf(item)
    if (key && !found.has(key)) found.set(key, item)
  }
  return found
}

export function computeBudgetDrift(
  budgetLines: readonly DriftBudgetLine[],
  estimateLines: readonly EstimateLine[],
  estimateSections: readonly EstimateSection[],
): BudgetDrift {
  const sectionByTrade = firstByKey(estimateSections, (section) => tradeKeyOf(section.name))
  const lineBySection = firstByKey(budgetLines, (line) => line.estimate_section_id)
  const lineByTrade = firstByKey(budgetLines, (line) => tradeKeyOf(line.trade))

  const costs = new Map<string, { title: string; cost: number }>()
  for (const line of estimateLines) {
    const title = sectionOfLine(line)
    const key = tradeKeyOf(title)
    if (!key || line.is_excluded || isDiscountLine(line) || sectionByTrade.get(key)?.is_excluded) continue
    const section = costs.get(key) ?? { title, cost: 0 }
    section.cost += estimateLineCost(line)
    costs.set(key, section)
  }

  const matched = new Set<string>()
  const rows = [...costs].map(([key, { title, cost }]): BudgetDriftRow => {
    const line = lineBySection.get(sectionByTrade.get(key)?.id ?? '') ?? lineByTrade.get(key)
    const estimateCost = cents(cost)
    const section = { section: title, trade: tradeOf(title), estimateCost }
    if (!line) return { ...section, budgetLineId: null, budgetCost: null, delta: estimateCost, kind: 'missing' }
    matched.add(line.id)
    const budgetCost = costOf(line)
    const delta = cents(estimateCost - budgetCost)
    const kind = Math.abs(delta) > MATCH_TOLERANCE ? 'stale' : 'matched'
    return { ...section, budgetLineId: line.id, budgetCost, delta, kind }
  })
  rows.sort((one, other) => Math.abs(other.delta) - Math.abs(one.delta))

  const orphans = budgetLines
    .filter((line) => !matched.has(line.id))
    .map((line) => ({ id: line.id, trade: line.trade?.trim() || '(untitled)', budgetCost: costOf(line) }))
  const missing = rows.filter((row) => row.kind === 'missing').length
  const stale = rows.filter((row) => row.kind === 'stale').length
  const estimateTotal = totalOf(rows, (row) => row.estimateCost)
  const budgetTotal = totalOf(budgetLines, costOf)
  return {
    rows,
    orphans,
    missing,
    stale,
    estimateTotal,
    budgetTotal,
    delta: cents(estimateTotal - budgetTotal),
    drifted: missing + stale + orphans.length > 0,
  }
}
