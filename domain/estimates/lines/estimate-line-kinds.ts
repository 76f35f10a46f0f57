import { isMissingColumnError } from '@/domain/shared/missing-schema'
import { numberOrZero } from '@/domain/shared/numbers'
import type { ReadError } from '@/domain/shared/paged-reads'
import { cents } from '@/domain/shared/rounding'
import type { Row } from '@/domain/shared/tables'

/*
 * An estimate line is a priced item or a discount: money taken off the quote as a line of its own. A discount is
 * sell-side only, so whatever counts cost or scope leaves it out, and its money is never above zero, whatever sign
 * its stored rate or total has.
 */

export const ESTIMATE_LINE_KINDS = ['item', 'discount'] as const
export type EstimateLineKind = (typeof ESTIMATE_LINE_KINDS)[number]

export const ESTIMATE_LINE_KIND_LABELS: Record<EstimateLineKind, string> = { item: 'Item', discount: 'Discount' }

/** The columns of a discount line that hold its money. */
interface DiscountMoney {
  qty?: unknown
  rate?: unknown
  mat_rate?: unknown
  total?: unknown
}

/** A line without a kind was written before the column existed: it is an item. */
export function isDiscountLine(line: unknown): boolean {
  return typeof line === 'object' && line !== null && 'line_kind' in line && line.line_kind === 'discount'
}

/** What the line takes off the quote, as a negative number of dollars; 0 for an item. */
export function discountAmount(line: unknown): number {
  if (!isDiscountLine(line)) return 0
  const { qty, rate, mat_rate, total } = line as DiscountMoney
  const built = numberOrZero(qty) * numberOrZero(rate ?? mat_rate)
  return takenOff(built === 0 ? numberOrZero(total) : built)
}

const takenOff = (dollars: number): number => 0 - Math.abs(cents(dollars))

/** The columns that make a new line a discount; section, description and position are the caller's. */
export function discountLineFields(dollars: unknown) {
  return {
    line_kind: 'discount' as const,
    qty: 1,
    unit: 'item',
    rate: takenOff(numberOrZero(dollars)),
    mat_rate: null,
    labour_hrs: null,
    hr_rate: null,
    labour_rate: null,
    cost_type: null,
    is_provisional: false,
  }
}

/**
 * Reads estimate lines with their kind, and without it on a database that lacks the column. `run` performs the select
 * with the column list it is given, and may be called twice.
 */
export async function withLineKind<Line = Partial<Row<'estimate_items'>>>(
  run: (columns: string) => PromiseLike<{ data: unknown; error: ReadError | null }>,
  columns: string,
): Promise<{ data: Line[] | null; error: ReadError | null }> {
  const result = await run(`${columns}, line_kind`)
  const answer = isMissingColumnError(result.error, 'line_kind') ? await run(columns) : result
  return answer as { data: Line[] | null; error: ReadError | null }
}
