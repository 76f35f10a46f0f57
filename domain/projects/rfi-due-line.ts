import {
  normaliseRfiStatus,
  RFI_CLOSE_OUTCOME_LABELS,
  RFI_CLOSE_OUTCOMES,
  RFI_FALLBACK_DUE_DAYS,
  type RfiStatus,
  rfiDueState,
} from '@/domain/projects/rfi-rules'
import { shortDate } from '@/domain/shared/format'
import { isOneOf } from '@/domain/shared/lists'
import type { Row } from '@/domain/shared/tables'

export const RFI_STATUS_TONE: Readonly<Record<RfiStatus, 'blue' | 'amber' | 'success' | 'neutral'>> = {
  open: 'blue',
  responded: 'amber',
  closed: 'success',
  void: 'neutral',
}

/** What stands beside the status. `color` is the name of one of the theme's colours. */
export interface RfiDueLine {
  text: string
  color: 'textFaint' | 'warningFg' | 'dangerFg'
}

type DatedRfi = Pick<
  Row<'rfis'>,
  'status' | 'response_required_by' | 'raised_date' | 'responded_date' | 'close_outcome'
>

const settled = (text: string): RfiDueLine => ({ text, color: 'textFaint' })

export function rfiDueLine(rfi: DatedRfi, today: string): RfiDueLine | null {
  const { responded_date: answered, close_outcome: outcome } = rfi
  const status = normaliseRfiStatus(rfi.status)
  if (status === 'responded') return settled(answered ? `answered ${shortDate(answered)}` : 'answered')
  if (status === 'closed') {
    return settled(isOneOf(RFI_CLOSE_OUTCOMES, outcome) ? RFI_CLOSE_OUTCOME_LABELS[outcome] : 'closed')
  }
  if (status === 'void') return settled('withdrawn')

  const { overdue, dueSoon, dueIso, fromFallback, daysOverdue, daysLeft } = rfiDueState(rfi, today)
  if (overdue) return { text: `${daysOverdue}d overdue`, color: 'dangerFg' }
  if (!dueIso) return null
  const soon = dueSoon ? ` · ${daysLeft === 0 ? 'today' : `in ${daysLeft}d`}` : ''
  const why = fromFallback ? ` (${RFI_FALLBACK_DUE_DAYS} days from raised)` : ''
  return { text: `due ${shortDate(dueIso)}${soon}${why}`, color: dueSoon ? 'warningFg' : 'textFaint' }
}
