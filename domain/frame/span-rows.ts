import type { SpanRuleRow } from '@/domain/frame/frame-settings'

/**
 * Which rows of a span table hold at a site: all that name no wind class, and those that name the site's.
 *
 * A certified design's fingerprint is taken of its brief with all these rows, by this program and by others, so the wind
 * class may not be one more field of a row. It stands under a symbol, which a copy of the row keeps and JSON leaves out.
 */

const WIND_CLASS = Symbol('wind class')

interface BoundRow extends SpanRuleRow {
  [WIND_CLASS]?: string
}

export function onlyInWindClass(row: SpanRuleRow, windClass: string | undefined): SpanRuleRow {
  const bound: BoundRow = { ...row, [WIND_CLASS]: windClass }
  return windClass ? bound : row
}

export const spanRowsAt = (windClass: string, rows: readonly SpanRuleRow[] | null | undefined): SpanRuleRow[] =>
  (rows ?? []).filter((row: BoundRow) => (row[WIND_CLASS] ?? windClass) === windClass)
