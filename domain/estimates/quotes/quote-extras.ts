import { withLineKind } from '@/domain/estimates/lines/estimate-line-kinds'
import type { EstimateLine } from '@/domain/estimates/lines/estimate-records'
import { isMissingColumnError } from '@/domain/shared/missing-schema'
import { cutText, oneLine } from '@/domain/shared/texts'

/*
 * An estimate line may belong to an optional extra, such as "Solar panels". The quote names the extra with its price
 * and gives a price without it. Lines with the same label make one extra.
 */

export const QUOTE_EXTRA_MAX = 160

export const normaliseQuoteExtra = (value: unknown): string | null =>
  cutText(oneLine(value), QUOTE_EXTRA_MAX).trimEnd() || null

export const quoteExtraKey = (label: string): string => oneLine(label).toLowerCase()

/**
 * Reads estimate lines with their extra and their kind, and without what the database lacks. `run` may be called often.
 */
export async function withQuoteExtra<Line = EstimateLine>(
  run: Parameters<typeof withLineKind>[0],
  columns: string,
): ReturnType<typeof withLineKind<Line>> {
  const result = await withLineKind<Line>(run, `${columns}, quote_extra`)
  return isMissingColumnError(result.error, 'quote_extra') ? withLineKind<Line>(run, columns) : result
}
