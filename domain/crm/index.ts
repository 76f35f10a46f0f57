/**
 * All of leads, pipelines and sales figures, for screens, `client/` and `backend/`. A file in `domain/` imports the
 * file it needs.
 */

export {
  type AppliedValues,
  applyCustomFieldValues,
  type CoercedValue,
  coerceFieldValue,
  type FieldValues,
  formatFieldValue,
  missingRequiredLeadFields,
  readableFieldValues,
} from '@/domain/crm/custom-field-values'
export {
  CUSTOM_FIELD_TYPE_META,
  CUSTOM_FIELD_TYPES,
  type CustomField,
  type CustomFieldType,
  type FieldOption,
  fieldKeyFromLabel,
  fieldsForPipeline,
  MAX_CUSTOM_FIELDS,
  MAX_FIELD_OPTIONS,
  normaliseOptions,
  type ProposedField,
  validateFieldDraft,
} from '@/domain/crm/custom-fields'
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
export { PIPELINE_TEMPLATES, type PipelineTemplate } from '@/domain/crm/pipeline-template-data'
export {
  type CatalogueEntry,
  pipelineTemplate,
  quoteDueLabel,
  templateCatalogue,
} from '@/domain/crm/pipeline-templates'
export {
  MAX_OPEN_STAGES,
  MAX_PIPELINES,
  normaliseStages,
  type ProposedStage,
  STAGE_PRESETS,
  type StagePreset,
  type StageToStore,
  stageOrderWarnings,
  stagePreset,
  validateStages,
} from '@/domain/crm/stage-list'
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
