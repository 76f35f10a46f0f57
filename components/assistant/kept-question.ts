import { keptValue, onKeptChange } from '@/client/kept'
import type { Attachments } from '@/components/assistant/attachments'
import type { Conversation } from '@/components/assistant/conversation'
import { joined, NO_QUESTION } from '@/components/assistant/question'

/** Puts what was kept into the composer, and keeps what stands in it from then on. Ends with the function it gives back. */
export function keepQuestion(talk: Conversation, attached: Attachments): () => void {
  const kept = keptValue('question', NO_QUESTION)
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
    const question = joined(unsent ?? NO_QUESTION, { text, files })
    kept.set(question, question.text !== '' || question.files.length > 0)
  }

  const leave = [talk.onChange(keep), attached.onChange(keep), onKeptChange(restore)]
  restore()
  return () => {
    for (const end of leave) end()
  }
}
