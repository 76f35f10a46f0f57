import { reconcilableLines } from '@/domain/costing/budget-adjustments'
import {
  addBreakdown,
  breakdownTotal,
  type ClassifiableLine,
  COST_TYPES,
  type CostBreakdown,
  type CostType,
  classifyLine,
  emptyBreakdown,
} from '@/domain/costing/cost-types'
import { isDiscountLine } from '@/domain/estimates/estimate-line-kinds'
import { isApprovedLine } from '@/domain/estimates/estimate-records'
import { bareSectionKey } from '@/domain/estimates/section-names'
import { numberOrZero, sum } from '@/domain/shared/numbers'
import { cents } from '@/domain/shared/rounding'

export { bareSectionKey } from '@/domain/estimates/section-names'

/**
 * What the estimate priced on a budget line, by cost type. The estimate lines of the line's section or trade fall on it,
 * and approved variations come on top, so that money spent on labour is held against the labour that was priced.
 */

/** An estimate line with the type of its cost code: embedded, or attached from a read of its own. */
export interface EstimateCostLine extends ClassifiableLine {
  id: string
  description?: string | null
  section?: string | null
  line_kind?: string | null
  approval_status?: string | null
  cost_code_id?: string | null
  cost_codes?: { cost_type?: string | null } | null
  code_cost_type?: string | null
}

export interface CostSection {
  id: string
  section_number?: number | string | null
  name?: string | null
}

export interface SplitBudgetLine {
  estimate_section_id?: string | null
  trade?: string | null
}

/** An estimate line on a budget line; without an id, the approved variations on it. */
export interface SplitItem {
  id: string | null
  description: string
  total: number
  byType: CostBreakdown
}

export interface EstimateSplit {
  byType: CostBreakdown
  total: number
  /** How many entries `matched` has. */
  items: number
  matched: SplitItem[]
}

export function breakdownOf(amountOf: (type: CostType) => number): CostBreakdown {
  const breakdown = emptyBreakdown()
  for (const type of COST_TYPES) breakdown[type] = amountOf(type)
  return breakdown
}

export const roundedBreakdown = (breakdown: CostBreakdown): CostBreakdown =>
  breakdownOf((type) => cents(breakdown[type]))

/** For sums that go on; `breakdownTotal` is in whole cents. */
export const unroundedTotal = (breakdown: CostBreakdown): number =>
  COST_TYPES.reduce((total, type) => total + breakdown[type], 0)

export const codeCostType = (line: EstimateCostLine): string | null =>
  line.code_cost_type ?? line.cost_codes?.cost_type ?? null

function sectionKeysOf(line: SplitBudgetLine, sections: ReadonlyMap<string, CostSection>): Set<string> {
  const section = line.estimate_section_id ? sections.get(line.estimate_section_id) : undefined
  const names = section ? [`${section.section_number ?? ''}. ${section.name ?? ''}`, section.name] : []
  return new Set(names.map(bareSectionKey))
}

/** A budget line as far as it tells which part of its section it stands for. */
export interface SectionBudget {
  id: string
  estimate_section_id?: string | null
  estimated_cost?: unknown
  kind?: string | null
  variation_id?: string | null
}

/**
 * How much of its estimate section falls on a budget line, from 0 to 1. Sections that are merged after the job was won
 * leave several budget lines for one section: each has its part by its budget, or the section would count for each.
 */
export function shareOfSection(line: { id: string }, budgetLines: readonly SectionBudget[]): number {
  const sectionId = budgetLines.find(({ id }) => id === line.id)?.estimate_section_id
  const standing = reconcilableLines(budgetLines).filter(
    (other) => sectionId && other.estimate_section_id === sectionId,
  )
  const own = standing.find(({ id }) => id === line.id)
  if (!own || standing.length === 1) return 1
  const budgetOf = (other: SectionBudget) => Math.max(0, numberOrZero(other.estimated_cost))
  const total = sum(standing.map(budgetOf))
  return total > 0 ? budgetOf(own) / total : 1 / standing.length
}

function splitItemOf(line: EstimateCostLine, share: number): { exact: CostBreakdown; item: SplitItem } {
  const whole = classifyLine({ ...line, code_cost_type: codeCostType(line) })
  const exact = breakdownOf((type) => whole[type] * share)
  const description = line.description?.trim() || '(untitled line)'
  return { exact, item: { id: line.id, description, total: breakdownTotal(exact), byType: roundedBreakdown(exact) } }
}

/**
 * Splits one budget line after another: the estimate is sorted by section once for all of them. `share` is the line's
 * `shareOfSection`.
 */
export function estimateSplitter(
  lines: readonly EstimateCostLine[],
  sections: readonly CostSection[] = [],
): (line: SplitBudgetLine, share?: number) => EstimateSplit | null {
  const sectionById = new Map(sections.map((section) => [section.id, section]))
  const bySection = new Map<string, { line: EstimateCostLine; position: number }[]>()
  for (const [position, line] of lines.entries()) {
    if (line.is_excluded || isDiscountLine(line) || !isApprovedLine(line)) continue
    const key = bareSectionKey(line.section)
    const group = bySection.get(key)
    if (group) group.push({ line, position })
    else bySection.set(key, [{ line, position }])
  }
  return (budgetLine, share = 1) => {
    const ofSection = sectionKeysOf(budgetLine, sectionById)
    const keys = new Set([...ofSection, bareSectionKey(budgetLine.trade)])
    keys.delete('')
    const found = [...keys].flatMap((key) => {
      const part = ofSection.has(key) ? share : 1
      return part > 0 ? (bySection.get(key) ?? []).map((entry) => ({ ...entry, part })) : []
    })
    if (found.length === 0) return null
    found.sort((one, other) => one.position - other.position)
    const total = emptyBreakdown()
    const matched = found.map(({ line, part }) => {
      const { exact, item } = splitItemOf(line, part)
      addBreakdown(total, exact)
      return item
    })
    return { byType: roundedBreakdown(total), total: breakdownTotal(total), items: matched.length, matched }
  }
}

/** Null when nothing of the estimate falls on the budget line. For many budget lines use `estimateSplitter`. */
export const estimateSplitForLine = (
  budgetLine: SplitBudgetLine,
  lines: readonly EstimateCostLine[],
  sections: readonly CostSection[] = [],
  share?: number,
): EstimateSplit | null => estimateSplitter(lines, sections)(budgetLine, share)

/** The split with the money of approved variations, which may be below 0: a variation can move money off a line. */
export function withVariations(
  split: EstimateSplit | null,
  variations: Partial<CostBreakdown> | null | undefined,
): EstimateSplit | null {
  const added = { ...emptyBreakdown(), ...variations }
  const total = breakdownTotal(added)
  if (total === 0) return split
  const byType = roundedBreakdown(addBreakdown({ ...added }, split?.byType ?? emptyBreakdown()))
  const description = 'Approved variations on this line'
  const item: SplitItem = { id: null, description, total, byType: roundedBreakdown(added) }
  const matched = [...(split?.matched ?? []), item]
  return { byType, total: cents((split?.total ?? 0) + total), items: matched.length, matched }
}

export const budgetByTypeForLine = (
  budgetLine: SplitBudgetLine,
  lines: readonly EstimateCostLine[],
  sections?: readonly CostSection[],
  variations?: Partial<CostBreakdown> | null,
  share?: number,
): EstimateSplit | null => withVariations(estimateSplitForLine(budgetLine, lines, sections, share), variations)

function byItemId<Value>(split: EstimateSplit | null | undefined, read: (item: SplitItem) => Value) {
  const values = new Map<string, Value>()
  for (const item of split?.matched ?? []) if (item.id !== null) values.set(item.id, read(item))
  return values
}

export const itemBreakdownsOf = (split: EstimateSplit | null | undefined): Map<string, CostBreakdown> =>
  byItemId(split, (item) => item.byType)

export const itemTotalsOf = (split: EstimateSplit | null | undefined): Map<string, number> =>
  byItemId(split, (item) => item.total)
