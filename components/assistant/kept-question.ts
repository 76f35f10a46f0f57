import { keptValue, onKeptChange } from '@/client/kept'
import type { FilePart } from '@/client/platform/file-parts'
import type { Attachments } from '@/components/assistant/attachments'
import type { Conversation } from '@/components/assistant/conversation'

/** A question as the phone keeps it: half-typed, or on its way to a service that doesn't have it yet. */
export interface Question {
  text: string
  files: readonly FilePart[]
}

const NONE: Question = { text: '', files: [] }

/** Of two questions, the first of which is the older one. */
export const joined = (one: Question, other: Question): Question => ({
  text: [one.text, other.text].filter(Boolean).join('\n\n'),
  files: [...one.files, ...other.files],
})

/** Puts what was kept into the composer, and keeps what stands in it from then on. Ends with the function it gives back. */
export function keepQuestion(talk: Conversation, attached: Attachments): () => void {
  const kept = keptValue('question', NONE)
  const parts = () => [talk.now().text, talk.now().unsent, attached.now().files] as const
  let before = parts()
  let isMine = false

  // The store may be read only after the screen has opened. What was typed meanwhile is newer.
  const restore = () => {
    const { text, files } = kept.read()
    if (isMine || (text === '' && files.length === 0)) return
    isMine = true
    attached.change({ files })
    talk.change({ text })
  }
  // A reply that streams in changes the conversation many times a second.
  const keep = () => {
    const now = parts()
    if (now.every((part, at) => part === before[at])) return
    before = now
    isMine = true
    const [text, unsent, files] = now
    const question = joined(unsent ?? NONE, { text, files })
    kept.set(question, question.text !== '' || question.files.length > 0)
  }

  const leave = [talk.onChange(keep), attached.onChange(keep), onKeptChange(restore)]
  restore()
  return () => {
    for (const end of leave) end()
  }
}
