import { isOneOf } from '@/domain/shared/lists'
import { MAKING_STAGES, type MakingStage } from '@/domain/workshop/making-stages'
import { STAGE_OPERATIONS } from '@/domain/workshop/stage-actions'
import type { StageRow } from '@/domain/workshop/stage-records'
import { STATION_ACTION } from '@/domain/workshop/station-rules'

/** A making stage, and what a scan does to it. */
export interface ScanStep {
  stage: MakingStage
  action: 'start' | 'done' | 'qa_pass'
  /** The state that the stage must still be in. */
  from: StageRow['state']
}

const operationOf = (scanned: string): string | undefined =>
  Object.entries(STATION_ACTION).find(([, action]) => action === scanned)?.[0]

/** The stage in which that is done; undefined for a scan that makes nothing. */
export function stageOfScan(scanned: string): MakingStage | undefined {
  const operation = operationOf(scanned)
  return MAKING_STAGES.find((stage) => isOneOf(STAGE_OPERATIONS[stage], operation))
}

/**
 * What a scan means for the unit. The first part that is cut, machined or put together starts the stage; the stage's last
 * operation, scanned on the label of the unit itself, says that all of it is done. Null when nothing moves.
 */
export function stepOfScan(
  scanned: string,
  isWholeUnit: boolean,
  stages: readonly Pick<StageRow, 'stage' | 'state'>[],
): ScanStep | null {
  const stage = stageOfScan(scanned)
  const from = stages.find((row) => row.stage === stage)?.state
  if (!stage || !from) return null
  const isLast = STAGE_OPERATIONS[stage].at(-1) === operationOf(scanned)
  if (isWholeUnit && isLast && (from === 'not_started' || from === 'in_progress')) {
    return { stage, action: stage === 'qa' ? 'qa_pass' : 'done', from }
  }
  return from === 'not_started' ? { stage, action: 'start', from } : null
}
