import { type ChatMessage, chatApi } from '@/client/chat-api'
import type { ConversationState } from '@/components/assistant/conversation-state'
import type { LiveState } from '@/components/assistant/live-state'
import { joined, NO_QUESTION, type Question } from '@/components/assistant/question'

/** A question that has left the composer. */
export interface SentQuestion extends Question {
  /** Where it went, and as which of the person's messages there: they may have asked the same before. */
  place?: { threadId: string; number: number }
}

/** What the service gets of it. */
export const sentText = ({ text }: Question): string => text || '(attachment)'

/** Whether the service has it, by the messages of that conversation. */
export const hasArrived = (question: SentQuestion, threadId: string, messages: readonly ChatMessage[]): boolean =>
  question.place?.threadId === threadId &&
  messages
    .filter(({ role }) => role === 'user')
    .slice(question.place.number - 1)
    .some(({ content }) => content === sentText(question))

/** Questions that found no signal, oldest first, and the one that is on its way. */
export interface UnsentQuestions {
  add: (question: SentQuestion) => void
  /** It has arrived, or goes nowhere any more. */
  settle: (question: SentQuestion) => void
  /** Settles those that are among the messages of that conversation: only the answer to them was lost. */
  settleArrived: (threadId: string, messages: readonly ChatMessage[]) => void
  /** The same, once a later question has got through to that conversation. */
  lookForArrived: (threadId: string) => Promise<void>
}

export function unsentQuestions({ change }: LiveState<ConversationState>): UnsentQuestions {
  let questions: readonly SentQuestion[] = []

  function keep(next: readonly SentQuestion[]): void {
    questions = next
    change({ unsent: next.length > 0 ? next.reduce<Question>(joined, NO_QUESTION) : null })
  }

  function settle(question: SentQuestion): void {
    if (questions.includes(question)) keep(questions.filter((other) => other !== question))
  }

  function settleArrived(threadId: string, messages: readonly ChatMessage[]): void {
    for (const question of questions) if (hasArrived(question, threadId, messages)) settle(question)
  }

  return {
    add: (question) => keep([...questions, question]),
    settle,
    settleArrived,
    lookForArrived: async (threadId) => {
      if (!questions.some(({ place }) => place?.threadId === threadId)) return
      const { messages } = await chatApi.getThread(threadId)
      settleArrived(threadId, messages)
    },
  }
}
