import { apiClient, unwrap } from '@/client/api'
import { isMoneyProposalKind, MONEY_PROPOSAL_SPECS, type MoneyProposal } from '@/domain/inbox/money-proposal-kinds'
import type { PendingSummary } from '@/domain/inbox/money-proposal-summaries'

/** Money proposals: what the assistant would do with the firm's money, once somebody approves it. */
export const moneyApi = {
  /** Those of one job, or of the whole firm. */
  open: (projectId?: string | null): Promise<MoneyProposal[]> =>
    unwrap(
      apiClient.GET<MoneyProposal[]>('/money/proposals', {
        params: { query: { status: 'open', project_id: projectId || undefined, limit: 100 } },
      }),
    ),

  /** Those that wait on the signed-in person, in figures. */
  pending: (): Promise<PendingSummary> => unwrap(apiClient.GET<PendingSummary>('/money/proposals/pending')),

  approve: (id: string, reason?: string): Promise<unknown> =>
    unwrap(
      apiClient.POST('/money/proposals/{id}/approve', { params: { path: { id } }, body: reason ? { reason } : {} }),
    ),

  reject: (id: string, reason: string): Promise<unknown> =>
    unwrap(apiClient.POST('/money/proposals/{id}/reject', { params: { path: { id } }, body: { reason } })),
}

/** A newer server may send kinds that this app doesn't know. */
export const proposalKindLabel = (kind: string): string =>
  isMoneyProposalKind(kind) ? MONEY_PROPOSAL_SPECS[kind].label : kind.replaceAll('_', ' ')
