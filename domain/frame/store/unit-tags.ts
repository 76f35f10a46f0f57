import type { Database } from '@/domain/shared/context'
import { pagedById } from '@/domain/shared/paged-reads'

/** Tags are never given twice, so units that were deleted count too. A taken tag is refused by the database. */
export async function nextUnitTag(db: Database, orgId: string, projectId: string): Promise<string> {
  const { data } = await pagedById(() =>
    db.from('joinery_units').select('unit_tag').eq('organisation_id', orgId).eq('project_id', projectId),
  )
  const last = (data ?? []).reduce(
    (most, { unit_tag }) => Math.max(most, Number(/^JU-(\d+)$/.exec(unit_tag)?.[1] ?? 0)),
    0,
  )
  return `JU-${String(last + 1).padStart(3, '0')}`
}
