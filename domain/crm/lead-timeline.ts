import type { Database } from '@/domain/shared/context'
import type { ReadError } from '@/domain/shared/paged-reads'
import { surely } from '@/domain/shared/sure-writes'
import type { Tables } from '@/domain/shared/tables'

/** How far the clocks of this service and the database may be apart. */
const CLOCK_DIFFERENCE_MS = 60_000

/** Adds an entry to a lead's timeline, once, also when the line is cut. */
export function addToTimeline(db: Database, row: Tables['lead_activities']['Insert']) {
  const { id, lead_id, content } = row
  const since = new Date(Date.now() - CLOCK_DIFFERENCE_MS).toISOString()
  const entries = () => db.from('lead_activities').select('id')
  return surely<{ data: unknown; error: ReadError | null }>(
    () => db.from('lead_activities').insert(row),
    () => (id ? entries().eq('id', id) : entries().match({ lead_id, content }).gte('created_at', since)),
  )
}
