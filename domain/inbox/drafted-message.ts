import type { Seen } from '@/domain/shared/seen'

/** A message that the assistant wrote, as it stands on the task that it hangs on. */
export interface DraftedMessage {
  kind?: string | null
  to?: string | null
  subject?: string | null
  body?: string | null
}

/** Only an e-mail has a subject. What is no e-mail and no WhatsApp message goes out as a text. */
export const seenWords = ({ kind, subject, body }: DraftedMessage): Seen => ({
  subject: (kind === 'email' && subject) || null,
  body: body || null,
})

export const seenRecipient = ({ kind, to }: DraftedMessage): Seen => ({
  kind: kind === 'email' || kind === 'whatsapp' ? kind : 'sms',
  to: to?.trim() || null,
})

/** What somebody goes by who sends it or throws it away. */
export const seenMessage = (draft: DraftedMessage, files: number): Seen => ({
  ...seenRecipient(draft),
  ...seenWords(draft),
  files,
})
