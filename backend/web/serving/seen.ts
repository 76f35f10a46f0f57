import type { Call } from '@/backend/web/serving/route'
import { type Refusal, refuse } from '@/domain/shared/refusals'
import { hasChangedSince, type Seen } from '@/domain/shared/seen'

/** Nothing was done, and the phone shows anew what it was about. */
export const refuseChanged = (sentence: string): Refusal => refuse(409, sentence, 'changed_since_seen')

/**
 * Refuses a decision whose maker saw something else than what is there `now`, read under the lock under which it is carried
 * out. Who doesn't say what they saw, such as another program, is trusted.
 */
export const refuseUnseen = ({ query }: Pick<Call, 'query'>, now: Seen, sentence: string): Refusal | null =>
  hasChangedSince(query.getAll('seen'), now) ? refuseChanged(sentence) : null
