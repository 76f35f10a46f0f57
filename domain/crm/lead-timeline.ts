import type { Database } from '@/domain/shared/context'
import type { ReadError } from '@/domain/shared/paged-reads'
import { surely } from '@/domain/shared/sure-writes'
import type { Tables } from '@/domain/shared/tables'
import { newId } from '@/domain/shared/tokens'

/** Adds an entry to a lead's timeline, once, also when the line is cut. */
export function addToTimeline(db: Database, row: Tables['lead_activities']['Insert']) {
  const entry = { ...row, id: row.id ?? newId() }
  return surely<{ data: unknown; error: ReadError | null }>(
    () => db.from('lead_activities').insert(entry),
    () => db.from('lead_activities').select('id').eq('id', entry.id),
  )
}
