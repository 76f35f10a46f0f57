import { describeTenderDuplicate, type TenderDuplicate } from '@/domain/orders/tender-rounds/tender-rounds'

/*
 * What the assistant is told when it issued something and not everybody got it. Left to itself it would write a plain
 * e-mail instead, which nobody can answer and which the project knows nothing of.
 */

interface Failure {
  email: string
  error?: string
}

export function failureGuidance(failures: readonly Failure[], isTender: boolean): string {
  const told = failures.map(({ email, error }) => `${email}: ${error || 'unknown error'}`).join('; ')
  return [
    `The ${isTender ? 'tender invitation' : 'purchase order'} was NOT sent: ${told}`,
    '',
    'Do NOT send the same thing as a plain e-mail with email_send_transactional, email_send or draft_email. Such a message records nothing: no portal, no entry on the project, no matching of replies. The user would believe that something is out there which nobody can answer, so sending nothing is better.',
    'Tell the user plainly that the send failed and what the error was, and stop. Do not offer an e-mail instead.',
    'If the error looks like a fault of the platform rather than bad input, say so.',
  ].join('\n')
}

export function duplicateGuidance(duplicates: readonly TenderDuplicate[], section: string | null): string {
  const one = duplicates.length === 1
  const who = `${duplicates.length} ${one ? 'recipient already holds' : 'recipients already hold'}`
  return [
    `${who} a live tender invitation for ${section || 'this package'} — nothing was sent to ${one ? 'them' : 'those'}:`,
    ...duplicates.map(
      (duplicate) =>
        `- ${describeTenderDuplicate(duplicate, section)} (existing work_order_send_id ${duplicate.existing_send_id})`,
    ),
    '',
    'Ask the user which they want. Usually it is an updated tender on the existing invitation: the same portal link and reply thread, labelled "revision N", with an earlier quote flagged as priced on the old revision.',
    'Only when they explicitly want a second, separate invitation, call send_tender_invitation again with allow_duplicates true.',
    'Never e-mail them any other way.',
  ].join('\n')
}
