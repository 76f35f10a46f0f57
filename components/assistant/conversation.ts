import { ensureAiConsent } from '@/client/ai-consent'
import { ApiError, errorMessage } from '@/client/api-error'
import {
  CHAT_MODES,
  type ChatAttachment,
  type ChatMessage,
  type ChatMode,
  type ChatThread,
  chatApi,
  loadChatModes,
} from '@/client/chat-api'
import type { NearestJob } from '@/client/nearest-job'
import { showAlert } from '@/client/platform/dialogs'
import type { FilePart } from '@/client/platform/file-parts'
import { readBase64 } from '@/client/platform/files'
import { newSaveId, stepOf } from '@/client/save-id'
import { stopSpeaking } from '@/client/speech/read-aloud'
import type { Attachments } from '@/components/assistant/attachments'
import { framed } from '@/components/assistant/framed'
import { type LiveState, liveState } from '@/components/assistant/live-state'
import { shownBlocks } from '@/components/assistant/message-model'
import { joined, NO_QUESTION, type Question } from '@/components/assistant/question'
import type { VoiceMode } from '@/components/assistant/voice-mode'
import { type ChoiceAnswer, formatChoiceAnswers, withoutHalfTag } from '@/domain/assistant/reply-grammar'

/**
 * The conversation on the screen and the way of a message: consent, the thread if there is none yet, the reply while it
 * streams in, and its end. Every send is marked. Once the person has stopped it or moved to another conversation,
 * nothing that still comes of it is shown or spoken.
 */

export interface Message {
  role: 'user' | 'assistant'
  content: string
  /** "queued": it joined a reply that was being written already. "error": its content says what went wrong. */
  mark?: 'queued' | 'error'
}

export interface ConversationState {
  threads: readonly ChatThread[]
  /** Null for a new chat, until its first message is sent. */
  thread: ChatThread | null
  messages: readonly Message[]
  /** What has come of the reply that is being received; null while there is none. */
  reply: string | null
  /** What the assistant says that it is doing. */
  phase: string | null
  startedAt: number
  /** What stands in the composer. */
  text: string
  /** What has left the composer while the service doesn't have it yet, one message or several. */
  unsent: Question | null
  /** Answers to the assistant's questions that go out with the next message, by the question's id. */
  answers: ReadonlyMap<string, ChoiceAnswer>
  mode: string
  modes: readonly ChatMode[]
  /** The job that the chat is about. */
  project: { id: string; name: string | null } | null
  /** Another number each time that a conversation is shown. */
  opening: number
  isDrawerOpen: boolean
}

type Taken = Question & Pick<ConversationState, 'answers'>

/** A question that has left the composer. */
interface SentQuestion extends Question {
  /** Where it went, once it has gone out, and as which of the person's messages: the same may have been asked before. */
  place?: { threadId: string; number: number }
}

/** A message on its way. */
interface Send {
  question?: SentQuestion
  /** What it took from the composer, and gives back if it never leaves the phone. */
  taken?: Taken
  isSent: boolean
  /** The service has it: it said so, or answers already. */
  isTaken: boolean
  /** Nothing more comes, but its last words may not wait to be spoken yet. */
  isOver: boolean
  reply: string
  abort: () => void
}

export interface Words {
  /** They were said, and the composer is left alone. */
  spoken?: string
  /** They were offered, and tapped. */
  suggestion?: string
}

interface Surroundings {
  files: Attachments
  voice: VoiceMode
  /** The job that the person stands at. */
  nearest: () => NearestJob | null
  refreshNudges: () => void
}

export interface Conversation extends LiveState<ConversationState> {
  isReplying: () => boolean
  loadThreads: () => Promise<void>
  loadModes: () => Promise<void>
  openThread: (thread: Pick<ChatThread, 'id' | 'unread_count'>) => Promise<void>
  newChat: () => void
  archive: (threadId: string) => void
  answer: (choiceId: string, answer: ChoiceAnswer) => void
  /** What stands in the composer, unless other words are given. */
  send: (words?: Words) => Promise<void>
  stop: () => void
  /** The screen goes. */
  close: () => void
}

const quietly = (request: Promise<unknown>): void => {
  request.catch(() => undefined)
}

const messagesOf = (messages: readonly ChatMessage[]): Message[] =>
  messages.flatMap(({ role, content }) => (role === 'user' || role === 'assistant' ? [{ role, content }] : []))

const questionsIn = (messages: readonly { role: string }[]): number =>
  messages.filter(({ role }) => role === 'user').length

const sentText = ({ text }: Question): string => text || '(attachment)'

/** Whether the service has it, by the messages of that conversation. */
const isAmong = (messages: readonly Message[], threadId: string, question: SentQuestion): boolean =>
  question.place?.threadId === threadId &&
  messages
    .filter(({ role }) => role === 'user')
    .slice(question.place.number - 1)
    .some(({ content }) => content === sentText(question))

const readAttachment = async ({ uri, name, type }: FilePart): Promise<ChatAttachment> => ({
  filename: name,
  mimeType: type,
  data: await readBase64(uri),
})

const LOOK_AGAIN_MS = 3_000
const LONGEST_ANSWER_MS = 600_000

let openings = 0

export function conversation({ files, voice, nearest, refreshNudges }: Surroundings): Conversation {
  const state = liveState<ConversationState>({
    threads: [],
    thread: null,
    messages: [],
    reply: null,
    phase: null,
    startedAt: 0,
    text: '',
    unsent: null,
    answers: new Map(),
    mode: 'chat',
    modes: [...CHAT_MODES],
    project: null,
    opening: ++openings,
    isDrawerOpen: false,
  })
  const { now, change } = state

  let running: Send | null = null
  /** Raised by whatever decides which conversation is shown: an older request must not change that any more. */
  let moves = 0
  /** How many of the person's messages the service has of this conversation, as far as the phone knows. */
  let arrived = 0
  /** Of the thread that the next message begins: tried again, it is the same one, also when the answer was lost. */
  let threadSaveId = newSaveId()

  const isReplying = () => running !== null

  /** Questions that found no signal, oldest first, and the one that is on its way. */
  let waiting: readonly SentQuestion[] = []
  const setWaiting = (next: readonly SentQuestion[]) => {
    waiting = next
    change({ unsent: next.length > 0 ? next.reduce<Question>(joined, NO_QUESTION) : null })
  }
  /** It has arrived, or goes nowhere any more. */
  const settleQuestion = (question: SentQuestion | undefined) => {
    if (question && waiting.includes(question)) setWaiting(waiting.filter((other) => other !== question))
  }
  /** Only the answer to some of them may have been lost. */
  const settleArrived = (threadId: string, messages: readonly Message[]) => {
    for (const question of waiting) if (isAmong(messages, threadId, question)) settleQuestion(question)
  }

  let loads = 0
  /** A list that was asked for before these went still has them. */
  const archived = new Set<string>()

  async function loadThreads(): Promise<void> {
    const mine = ++loads
    const threads = await chatApi.listThreads().catch(() => null)
    if (!Array.isArray(threads) || mine !== loads) return
    change({ threads: threads.filter(({ id }) => !archived.has(id)) })
  }

  /** The end of a reply, with the messages that it leaves. */
  const settle = (...left: Message[]) => change({ messages: [...now().messages, ...left], reply: null, phase: null })

  const assistant = (content: string): Message[] => (content === '' ? [] : [{ role: 'assistant', content }])

  /**
   * Lets go of the message that is on its way. What has come of its reply stays. Unless the person stopped it, it still
   * gets to the service, which answers it in its conversation.
   */
  function leave(isStopped = false): void {
    const left = running
    running = null
    if (!left || left.isOver) return
    if (isStopped || left.isTaken) left.abort()
    if (left.isSent) {
      if (isStopped) settleQuestion(left.question)
      settle(...assistant(withoutHalfTag(left.reply)))
    } else if (left.taken) takeBack(left.taken, left.question)
  }

  /** What was written, answered or attached meanwhile stays too. */
  function takeBack(taken: Taken, question: Question | undefined): void {
    const { messages, text, answers } = now()
    const back = joined(taken, { text, files: files.now().files })
    files.change({ files: back.files })
    change({
      messages: messages.slice(0, -1),
      reply: null,
      text: back.text,
      answers: new Map([...taken.answers, ...answers]),
    })
    settleQuestion(question)
  }

  function newChat(): void {
    moves++
    const wasReplying = isReplying()
    leave()
    arrived = 0
    change({ thread: null, messages: [], answers: new Map(), project: null, opening: ++openings, isDrawerOpen: false })
    files.take()
    stopSpeaking()
    if (wasReplying) voice.endReply()
    refreshNudges()
  }

  async function openThread({ id, unread_count }: Pick<ChatThread, 'id' | 'unread_count'>): Promise<void> {
    const mine = ++moves
    const wasReplying = isReplying()
    leave()
    change({ isDrawerOpen: false })
    stopSpeaking()
    if (wasReplying) voice.endReply()
    let opened: Awaited<ReturnType<typeof chatApi.getThread>>
    try {
      opened = await chatApi.getThread(id)
    } catch (failure) {
      if (mine === moves) showAlert("Couldn't open that conversation", errorMessage(failure))
      return
    }
    if (mine !== moves) return
    const { thread, messages } = opened
    arrived = questionsIn(messages)
    settleArrived(id, messagesOf(messages))
    change({
      thread,
      mode: thread.mode || 'chat',
      project: thread.project_id ? { id: thread.project_id, name: null } : null,
      messages: messagesOf(messages),
      answers: new Map(),
      opening: ++openings,
    })
    if ((unread_count ?? thread.unread_count ?? 0) > 0) {
      quietly(chatApi.markRead(id))
      change({ threads: now().threads.map((one) => (one.id === id ? { ...one, unread_count: 0 } : one)) })
    }
    if (thread.running) quietly(waitForAnswer(id, () => true))
  }

  /**
   * Shows what the assistant writes without the phone's hearing it, once it stands in the conversation. `isThere`:
   * whether there is anything to wait for. Ends when the person moves on.
   */
  async function waitForAnswer(threadId: string, isThere: (messages: readonly Message[]) => boolean): Promise<void> {
    const mine = moves
    const isWanted = () => mine === moves && !isReplying()
    const until = Date.now() + LONGEST_ANSWER_MS
    while (Date.now() < until) {
      await new Promise((resolve) => setTimeout(resolve, LOOK_AGAIN_MS))
      if (!isWanted()) return
      const opened = await chatApi.getThread(threadId).catch(() => null)
      if (!isWanted()) return
      if (!opened) continue
      const messages = messagesOf(opened.messages)
      if (!isThere(messages)) return
      if (opened.thread.running || messages.at(-1)?.role !== 'assistant') continue
      arrived = questionsIn(messages)
      change({ messages })
      quietly(chatApi.markRead(threadId))
      return
    }
  }

  /**
   * The answer to a question whose connection broke, or that joined a reply written for a connection that broke, comes
   * to no one.
   */
  const lookForAnswer = (threadId: string, question: SentQuestion): Promise<void> =>
    waitForAnswer(threadId, (messages) => {
      settleArrived(threadId, messages)
      return isAmong(messages, threadId, question)
    })

  /** Once a later question has got through, those before it that the service has too need not wait any more. */
  async function lookForEarlier(threadId: string): Promise<void> {
    if (!waiting.some(({ place }) => place?.threadId === threadId)) return
    const { messages } = await chatApi.getThread(threadId)
    settleArrived(threadId, messagesOf(messages))
  }

  async function send({ spoken, suggestion }: Words = {}): Promise<void> {
    const typed = (spoken ?? suggestion ?? now().text).trim()
    const content = formatChoiceAnswers([...now().answers.values()], typed)
    if ((running && !running.isOver) || (content === '' && files.now().files.length === 0)) return
    const mine: Send = { isSent: false, isTaken: false, isOver: false, reply: '', abort: () => undefined }
    const isMine = () => running === mine
    running = mine
    moves++

    if (!(await ensureAiConsent())) {
      if (!isMine()) return
      running = null
      return voice.rest()
    }
    if (!isMine()) return

    const { messages, answers, thread: current, mode, project } = now()
    const taken = { text: spoken === undefined ? typed : '', answers, files: files.take() }
    mine.taken = taken
    const question: SentQuestion = { text: content, files: taken.files }
    mine.question = question
    change({
      messages: [...messages, { role: 'user', content: sentText(question) }],
      reply: '',
      phase: null,
      startedAt: Date.now(),
      answers: new Map(),
      ...(spoken === undefined && suggestion === undefined && { text: '' }),
    })
    setWaiting([...waiting, question])
    voice.beginReply()

    let attachments: ChatAttachment[]
    try {
      attachments = await Promise.all(taken.files.map(readAttachment))
    } catch {
      if (!isMine()) return
      running = null
      takeBack(taken, question)
      voice.rest()
      showAlert("Couldn't attach it", 'A file is not on this phone any more. Take it out, and add it again.')
      return
    }
    if (!isMine()) return

    let thread = current
    if (!thread) {
      try {
        const saveId = stepOf(threadSaveId, `${mode} ${project?.id ?? ''}`.trim())
        thread = await chatApi.createThread({ mode, project_id: project?.id, pinned: mode !== 'chat' }, { saveId })
        threadSaveId = newSaveId()
      } catch (failure) {
        if (!isMine()) return
        running = null
        takeBack(taken, question)
        voice.rest()
        showAlert("Couldn't start a conversation", errorMessage(failure))
        return
      }
      if (!isMine()) return
      change({ thread, threads: [thread, ...now().threads] })
    }

    const site = nearest()
    const drawing = framed(() => {
      change({ reply: mine.reply })
      voice.read(mine.reply)
    })
    const number = arrived + 1
    question.place = { threadId: thread.id, number }
    const hasArrived = () => {
      mine.isTaken = true
      settleQuestion(question)
    }
    const { done, abort } = chatApi.send(
      thread.id,
      sentText(question),
      {
        onTaken: () => {
          hasArrived()
          if (isMine()) arrived = number
          else mine.abort()
        },
        onText: (text) => {
          hasArrived()
          mine.reply += text
          drawing.soon()
        },
        onPhase: ({ label }) => change({ phase: label || null }),
      },
      {
        attachments,
        projectId: project?.id ?? thread.project_id ?? undefined,
        voiceMode: spoken !== undefined || voice.now().on,
        onSite: site ? { projectId: site.project.id, distanceM: site.distanceM } : undefined,
      },
    )
    mine.isSent = true
    mine.abort = () => {
      drawing.cancel()
      abort()
    }

    const end = await done.catch((failure: unknown) => ({ failure }))
    if (!isMine()) return
    drawing.cancel()
    // Until its last words wait to be spoken, the silence must not start a turn of listening.
    mine.isOver = true
    if ('failure' in end) {
      mine.reply = withoutHalfTag(mine.reply)
      const hasCome = shownBlocks(mine.reply).length > 0
      settle(hasCome ? { role: 'assistant', content: mine.reply } : errorRow(end.failure))
    } else {
      hasArrived()
      if (end.queued) markQueued()
      else settle(...assistant(mine.reply))
      loadThreads()
    }
    await voice.read(mine.reply, true)
    if (!isMine()) return
    running = null
    voice.endReply()
    const isLost = 'failure' in end ? !(end.failure instanceof ApiError) && mine.reply === '' : end.queued
    quietly(isLost ? lookForAnswer(thread.id, question) : lookForEarlier(thread.id))
  }

  const errorRow = (failure: unknown): Message => ({
    role: 'assistant',
    content: errorMessage(failure),
    mark: 'error',
  })

  /** The reply that is being written already answers it too. */
  function markQueued(): void {
    const { messages } = now()
    const last = messages.at(-1)
    change({ messages: last ? [...messages.slice(0, -1), { ...last, mark: 'queued' }] : [], reply: null, phase: null })
  }

  return {
    ...state,
    isReplying,
    loadThreads,
    openThread,
    newChat,
    send,

    loadModes: async () => {
      const modes = await loadChatModes().catch(() => null)
      if (modes) change({ modes })
    },

    archive: (threadId) => {
      archived.add(threadId)
      chatApi.archiveThread(threadId).catch(() => archived.delete(threadId))
      change({ threads: now().threads.filter(({ id }) => id !== threadId) })
      if (now().thread?.id === threadId) newChat()
    },

    close: () => {
      moves++
      leave()
      stopSpeaking()
    },

    answer: (choiceId, answer) => change({ answers: new Map(now().answers).set(choiceId, answer) }),

    stop: () => {
      const { thread } = now()
      const wasSent = running?.isSent
      leave(true)
      stopSpeaking()
      if (thread && wasSent)
        chatApi
          .stop(thread.id)
          .catch(() => undefined)
          .then(loadThreads)
    },
  }
}
