import { errorMessage, isInDoubt, NO_CONNECTION, TOO_SLOW } from '@/client/api-error'

/** What the forms of leads say when a request failed. */

const LOST_CONNECTION = /network request failed|failed to fetch|timed? ?out/i

const isConnection = (message: string): boolean =>
  message === NO_CONNECTION || message === TOO_SLOW || LOST_CONNECTION.test(message)

/** Of something that was only read. */
export function connectionMessage(failure: unknown): string {
  const message = errorMessage(failure)
  return isConnection(message) ? 'No connection. Nothing was saved: try again when you have signal.' : message
}

/** Of something that was saved: when no answer came it may be there all the same. `isKept` says where the words are. */
export function savingMessage(failure: unknown, isKept = false): string {
  const message = errorMessage(failure)
  if (!isInDoubt(failure)) return message
  const kept = isKept ? ', and everything you typed is still here' : ''
  return isConnection(message)
    ? `No connection. It may have gone through${kept}: try again when you have signal, it is saved only once.`
    : `${message} It may have gone through${kept}: try again to be sure, it is saved only once.`
}
