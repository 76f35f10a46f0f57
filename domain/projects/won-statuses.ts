import { isOneOf } from '@/domain/shared/lists'
import { asText } from '@/domain/shared/texts'

/** The statuses of a won job, in the order of its phases. */
export const WON_PROJECT_STATUSES = ['pre-construction', 'awarded', 'in_progress', 'completed'] as const
export const WON_PHASE_ORDER = WON_PROJECT_STATUSES

/** The status that a project gets when it is won. */
export const WON_LANDING_STATUS = 'pre-construction'

/** The jobs that people work on now. Older rows say "in-progress" or "active". */
export const LIVE_JOB_STATUSES = ['pre-construction', 'awarded', 'in_progress', 'in-progress', 'active'] as const

export const isWonProjectStatus = (status: unknown): boolean => isOneOf(WON_PROJECT_STATUSES, asText(status))
