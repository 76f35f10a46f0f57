import { liveStages, type Pipeline, type PipelineStage, stageOfLead } from '@/domain/crm/pipeline-stages'
import type { Database } from '@/domain/shared/context'
import type { ReadError } from '@/domain/shared/paged-reads'
import { surely } from '@/domain/shared/sure-writes'

/**
 * The leads that stand on a stage, as the database finds them. Not every lead names its stage: those from before the
 * firm had stages of its own, or whose stage was archived, stand where `stageOfLead` puts them, by their behaviour. They
 * are counted and moved with the others, or the next change would leave them in no column.
 */

export interface PipelinePlace {
  orgId: string
  pipeline: Pipeline
  /** The default pipeline also has the leads that name no pipeline in use. */
  isDefault: boolean
  otherPipelineIds: readonly string[]
  /** Stages that were added to the pipeline since it was read. */
  newStageIds?: readonly string[]
}

/** A condition of the database client: the leads that name the stage, and those that are there by their behaviour. */
function standingOn(stage: PipelineStage, place: PipelinePlace): string {
  const { pipeline, isDefault, otherPipelineIds, newStageIds = [] } = place
  const named = `pipeline_stage_id.eq.${stage.id}`
  if (stageOfLead({ stage: stage.behaves_like }, pipeline)?.id !== stage.id) return named
  const stageIds = [...liveStages(pipeline).map(({ id }) => id), ...newStageIds]
  const conditions = [
    `stage.eq.${stage.behaves_like}`,
    `or(pipeline_stage_id.is.null,pipeline_stage_id.not.in.(${stageIds}))`,
  ]
  if (!isDefault) conditions.push(`pipeline_id.eq.${pipeline.id}`)
  else if (otherPipelineIds.length > 0) {
    conditions.push(`or(pipeline_id.is.null,pipeline_id.not.in.(${otherPipelineIds}))`)
  }
  return `${named},and(${conditions})`
}

type Counted = { count: number; error: null } | { count: null; error: ReadError }

/** Counted by the database: a list of them would end at 1000. */
export async function countLeadsOn(db: Database, stage: PipelineStage, place: PipelinePlace): Promise<Counted> {
  const { count, error } = await db
    .from('leads')
    .select('id', { count: 'exact' })
    .eq('organisation_id', place.orgId)
    .or(standingOn(stage, place))
    .limit(1) // a request for the count alone would bring no reason when it fails
  return error ? { count: null, error } : { count: count ?? 0, error: null }
}

/** Puts them on another stage, and gives them its behaviour. */
export async function moveLeadsOff(
  db: Database,
  stage: PipelineStage,
  place: PipelinePlace,
  target: { id: string; behaves_like: string },
): Promise<ReadError | null> {
  const { error } = await surely(() =>
    db
      .from('leads')
      .update({ pipeline_stage_id: target.id, stage: target.behaves_like })
      .eq('organisation_id', place.orgId)
      .or(standingOn(stage, place)),
  )
  return error
}
