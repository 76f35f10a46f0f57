import { estimateLineCost } from '@/domain/estimates/lines/estimate-line-cost'
import { withLineKind } from '@/domain/estimates/lines/estimate-line-kinds'
import { type EstimateLine, isApprovedLine, sectionOfLine } from '@/domain/estimates/lines/estimate-records'
import { totalOf } from '@/domain/finance/totals'
import { isWonProjectStatus } from '@/domain/projects/won-statuses'
import type { Database } from '@/domain/shared/context'
import { formatNumber } from '@/domain/shared/locale'
import { type PagedQuery, pagedById, type ReadError } from '@/domain/shared/paged-reads'
import { cents } from '@/domain/shared/rounding'
import { counted, textOf } from '@/domain/shared/texts'

/*
 * A win fixes the estimate, and the budget is made of its approved lines alone. So before a job is won, its gate tells
 * which lines are still waiting for approval: their scope would be missing.
 */

export interface WinGate {
  /** False for a job that the firm doesn't have. */
  found: boolean
  allowed: boolean
  already_won: boolean
  pending_count: number
  /** What the pending lines cost, ex GST. */
  pending_value: number
  sections: string[]
  /** The first few, in the order of the estimate. */
  lines: { id: string; section: string; description: string; cost: number }[]
  /** Why the job can't be won yet. */
  message: string | null
}

const MOST_LINES = 5
const UNSECTIONED = 'Unsectioned'

type GateLine = EstimateLine & { id: string }

const OPEN: WinGate = {
  found: true,
  allowed: true,
  already_won: false,
  pending_count: 0,
  pending_value: 0,
  sections: [],
  lines: [],
  message: null,
}

export function winGateOf(estimateLines: readonly GateLine[]): WinGate {
  const place = (line: GateLine) => line.sort_order ?? Number.MAX_SAFE_INTEGER
  const pending = estimateLines
    .filter((line) => !line.is_excluded && !isApprovedLine(line))
    .sort((one, other) => place(one) - place(other))
    .map((line) => ({
      id: line.id,
      section: sectionOfLine(line) || UNSECTIONED,
      description: textOf(line.description),
      cost: cents(estimateLineCost(line)),
    }))
  if (pending.length === 0) return OPEN
  const value = totalOf(pending, (line) => line.cost)
  const sections = [...new Set(pending.map((line) => line.section))]
  const waiting = `${counted(pending.length, 'estimate line')} still pending approval (${sections.join(', ')})`
  return {
    ...OPEN,
    allowed: false,
    pending_count: pending.length,
    pending_value: value,
    sections,
    lines: pending.slice(0, MOST_LINES),
    message: `${waiting}, worth $${formatNumber(value, 0, 2)} ex GST. Approve or exclude them before the job is won.`,
  }
}

const LINE_COLUMNS =
  'id, section, description, sort_order, is_excluded, approval_status, total_direct_cost, mat_amount, labour_amount, ' +
  'qty, mat_rate, rate, labour_hrs, hr_rate, labour_rate, total'

export async function loadWinGate(
  db: Database,
  { orgId, projectId }: { orgId: string; projectId: string },
): Promise<WinGate> {
  const project = await db
    .from('projects')
    .select('status')
    .eq('id', projectId)
    .eq('organisation_id', orgId)
    .maybeSingle()
  if (project.error) console.error(`[winGate] project read failed: ${project.error.message}`)
  if (!project.data) return { ...OPEN, found: false, allowed: false }
  if (isWonProjectStatus(project.data.status)) return { ...OPEN, already_won: true }

  const { data, error } = await withLineKind<GateLine>(
    (columns) =>
      pagedById(
        () => db.from('estimate_items').select(columns).eq('project_id', projectId) as unknown as PagedQuery<GateLine>,
      ) as PromiseLike<{ data: GateLine[] | null; error: ReadError | null }>,
    LINE_COLUMNS,
  )
  // Nobody is held back by a read that fails.
  if (error) console.error(`[winGate] estimate read failed: ${error.message}`)
  return error ? OPEN : winGateOf(data ?? [])
}
