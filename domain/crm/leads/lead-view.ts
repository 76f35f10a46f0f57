import { isLeadStage, type LeadStage } from '@/domain/crm/pipelines/lead-stages'
import type { PipelineSetup } from '@/domain/crm/pipelines/pipeline-setup'
import {
  builtInPipeline,
  type LeadPosition,
  leadStageName,
  type Pipeline,
  type PipelineStage,
  pipelineOfLead,
  stageOfLead,
} from '@/domain/crm/pipelines/pipeline-stages'
import {
  OPEN_BEHAVIOURS,
  type OpenBehaviour,
  STAGE_COLOURS,
  type StageColour,
} from '@/domain/crm/pipelines/stage-vocabulary'
import { isOneOf } from '@/domain/shared/lists'
import type { Row } from '@/domain/shared/tables'

/** A lead as the screens see it, with the names that go with it. */
export interface LeadView
  extends Pick<
    Row<'leads'>,
    | 'id'
    | 'title'
    | 'stage'
    | 'created_at'
    | 'updated_at'
    | 'pipeline_id'
    | 'pipeline_stage_id'
    | 'contract_value_estimate'
    | 'probability_pct'
    | 'expected_duration_weeks'
    | 'follow_up_date'
    | 'expected_close_date'
    | 'score_band'
    | 'notes'
    | 'source'
    | 'project_type'
    | 'quote_due_at'
    | 'expected_start_on'
    | 'estimator_id'
  > {
  company_name: string | null
  contact_name: string | null
  contact_phone: string | null
  contact_email: string | null
  custom_fields: Record<string, unknown>
  project_id: string | null
}

/** The stages in which a lead is still being worked, in the order of the pipeline. */
export const OPEN_STAGES = OPEN_BEHAVIOURS
export type OpenStage = OpenBehaviour

/** Shorter than the names of the built-in stages, for a phone. */
export const STAGE_LABEL: Readonly<Record<LeadStage, string> & Partial<Record<string, string>>> = {
  enquiry: 'Enquiry',
  site_visit: 'Site visit',
  estimating: 'Estimating',
  quote_submitted: 'Quoted',
  negotiation: 'Negotiation',
  won: 'Won',
  lost: 'Lost',
  on_hold: 'On hold',
}

/** The tones of the kit, by name. */
export type StageTone = 'blue' | 'amber' | 'orange' | 'success' | 'red' | 'neutral'

export const STAGE_TONE: Readonly<Record<LeadStage, StageTone>> = {
  enquiry: 'blue',
  site_visit: 'blue',
  estimating: 'amber',
  quote_submitted: 'amber',
  negotiation: 'orange',
  won: 'success',
  lost: 'red',
  on_hold: 'neutral',
}

const STAGE_COLOUR_TONE: Readonly<Record<StageColour, StageTone>> = {
  slate: 'neutral',
  gray: 'neutral',
  blue: 'blue',
  aqua: 'blue',
  violet: 'blue',
  yellow: 'amber',
  orange: 'orange',
  magenta: 'red',
  red: 'red',
  green: 'success',
}

/** The firm's own colour of the stage. A win is green and a loss red whatever was chosen. */
export function stageTone(stage: Pick<PipelineStage, 'behaves_like' | 'colour'> | null, builtIn: string): StageTone {
  if (!stage) return isLeadStage(builtIn) ? STAGE_TONE[builtIn] : 'neutral'
  if (stage.behaves_like === 'won') return 'success'
  if (stage.behaves_like === 'lost') return 'red'
  return isOneOf(STAGE_COLOURS, stage.colour) ? STAGE_COLOUR_TONE[stage.colour] : 'neutral'
}

export interface LeadPlace {
  pipeline: Pipeline | null
  stage: PipelineStage | null
  stageName: string
  tone: StageTone
}

/** The place of a lead, as a screen shows it. */
export function viewOf(lead: LeadPosition, setup: Pick<PipelineSetup, 'pipelines'> | null | undefined): LeadPlace {
  const pipelines = setup?.pipelines ?? [builtInPipeline()]
  const pipeline = pipelineOfLead(lead, pipelines)
  const stage = stageOfLead(lead, pipeline)
  const stageName = stage?.name || leadStageName(lead, pipelines) || STAGE_LABEL[lead.stage] || lead.stage
  return { pipeline, stage, stageName, tone: stageTone(stage, lead.stage) }
}
