import type { CommsList, Conversation, Message } from '@/client/comms-api'
import { prettyNumber } from '@/domain/shared/contact-words'

/** What the screens of conversations work out from the list of messages. */

export type ConversationFilter = 'all' | 'reply' | 'drafts' | 'texts' | 'emails' | 'unfiled'

/** A conversation with what the filters and the search look at, worked out once for a list. */
export interface ListedConversation extends Conversation {
  id: string
  hasDraft: boolean
  hasTexts: boolean
  hasEmails: boolean
  searched: string
}

const newestFirst = (a: Conversation, b: Conversation) => (a.lastAt < b.lastAt ? 1 : a.lastAt > b.lastAt ? -1 : 0)

export function listConversations({ conversations, messages, drafts = [] }: CommsList): ListedConversation[] {
  const kinds = new Map(messages.map(({ id, kind }) => [id, kind]))
  const drafted = new Set(drafts.map((draft) => draft.conversationKey))
  return [...conversations].sort(newestFirst).map((conversation) => {
    const { key, title, subtitle, lastPreview, addresses, numbers, messageIds } = conversation
    const used = new Set(messageIds.map((id) => kinds.get(id)))
    return {
      ...conversation,
      id: key,
      hasDraft: drafted.has(key),
      hasTexts: used.has('sms') || used.has('whatsapp'),
      hasEmails: used.has('email'),
      searched: [title, subtitle, lastPreview, ...addresses, ...numbers].join(' ').toLowerCase(),
    }
  })
}

const FILTERS: Readonly<
  Record<ConversationFilter, { label: string; has: (conversation: ListedConversation) => boolean }>
> = {
  all: { label: 'All', has: () => true },
  reply: { label: 'Needs reply', has: ({ needsReply }) => needsReply },
  drafts: { label: 'Tarnel drafts', has: ({ hasDraft }) => hasDraft },
  texts: { label: 'Texts', has: ({ hasTexts }) => hasTexts },
  emails: { label: 'Emails', has: ({ hasEmails }) => hasEmails },
  unfiled: { label: 'Unfiled', has: ({ unfiled }) => unfiled > 0 },
}

export const conversationFilters = (listed: readonly ListedConversation[], classificationLive: boolean) =>
  (Object.keys(FILTERS) as ConversationFilter[])
    .filter((id) => id !== 'unfiled' || classificationLive)
    .map((id) => ({ id, label: FILTERS[id].label, count: listed.filter(FILTERS[id].has).length }))

export function shownConversations(
  listed: readonly ListedConversation[],
  filter: ConversationFilter,
  search: string,
): ListedConversation[] {
  const wanted = search.trim().toLowerCase()
  return listed.filter((conversation) => FILTERS[filter].has(conversation) && conversation.searched.includes(wanted))
}

/** Whom it is with: their name, else their number or address. */
export function conversationTitle({ title, numbers, addresses }: Conversation, otherwise: string): string {
  const [number] = numbers
  return title || (number ? prettyNumber(number) : addresses[0]) || otherwise
}

// One conversation ---------------------------------------------------------------------------------------------------

/** The messages of a conversation, oldest first. */
export function threadOf({ messageIds }: Conversation, messages: readonly Message[]): Message[] {
  const ids = new Set(messageIds)
  return messages.filter(({ id }) => ids.has(id)).sort((a, b) => (a.at < b.at ? -1 : a.at > b.at ? 1 : 0))
}

export const isSameDay = (one: string, other: string): boolean =>
  new Date(one).toDateString() === new Date(other).toDateString()

export type Channel = 'sms' | 'whatsapp' | 'email'

/** The e-mail that a reply answers: their latest, or the firm's own while they have written none. */
export const emailToAnswer = (thread: readonly Message[]): Message | undefined => {
  const emails = thread.filter(({ kind }) => kind === 'email')
  return emails.findLast(({ direction }) => direction !== 'outbound') ?? emails.at(-1)
}

interface Ways {
  hasNumber: boolean
  whatsappAvailable: boolean
}

export function openChannels(thread: readonly Message[], { hasNumber, whatsappAvailable }: Ways): Channel[] {
  const has = (wanted: Message['kind']) => thread.some(({ kind }) => kind === wanted)
  return [
    ...(hasNumber ? ['sms' as const] : []),
    ...(hasNumber && whatsappAvailable && has('whatsapp') ? ['whatsapp' as const] : []),
    ...(has('email') ? ['email' as const] : []),
  ]
}

/** An answer goes the way of the latest message, where that can be. */
export function likelyChannel(thread: readonly Message[], { hasNumber, whatsappAvailable }: Ways): Channel {
  const latest = thread.at(-1)?.kind
  if (latest === 'email') return 'email'
  if (latest === 'whatsapp' && whatsappAvailable) return 'whatsapp'
  return !hasNumber && emailToAnswer(thread) ? 'email' : 'sms'
}

/** The job that a text of this conversation belongs to. */
export const projectOfThread = (thread: readonly Message[]): string | null =>
  thread.findLast(({ projectId }) => projectId)?.projectId ?? null
