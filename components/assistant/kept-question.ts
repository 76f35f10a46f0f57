import { keptIsRead, keptNameOf, keptValue, onKeptChange } from '@/client/kept'
import type { Attachments } from '@/components/assistant/attachments'
import type { Conversation } from '@/components/assistant/conversation'
import { joined, NO_QUESTION, type Question } from '@/components/assistant/question'
import { newId } from '@/domain/shared/tokens'

/** Each chat has its own: a browser may have several open. */
export interface KeptQuestion extends Question {
  chat?: string
  foundNoSignal?: boolean
}

const NONE: readonly KeptQuestion[] = []

/** An older version of the app kept one. */
const listOf = (kept: readonly KeptQuestion[] | KeptQuestion): readonly KeptQuestion[] => [kept].flat()

export const keptQuestions = (): readonly KeptQuestion[] => listOf(keptValue('question', NONE).read())

const isEmpty = ({ text, files }: Question): boolean => text === '' && files.length === 0

/** Two tabs may have kept the same one. An iPhone's browser calls every photo "image.jpg". */
function distinct(questions: readonly Question[]): Question[] {
  const keyOf = ({ text, files }: Question) => JSON.stringify([text, files.map(({ uri }) => keptNameOf(uri) ?? uri)])
  return [...new Map(questions.map((question) => [keyOf(question), question])).values()]
}

/** Puts what was kept into the composer, and keeps what stands in it from then on. Ends with the function it gives back. */
export function keepQuestion(talk: Conversation, attached: Attachments): () => void {
  const kept = keptValue('question', NONE)
  const chat = newId()
  const parts = () => [talk.now().text, talk.now().unsent, attached.now().files, talk.now().foundNoSignal] as const
  let before = parts()

  const mine = (): KeptQuestion => {
    const [text, unsent, files, foundNoSignal] = parts()
    return { ...joined(unsent ?? NO_QUESTION, { text, files }), ...(foundNoSignal && { foundNoSignal }) }
  }
  /** `instead`: what this chat has taken over from others, besides what it has kept itself. */
  const keepMine = (instead: ReadonlySet<string | undefined> = new Set()) => {
    const question = mine()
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
    // What is written next has not been sent.
    if (isEmpty(mine())) talk.change({ foundNoSignal: false })
  }
  const restore = () => {
    const others = listOf(kept.read()).filter((other) => other.chat !== chat)
    if (others.length === 0) return
    const inComposer = { text: talk.now().text, files: attached.now().files }
    const { text, files } = distinct([...others, inComposer]).reduce(joined)
    attached.change({ files })
    const foundNoSignal = talk.now().foundNoSignal || others.some((other) => other.foundNoSignal)
    talk.change({ text, foundNoSignal })
    keepMine(new Set(others.map((other) => other.chat)))
  }

  /** A tab that opens takes over what it finds, and may throw it away there. Here it still stands in the composer. */
  const keepOn = () => {
    if (!isEmpty(mine()) && !listOf(kept.read()).some((one) => one.chat === chat)) keepMine()
  }

  const leave = [talk.onChange(keep), attached.onChange(keep), onKeptChange(keepOn)]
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
