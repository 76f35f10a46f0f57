/**
 * All of leads, pipelines and sales figures, for screens, `client/` and `backend/`. A file in `domain/` imports the file
 * it needs.
 */

export { isLeadStage, LEAD_STAGES, type LeadStage, LOST_REASONS, type LostReason } from '@/domain/crm/lead-stages'
export {
  BUILTIN_PIPELINE_ID,
  boardStages,
  builtInPipeline,
  closedStages,
  defaultPipeline,
  isBuiltInId,
  type LeadPosition,
  leadCountsInForecast,
  leadStageName,
  livePipelines,
  liveStages,
  matchPipeline,
  matchPipelineStage,
  nearestStageFor,
  neighbourStage,
  type Pipeline,
  type PipelineStage,
  pipelineOfLead,
  salesPipeline,
  stageOfLead,
  stageRottingLimit,
} from '@/domain/crm/pipeline-stages'
export {
  BEHAVES_LIKE,
  builtInStageName,
  funnelStep,
  isOpenBehaviour,
  NOT_CLOSED_BEHAVIOURS,
  OPEN_BEHAVIOURS,
  type OpenBehaviour,
  ROTTING_DAYS,
  STAGE_COLOUR_LABELS,
  STAGE_COLOURS,
  STAGE_PHASES,
  STAGE_ROLES,
  type StageColour,
  type StageKind,
  type StagePhase,
  type StageRole,
  type StageSwitches,
  type SwitchedStage,
  stageSwitches,
} from '@/domain/crm/stage-vocabulary'
