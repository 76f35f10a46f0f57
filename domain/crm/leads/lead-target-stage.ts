import type { LeadStageChangeInput, TargetStage } from '@/domain/crm/leads/lead-stage-plan'
import type { Database } from '@/domain/shared/context'
import { isMissingTableError } from '@/domain/shared/missing-schema'
import type { ReadError } from '@/domain/shared/paged-reads'
import { type Refusal, refuse } from '@/domain/shared/refusals'
import type { Row } from '@/domain/shared/tables'

/* The firm's own stage that a lead moves to: the one that somebody chose, or one that behaves as it should. */

const STAGE_COLUMNS = 'id, name, behaves_like, pipeline_id, probability_pct, organisation_id, archived_at, position'
const NEWER_COLUMNS = /phase|ends_relationship/

type StageRow = TargetStage & { archived_at: string | null }

/** The database's code when a lead is put on a stage that was removed since it was read. */
export const STAGE_IS_REMOVED = '55000'

const NO_OWN_STAGES = 'Stages of your own are not set up on this database yet.'
export const UNKNOWN_STAGE = "That stage is not one of this business's (or it was removed)."

const lacksStageTable = (error: ReadError | null): boolean =>
  isMissingTableError(error) || (error?.message.includes('crm_pipeline_stages') ?? false)

/** An older database lacks the newer columns, and is read without them. */
async function readStages(read: (shape: string) => PromiseLike<{ data: unknown; error: ReadError | null }>) {
  let { data, error } = await read(`${STAGE_COLUMNS}, phase, ends_relationship`)
  if (error && NEWER_COLUMNS.test(error.message)) ({ data, error } = await read(STAGE_COLUMNS))
  return { stages: error ? [] : ((data ?? []) as StageRow[]), error }
}

/** Finds the named stage that a lead moves to. Null where it just takes the built-in stage. */
export async function findTarget(
  db: Database,
  lead: Pick<Row<'leads'>, 'organisation_id' | 'pipeline_id'>,
  { pipeline_stage_id: stageId, new_stage: behaviour }: Pick<LeadStageChangeInput, 'pipeline_stage_id' | 'new_stage'>,
): Promise<TargetStage | Refusal | null> {
  const select = (shape: string) =>
    db.from('crm_pipeline_stages').select(shape).eq('organisation_id', lead.organisation_id)
  if (stageId) {
    const { stages, error } = await readStages((shape) => select(shape).eq('id', stageId))
    if (lacksStageTable(error)) return refuse(404, NO_OWN_STAGES)
    const stage = stages[0]
    return stage && !stage.archived_at ? stage : refuse(404, UNKNOWN_STAGE)
  }
  const { pipeline_id: pipelineId } = lead
  if (!pipelineId || !behaviour) return null
  const { stages } = await readStages((shape) =>
    select(shape).eq('pipeline_id', pipelineId).eq('behaves_like', behaviour).order('position'),
  )
  const live = stages.filter((stage) => !stage.archived_at)
  return live.find(({ phase }) => phase !== 'before') ?? live[0] ?? null
}
