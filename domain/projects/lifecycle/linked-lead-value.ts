import { estimateTotalsForProject } from '@/domain/estimates/lines/estimate-totals'
import type { Database } from '@/domain/shared/context'

/**
 * Keeps the value of the open leads of a job at what its estimate sells for, ex GST. An estimate without approved lines
 * isn't priced yet and changes nothing. Gives the leads that were written.
 */
export async function syncLinkedLeadValue(
  db: Database,
  { orgId, projectId }: { orgId: string; projectId: string },
): Promise<string[]> {
  const { lines, sell_ex_gst } = await estimateTotalsForProject(db, projectId, { approvedOnly: true })
  if (lines === 0) return []
  const { data, error } = await db
    .from('leads')
    .update({ contract_value_estimate: sell_ex_gst })
    .eq('organisation_id', orgId)
    .eq('linked_project_id', projectId)
    .not('stage', 'in', '(won,lost)')
    .select('id')
  if (error) console.error(`[leadValue] leads of job ${projectId} not updated: ${error.message}`)
  return data?.map((lead) => lead.id) ?? []
}
