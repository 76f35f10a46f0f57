import { isInFront, onFrontChange } from '@/client/platform/app-state'
import { audio } from '@/client/platform/audio'
import { recogniser } from '@/client/platform/recogniser'
import { vocabulary } from '@/client/speech/vocabulary'
import { orAfter } from '@/client/time-limit'

/**
 * One turn of listening: from the tap on the microphone to the words that were said. The recogniser ends by itself every
 * now and then, so within a turn it is started again and its words are put together. The turn ends after a silence, after
 * a minute, or when it is stopped.
 */

const TURN_MS = 60_000
/** The longest silence before the first words, and after them. */
const FIRST_SILENCE_MS = 8000
const SILENCE_MS = 1800
const MOST_RESTARTS = 20

const NO_RECOGNISER =
  'Talking to Tarnel needs the Tarnel app build — the development client can’t use the microphone for this.'
const NO_PERMISSION = 'Allow the microphone and speech recognition for Tarnel in Settings.'

export interface ListenHandlers {
  /** Takes all words of the turn so far. */
  onPartial: (words: string) => void
  onFinal: (words: string) => void
  /** The turn is over, whether or not there were words. */
  onEnd: () => void
  onError: (message: string) => void
}

/** Ends the turn. Its words are thrown away unless `keep` is true. */
export type StopListening = (keep?: boolean) => void

let available: boolean | undefined

/**
 * Settles when the last turn has ended. A phone has one recogniser, and tells every turn of its end: one that began before
 * would take the end of the last for its own.
 */
let lastTurn: Promise<void> = Promise.resolve()
const LONGEST_END_MS = 1000
/** An iPhone tells of a turn that was thrown away once more, a moment after its end, and ends whatever runs then. */
const AFTERMATH_MS = 200

export function canListen(): boolean {
  available ??= recogniser.isAvailable()
  return available
}

/** Settles at once while the app is in front, else a moment after it comes back, or after the limit. */
export function whenAppActive(delay = 400, limit = 5000): Promise<void> {
  if (isInFront()) return Promise.resolve()
  return new Promise((resolve) => {
    const settle = () => {
      leave()
      clearTimeout(timer)
      setTimeout(resolve, delay)
    }
    const leave = onFrontChange((inFront) => {
      if (inFront) settle()
    })
    const timer = setTimeout(settle, limit)
  })
}

/** `isWanted` is asked once more before the microphone opens, for a person may leave while the phone asks them for it. */
export async function listen(handlers: ListenHandlers, isWanted = () => true): Promise<StopListening> {
  const refusal = canListen() ? ((await mayListen()) ? null : NO_PERMISSION) : NO_RECOGNISER
  if (refusal) {
    handlers.onError(refusal)
    return () => undefined
  }
  await orAfter(LONGEST_END_MS, undefined, lastTurn)
  await audio.isFree()
  await whenAppActive()
  if (!isWanted()) return () => undefined
  return startTurn(handlers, vocabulary())
}

const mayListen = (): Promise<boolean> => recogniser.askPermission().catch(() => false)

const join = (...parts: string[]): string => parts.join(' ').replace(/\s+/g, ' ').trim()

function startTurn(handlers: ListenHandlers, phrases: string[]): StopListening {
  const startedAt = Date.now()
  /** The words of earlier runs of the recogniser, then of this one: what is settled, and what may still change. */
  let committed = ''
  let settled = ''
  let partial = ''
  let restarts = 0
  let isFinished = false
  let isStopAsked = false
  let isCancelled = false
  let isOver = false
  let wasInterrupted = false
  let resumesLater = false
  let isWaitingForApp = false
  let silence: ReturnType<typeof setTimeout> | undefined
  let letNextBegin = () => {}
  lastTurn = new Promise((resolve) => {
    letNextBegin = resolve
  })

  const words = () => join(committed, settled, partial)

  function endAfterSilence(delay: number): void {
    clearTimeout(silence)
    silence = setTimeout(finish, delay)
  }

  /** Asks the recogniser to stop; its end then ends the turn. */
  function finish(): void {
    if (isStopAsked) return
    isStopAsked = true
    isFinished = true
    clearTimeout(silence)
    try {
      if (isCancelled) recogniser.cancel()
      else recogniser.stop()
    } catch {
      // It has stopped by itself.
    }
    if (isWaitingForApp) wrapUp()
  }

  function wrapUp(): void {
    if (isOver) return
    isOver = true
    clearTimeout(silence)
    clearTimeout(wholeTurn)
    unsubscribe()
    if (isCancelled) setTimeout(letNextBegin, AFTERMATH_MS)
    else letNextBegin()
    const heard = words()
    if (!isCancelled && heard) handlers.onFinal(heard)
    handlers.onEnd()
  }

  function run(): boolean {
    try {
      recogniser.start(phrases)
      return true
    } catch {
      wrapUp()
      return false
    }
  }

  async function resumeInFront(): Promise<void> {
    isWaitingForApp = true
    await whenAppActive()
    isWaitingForApp = false
    if (isOver) return
    if (isFinished) wrapUp()
    else if (run()) endAfterSilence(FIRST_SILENCE_MS)
  }

  const unsubscribe = recogniser.subscribe({
    onResult: (transcript, isFinal) => {
      const heard = transcript.trim()
      if (!heard) return
      if (isFinal) settled = join(settled, heard)
      partial = isFinal ? '' : heard
      handlers.onPartial(words())
      if (!isFinished) endAfterSilence(SILENCE_MS)
    },
    onError: (code, message) => {
      if (code === 'interrupted' && !words() && !wasInterrupted && !isFinished) {
        wasInterrupted = true
        resumesLater = true
      } else if (code !== 'aborted' && code !== 'no-speech' && !isFinished) {
        isFinished = true
        handlers.onError(message || 'The microphone stopped.')
      }
    },
    onEnd: () => {
      if (isFinished || Date.now() - startedAt >= TURN_MS || restarts >= MOST_RESTARTS) return wrapUp()
      committed = words()
      settled = ''
      partial = ''
      restarts++
      if (!resumesLater) return void run()
      resumesLater = false
      resumeInFront()
    },
  })
  const wholeTurn = setTimeout(finish, TURN_MS)
  if (run()) endAfterSilence(FIRST_SILENCE_MS)

  return (keep = false) => {
    if (!keep) isCancelled = true
    finish()
  }
}
