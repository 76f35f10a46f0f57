import { PROPOSALS_LISTED } from '@/client/list-limits'
import { apiClient, unwrap } from '@/client/requests/api'
import { asFailedSave } from '@/client/requests/api-error'
import { stepOf } from '@/client/requests/save-id'
import { notEmpty } from '@/client/requests/timed-fetch'
import type { MoneyProposal } from '@/domain/inbox/money-proposal-kinds'
import type { PendingSummary } from '@/domain/inbox/money-proposal-summaries'

let justAsked: Promise<PendingSummary> | null = null
const forget = () => {
  justAsked = null
}

/** The tab bar and Today ask in the same moment, and one answer serves both. A moment later it could be an old one. */
function askPending(): Promise<PendingSummary> {
  if (justAsked) return justAsked
  const answer = notEmpty(unwrap(apiClient.GET<PendingSummary>('/money/proposals/pending')))
  justAsked = answer
  setTimeout(forget, 0)
  answer.then(forget, forget)
  return answer
}

/** Money proposals: what the assistant would do with the firm's money, once somebody approves it. */
export const moneyApi = {
  /** Lists the decisions of one job, or of the whole firm. */
  open: (projectId?: string | null): Promise<MoneyProposal[]> =>
    notEmpty(
      unwrap(
        apiClient.GET<MoneyProposal[]>('/money/proposals', {
          params: { query: { status: 'open', project_id: projectId || undefined, limit: PROPOSALS_LISTED } },
        }),
      ),
    ),

  /** Counts the decisions that wait on the signed-in person. */
  pending: askPending,

  approve: (id: string, reason?: string): Promise<unknown> => decide(id, 'approve', reason ? { reason } : {}),

  reject: (id: string, reason: string): Promise<unknown> => decide(id, 'reject', { reason }),
}

/** A proposal is decided once, so its own id says what is sent again. */
const decide = (id: string, decision: 'approve' | 'reject', body: object): Promise<unknown> =>
  unwrap(
    apiClient.POST(`/money/proposals/{id}/${decision}`, {
      params: { path: { id } },
      body,
      saveId: stepOf(id, decision),
    }),
  ).catch((failure) => {
    throw asFailedSave(failure)
  })
