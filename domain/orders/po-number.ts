import type { Database } from '@/domain/shared/context'
import { pagedById } from '@/domain/shared/paged-reads'
import { surely } from '@/domain/shared/sure-writes'

const HIGHEST_NUMBER = /^PO-.*-(\d{1,9})$/

/** The number of a job's next purchase order: "PO-1042-007". Never throws. */
export async function generatePoNumber(
  db: Database,
  projectId: string,
  projectNumber: string | null | undefined,
): Promise<string> {
  const number = (await numberFromSeries(db, projectId)) ?? (await highestNumber(db, projectId)) + 1
  return `PO-${projectNumber || projectId.slice(0, 8)}-${String(number).padStart(3, '0')}`
}

async function numberFromSeries(db: Database, projectId: string): Promise<number | null> {
  try {
    // A number whose answer was lost stays unused. The highest one plus 1 could be somebody else's at this moment.
    const { data, error } = await surely(() => db.rpc('next_project_number', { p_project: projectId, p_kind: 'po' }))
    return !error && Number.isFinite(data) ? data : null
  } catch {
    return null // a client that can't call procedures
  }
}

/** Orders may have been deleted, so their count would give a number twice. */
async function highestNumber(db: Database, projectId: string): Promise<number> {
  try {
    const { data } = await pagedById(() => db.from('work_orders').select('po_number').eq('project_id', projectId))
    const numbers = (data ?? []).map(({ po_number }) => Number(HIGHEST_NUMBER.exec(po_number ?? '')?.[1] ?? 0))
    return numbers.reduce((highest, number) => Math.max(highest, number), 0)
  } catch {
    return 0
  }
}
