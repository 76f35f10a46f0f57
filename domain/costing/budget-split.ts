import {
  addBreakdown,
  type ClassifiableLine,
  COST_TYPES,
  type CostBreakdown,
  type CostType,
  classifyLine,
  emptyBreakdown,
} from '@/domain/costing/cost-types'
import { totalOf } from '@/domain/finance/totals'
import { numberOrZero } from '@/domain/shared/numbers'
import { cents } from '@/domain/shared/rounding'

/*
 * How a budget line's money and hours divide, taken from its estimate lines when the budget is made and stored on it.
 */

/** The columns of a budget line that hold its split. */
export const EST_SPLIT_COLUMNS = {
  labour: 'est_labour',
  material: 'est_material',
  subcontract: 'est_subcontract',
  equipment: 'est_equipment',
  other: 'est_other',
} as const satisfies Record<CostType, string>

/** The estimated labour hours of estimate lines; null when none of them has any. */
export function hoursFromItems(
  lines: readonly { est_hours?: unknown; labour_hrs_per_unit?: unknown; qty?: unknown }[],
): number | null {
  const positive = (value: unknown) => Math.max(0, numberOrZero(value))
  const hours = lines
    .map((line) => positive(line.est_hours) || positive(line.labour_hrs_per_unit) * positive(line.qty))
    .filter((lineHours) => lineHours > 0)
  return hours.length > 0 ? totalOf(hours, (lineHours) => lineHours) : null
}

/** The split of estimate lines by cost type. The caller attaches the type of each line's cost code first. */
export function splitFromItems(lines: readonly ClassifiableLine[]): CostBreakdown {
  const split = emptyBreakdown()
  for (const line of lines) addBreakdown(split, classifyLine(line))
  for (const type of COST_TYPES) split[type] = cents(split[type])
  return split
}

/** The split as a budget line holds it; null when the line was never split. */
export function resourceBudget(
  line: { [Column in (typeof EST_SPLIT_COLUMNS)[CostType] | 'est_split_at']?: unknown },
): CostBreakdown | null {
  const split = emptyBreakdown()
  for (const type of COST_TYPES) split[type] = cents(numberOrZero(line[EST_SPLIT_COLUMNS[type]]))
  return line.est_split_at || COST_TYPES.some((type) => split[type] > 0) ? split : null
}
