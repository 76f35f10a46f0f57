import { isWorkingStage, leadFields } from '@/domain/crm/leads/lead-payloads'
import type { FieldValues } from '@/domain/crm/pipelines/custom-field-values'
import type { PipelineSetup } from '@/domain/crm/pipelines/pipeline-setup'
import {
  boardStages,
  defaultPipeline,
  isBuiltInId,
  livePipelines,
  type Pipeline,
  type PipelineStage,
} from '@/domain/crm/pipelines/pipeline-stages'

/** What stands in the form of a new lead, as it is kept on the phone. */
export interface QuickAddValues {
  title: string
  client: string
  phone: string
  email: string
  note: string
  /** The pipeline with which it was filled in, or that somebody chose. */
  pipelineId: string | null
  stageId: string | null
  fields: FieldValues
}

export const EMPTY_LEAD: QuickAddValues = {
  title: '',
  client: '',
  phone: '',
  email: '',
  note: '',
  pipelineId: null,
  stageId: null,
  fields: {},
}

/** Somebody has written something, or filled in a field of the firm's own. */
export const isBegun = ({ title, client, phone, email, note, fields }: QuickAddValues): boolean =>
  [title, client, phone, email, note, ...Object.values(fields)].flat().some(Boolean)

/** The pipeline that was chosen, else the one that the list of leads shows, else the default one. */
export function placeOfNewLead(
  { pipelines, fields: definitions }: PipelineSetup,
  { pipelineId, stageId, fields: typed }: QuickAddValues,
  shownId: string | undefined,
) {
  const live = livePipelines(pipelines)
  const withId = (id: string | null | undefined): Pipeline | undefined => live.find((pipeline) => pipeline.id === id)
  const pipeline = withId(pipelineId) ?? withId(shownId) ?? defaultPipeline(live)
  const stages: PipelineStage[] = pipeline ? boardStages(pipeline).filter(isWorkingStage) : []
  const ownId = pipeline && !isBuiltInId(pipeline.id) ? pipeline.id : null
  const { fields, missing } = leadFields(definitions, ownId, typed)
  // What was typed for another pipeline has no input here, and is not sent.
  const values = Object.fromEntries(fields.map(({ key }) => [key, Object.hasOwn(typed, key) ? typed[key] : null]))
  return {
    pipelines: live,
    pipeline,
    stages,
    stage: stages.find(({ id }) => id === stageId) ?? stages[0] ?? null,
    required: fields.filter(({ required }) => required),
    optional: fields.filter(({ required }) => !required),
    missing,
    values,
  }
}
