import { isOneOf } from '@/domain/shared/lists'

/** The stages in which the workshop makes a joinery unit, in their order. Each is also the unit's production status meanwhile. */
export const MAKING_STAGES = ['machining', 'assembly', 'finishing', 'qa'] as const
export type MakingStage = (typeof MAKING_STAGES)[number]

export const MAKING_STAGE_LABELS: Record<MakingStage, string> = {
  machining: 'Machining',
  assembly: 'Assembly',
  finishing: 'Finishing',
  qa: 'QA',
}

export const isMakingStage = (stage: unknown): stage is MakingStage => isOneOf(MAKING_STAGES, stage)

/** The label, or the word itself for a stage that isn't known. */
export const makingStageLabel = (stage: string): string => (isMakingStage(stage) ? MAKING_STAGE_LABELS[stage] : stage)
