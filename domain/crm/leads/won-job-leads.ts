import { applyLeadStageChange } from '@/domain/crm/leads/lead-stage-change'
import { OPEN_BEHAVIOURS } from '@/domain/crm/pipelines/stage-vocabulary'
import type { DomainContext } from '@/domain/shared/context'
import { numberOrNull } from '@/domain/shared/numbers'
import { failureText } from '@/domain/shared/refusals'

/** The reason that stands on the timeline of each lead. */
export const JOB_WON_LEAD_BECAUSE = 'the job was marked won'

const MOST_LEADS = 20

export interface LeadsOfWonJob {
  won: string[]
  failed: { lead_id: string; error: string }[]
}

/**
 * Takes the win of a job to its leads that are still worked on. A job is won all the same when one of them can't be.
 */
export async function winLeadsOfWonJob(
  { db, emit = async () => {} }: Pick<DomainContext, 'db' | 'emit'>,
  { orgId, projectId }: { orgId: string; projectId: string },
): Promise<LeadsOfWonJob> {
  const result: LeadsOfWonJob = { won: [], failed: [] }
  try {
    const [leads, job] = await Promise.all([
      db
        .from('leads')
        .select('id')
        .eq('organisation_id', orgId)
        .eq('linked_project_id', projectId)
        .in('stage', OPEN_BEHAVIOURS)
        .order('created_at')
        .order('id')
        .limit(MOST_LEADS),
      db.from('projects').select('contract_sum').eq('organisation_id', orgId).eq('id', projectId).maybeSingle(),
    ])
    if (leads.error) throw new Error(leads.error.message)
    // Without the job's sum, a lead is won at its own quote.
    const sum = numberOrNull(job.data?.contract_sum)
    for (const { id } of leads.data ?? []) {
      const change = await applyLeadStageChange(
        { db, emit, onlyAmong: OPEN_BEHAVIOURS },
        {
          lead_id: id,
          organisation_id: orgId,
          new_stage: 'won',
          ...(sum !== null && sum > 0 && { latest_quote_value: sum }),
          skip_paperwork: true,
          because: JOB_WON_LEAD_BECAUSE,
        },
      )
      // Somebody has closed it just now, and it stays as it is.
      if (change.ok && change.unchanged) continue
      if (change.ok) result.won.push(id)
      else result.failed.push({ lead_id: id, error: change.error })
    }
  } catch (error) {
    console.warn(`[crm] winning the leads of job ${projectId} failed: ${failureText(error)}`)
  }
  return result
}
