import { keptIsRead, keptValue } from '@/client/kept'
import type { Attachments } from '@/components/assistant/attachments'
import type { Conversation } from '@/components/assistant/conversation'
import { joined, NO_QUESTION, type Question } from '@/components/assistant/question'
import { newId } from '@/domain/shared/tokens'

/** Each chat has its own: a browser may have several open. */
interface KeptQuestion extends Question {
  chat?: string
}

const NONE: readonly KeptQuestion[] = []

/** An older version of the app kept one. */
const listOf = (kept: readonly KeptQuestion[] | KeptQuestion): readonly KeptQuestion[] => [kept].flat()

const isEmpty = ({ text, files }: Question): boolean => text === '' && files.length === 0

/** Puts what was kept into the composer, and keeps what stands in it from then on. Ends with the function it gives back. */
export function keepQuestion(talk: Conversation, attached: Attachments): () => void {
  const kept = keptValue('question', NONE)
  const chat = newId()
  const parts = () => [talk.now().text, talk.now().unsent, attached.now().files] as const
  let before = parts()

  /** `instead`: what this chat has taken over from others, besides what it has kept itself. */
  const keepMine = (instead: ReadonlySet<string | undefined> = new Set()) => {
    const [text, unsent, files] = parts()
    const question = joined(unsent ?? NO_QUESTION, { text, files })
    kept.set(
      (now) => [
        ...listOf(now).filter((other) => other.chat !== chat && !instead.has(other.chat)),
        ...(isEmpty(question) ? [] : [{ ...question, chat }]),
      ],
      (left) => left.length > 0,
    )
  }
  // A reply that streams in changes the conversation many times a second.
  const keep = () => {
    const now = parts()
    if (now.every((part, at) => part === before[at])) return
    before = now
    keepMine()
  }
  const restore = () => {
    const others = listOf(kept.read()).filter((other) => other.chat !== chat)
    if (others.length === 0) return
    const { text, files } = [...others, { text: talk.now().text, files: attached.now().files }].reduce(joined)
    attached.change({ files })
    talk.change({ text })
    keepMine(new Set(others.map((other) => other.chat)))
  }

  const leave = [talk.onChange(keep), attached.onChange(keep)]
  restore()
  // The store may be read only after the screen has opened.
  let hasLeft = false
  keptIsRead().then(() => {
    if (!hasLeft) restore()
  })
  return () => {
    hasLeft = true
    for (const end of leave) end()
  }
}
