import { isMoneyProposalKind, MONEY_PROPOSAL_SPECS } from '@/domain/inbox/money-proposal-kinds'

/** The name that people see. A newer server may send kinds that this app doesn't know. */
export const proposalKindLabel = (kind: string): string =>
  isMoneyProposalKind(kind) ? MONEY_PROPOSAL_SPECS[kind].label : kind.replaceAll('_', ' ')
