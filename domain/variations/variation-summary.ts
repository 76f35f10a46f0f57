import { standardRate } from '@/domain/finance/tax/tax'
import { formatNumber } from '@/domain/shared/locale'
import { numberOrZero, sum } from '@/domain/shared/numbers'
import { textOf } from '@/domain/shared/texts'
import {
  type EstimateChange,
  type LineSnapshot,
  type PricingContext,
  type VariationLine,
  variationLinesForChange,
} from '@/domain/variations/estimate-variation-lines'
import type { VariationCostSplit } from '@/domain/variations/plan-variation-lines'
import { blendedMarginPct, variationCents } from '@/domain/variations/variation-money'

/*
 * Changes to an estimate become a client variation: its money, its title, a description that a person can read, and its
 * lines as they are stored. As long as it is a draft, it takes further changes. Money is in dollars ex GST unless its
 * name says otherwise.
 */

export interface VariationSummary {
  cost_ex_gst: number
  sell_ex_gst: number
  gst_rate: number
  gst: number
  sell_inc_gst: number
  cost_inc_gst: number
  split: VariationCostSplit
  margin_pct: number
  /** The one section, and the one supplier, of all lines. */
  linked_scope_section: string | null
  supply_by: string | null
  /** True when no line moves any money. */
  empty: boolean
}

export interface VariationProposal extends VariationSummary {
  lines: VariationLine[]
  title: string
  description: string
}

/** Who bears the cost of a line. The subcontractor does, unless the line says that somebody else supplies it. */
export function splitForLine({ supply_by, cost_split }: VariationLine): VariationCostSplit {
  const { material, labour } = cost_split
  switch (supply_by) {
    case 'in_house':
      return { labour_cost: labour, materials_cost: material, subcontractor_cost: 0 }
    case 'builder':
    case 'client':
      return { labour_cost: 0, materials_cost: material, subcontractor_cost: labour }
    default:
      return { labour_cost: 0, materials_cost: 0, subcontractor_cost: material + labour }
  }
}

export function summariseVariationLines(lines: readonly VariationLine[], gstRate?: number | null): VariationSummary {
  const rate = gstRate ?? standardRate()
  const total = (amounts: readonly number[]) => variationCents(sum(amounts))
  const cost = total(lines.map((line) => line.cost_ex_gst))
  const sell = total(lines.map((line) => line.sell_ex_gst))
  const gst = variationCents(sell * rate)
  const splits = lines.map(splitForLine)
  const isOfDiscount = (line: VariationLine) => line.before?.discount || line.after?.discount
  const onlyMargins = lines.every((line) => line.kind === 'margin')
  return {
    cost_ex_gst: cost,
    sell_ex_gst: sell,
    gst_rate: rate,
    gst,
    sell_inc_gst: variationCents(sell + gst),
    cost_inc_gst: variationCents(cost + variationCents(cost * rate)),
    split: {
      labour_cost: total(splits.map((split) => split.labour_cost)),
      materials_cost: total(splits.map((split) => split.materials_cost)),
      subcontractor_cost: total(splits.map((split) => split.subcontractor_cost)),
    },
    margin_pct: blendedMarginPct(cost, sell),
    linked_scope_section: onlySection(lines.filter((line) => !isOfDiscount(line))),
    supply_by: onlyMargins ? null : onlyOne(lines.map((line) => line.supply_by || 'subcontractor')),
    empty: lines.every((line) => line.cost_ex_gst === 0 && line.sell_ex_gst === 0),
  }
}

function onlyOne(texts: readonly string[]): string | null {
  const [one, ...others] = new Set(texts)
  return one !== undefined && others.length === 0 ? one : null
}

/** Lines without a section don't count. */
const onlySection = (lines: readonly VariationLine[]): string | null =>
  onlyOne(lines.map((line) => line.section).filter(Boolean))

/** Job costing reads stored lines: one that removes an estimate line takes it out of the scope still to be bought. */
export const storedVariationLine = ({ note, before, after, ...line }: VariationLine) => ({
  ...line,
  before: before && storedSnapshot(before),
  after: after && storedSnapshot(after),
})

const storedSnapshot = ({ material, labour, discount, ...snapshot }: LineSnapshot) => snapshot

export const describeVariationLines = (lines: readonly VariationLine[]): string =>
  lines.map((line) => `• ${whatChanges(line)} ${moneyOf(line)}`).join('\n')

function whatChanges(line: VariationLine): string {
  const name = `${line.section ? `${line.section} — ` : ''}${line.description}`
  switch (line.kind) {
    case 'add': {
      const qty = line.after?.qty ?? null
      return `Add: ${name}${qty === null ? '' : ` (${`${qty} ${line.after?.unit ?? ''}`.trim()})`}`
    }
    case 'remove':
      return `Remove: ${name}`
    case 'margin':
      return line.description
    default: {
      const changes = line.changes.map(
        ({ label, before, after }) => `${label.toLowerCase()} ${before ?? '—'} → ${after ?? '—'}`,
      )
      return `Change: ${name}${changes.length > 0 ? ` (${changes.join(', ')})` : ''}`
    }
  }
}

const moneyOf = ({ sell_ex_gst: sell }: VariationLine): string =>
  `${sell < 0 ? '-' : '+'}$${formatNumber(Math.abs(variationCents(sell)), 2)} ex GST`

export function proposeVariationFromEstimate(
  changes: readonly EstimateChange[],
  context: PricingContext,
): VariationProposal {
  const lines = changes.flatMap((change) => variationLinesForChange(change, context))
  return {
    lines,
    ...summariseVariationLines(lines, context.gstRate),
    title: titleOf(lines),
    description: describeVariationLines(lines),
  }
}

function titleOf(lines: readonly VariationLine[]): string {
  const [line, ...others] = lines
  if (!line) return 'Estimate change'
  if (others.length > 0) {
    const section = onlySection(lines)
    return section ? `${section} changes` : `Estimate changes (${lines.length} lines)`
  }
  const name = line.description || 'line'
  switch (line.kind) {
    case 'add':
      return `Add ${name}`
    case 'remove':
      return `Delete ${name}`
    case 'margin':
      return `Margin change — ${line.section}`
    default:
      return `Change to ${name}`
  }
}

/** The columns for the variation's row. The total is the sell price. */
export const variationMoneyFields = ({ split, cost_ex_gst, sell_ex_gst }: VariationSummary) => ({
  ...split,
  margin_pct: blendedMarginPct(cost_ex_gst, sell_ex_gst),
  total_cost: sell_ex_gst,
})

interface DraftVariation extends Partial<Record<keyof VariationCostSplit | 'total_cost', unknown>> {
  description?: string | null
  estimate_lines?: unknown
}

/** The new values of a draft's row, once it has taken further changes. */
export function mergeIntoDraftVariation(draft: DraftVariation, proposal: VariationProposal) {
  const added = (column: keyof VariationCostSplit) =>
    variationCents(numberOrZero(draft[column]) + proposal.split[column])
  const split: VariationCostSplit = {
    labour_cost: added('labour_cost'),
    materials_cost: added('materials_cost'),
    subcontractor_cost: added('subcontractor_cost'),
  }
  const cost = variationCents(sum(Object.values(split)))
  const total = variationCents(numberOrZero(draft.total_cost) + proposal.sell_ex_gst)
  const stored: unknown[] = Array.isArray(draft.estimate_lines) ? draft.estimate_lines : []
  return {
    ...split,
    margin_pct: blendedMarginPct(cost, total),
    total_cost: total,
    description: [textOf(draft.description), proposal.description].filter(Boolean).join('\n'),
    estimate_lines: [...stored, ...proposal.lines.map(storedVariationLine)],
  }
}
