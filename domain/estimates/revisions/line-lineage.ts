import { type MatchableLine, matchLines } from '@/domain/estimates/comparison/line-matching'
import { newId } from '@/domain/shared/tokens'

/** The id by which a line is known in every later version of its estimate. */
export const newLineageId = (): string => newId()

const isLineageId = (value: unknown): value is string => typeof value === 'string' && value !== ''

/**
 * Gives ids to rows that replace an estimate's rows: each line that goes on keeps its lineage id, the others get a
 * fresh one. Writes onto the new rows. An estimate whose rows know no lineage yet is left as it is.
 */
export function carryLineage<Line extends MatchableLine>(
  previous: readonly MatchableLine[] | null | undefined,
  rows: Line[],
): { rows: Line[]; carried: number } {
  if (!previous?.some((line) => 'lineage_id' in line)) return { rows, carried: 0 }

  const withoutIds = (line: MatchableLine): MatchableLine => ({ ...line, id: null, lineage_id: null })
  const carried = new Set<string>()
  for (const { a, b } of matchLines(previous.map(withoutIds), rows.map(withoutIds)).pairs) {
    const lineage = previous[a]?.lineage_id
    const row = rows[b]
    if (!row || !isLineageId(lineage) || carried.has(lineage)) continue
    row.lineage_id = lineage
    carried.add(lineage)
  }
  for (const row of rows) {
    if (!isLineageId(row.lineage_id)) row.lineage_id = newLineageId()
  }
  return { rows, carried: carried.size }
}
