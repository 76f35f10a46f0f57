import {
  type BudgetLineCandidate,
  type BudgetLineMatch,
  type BudgetLineWanted,
  pickBudgetLine,
} from '@/domain/costing/budget-line-match'
import { decodedSectionKey } from '@/domain/estimates/section-names'
import type { Database } from '@/domain/shared/context'
import { pagedById, tryShapes } from '@/domain/shared/paged-reads'

/**
 * A job's cost budget: a line for each trade or estimate section, and further lines for risk and for variations. Here
 * its lines are read to find the one that an order belongs to; how they are matched stands in `budget-line-match.ts`.
 */

/** An order in one of these statuses is committed: its value counts against its budget line. */
export const COMMITTED_WO_STATUSES = ['issued', 'accepted', 'in_progress', 'completed'] as const

/** The lines of a job that an order can belong to. A budget that can't be read has none. */
export async function loadBudgetLineCandidates(db: Database, projectId: string): Promise<BudgetLineCandidate[]> {
  const shapes = ['id, trade, estimate_section_id, variation_id', 'id, trade']
  const { data, error } = await tryShapes<BudgetLineCandidate>(shapes, (columns) =>
    pagedById(() => db.from('budget_lines').select(columns).eq('project_id', projectId)),
  )
  if (error) console.error(`[budgetLink] budget_lines read failed: ${error.message}`)
  return error ? [] : data
}

/** The budget line of a job that fits an estimate section or the name of a section. */
export async function resolveBudgetLine(
  db: Database,
  projectId: string | null | undefined,
  wanted: BudgetLineWanted = {},
): Promise<BudgetLineMatch> {
  return pickBudgetLine(projectId ? await loadBudgetLineCandidates(db, projectId) : [], wanted)
}

/**
 * The id of the line that fits the name of a section; null when none does, or several. A section of the estimate has the
 * line that points at it; one that points at another section is not its, whatever that line is called.
 */
export async function findBudgetLineForSection(
  db: Database,
  projectId: string | null | undefined,
  sectionText: string | null | undefined,
): Promise<string | null> {
  const key = decodedSectionKey(sectionText)
  if (!projectId || !key) return null
  const [lines, sections] = await Promise.all([
    loadBudgetLineCandidates(db, projectId),
    pagedById(() => db.from('estimate_sections').select('id, name').eq('project_id', projectId)),
  ])
  // Unread, the sections decide nothing, and the name alone does.
  const section = sections.data?.find(({ name }) => decodedSectionKey(name) === key)
  if (!section) return pickBudgetLine(lines, { sectionText }).budget_line_id
  const others = new Set(sections.data?.flatMap(({ id }) => (id === section.id ? [] : id)))
  const free = lines.filter((line) => !others.has(line.estimate_section_id ?? ''))
  return pickBudgetLine(free, { estimateSectionId: section.id, sectionText }).budget_line_id
}
