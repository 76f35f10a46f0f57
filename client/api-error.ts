/** A request that the web app or the API service refused. Its message is the sentence to show. */
export class ApiError extends Error {
  /** The refusal as the web app sent it. */
  body?: unknown

  constructor(
    message: string,
    readonly status: number,
    readonly code?: string,
  ) {
    super(message)
    this.name = 'ApiError'
  }
}

/** What a request fails with when its time is up, and when it could not be sent at all. */
export const TOO_SLOW = 'Tarnel took too long to answer. Check your connection and try again.'
export const NO_CONNECTION = 'Network error — check your connection.'

/** A record's field, or undefined when the value is no record. */
export const fieldOf = (value: unknown, name: string): unknown =>
  typeof value === 'object' && value !== null ? (value as Record<string, unknown>)[name] : undefined

/** The sentence a screen shows for any failure. */
export function errorMessage(failure: unknown): string {
  if (failure instanceof ApiError && failure.status === 403) return failure.message || "You don't have access to this."
  // A failed database call gives a plain record, and puts the name of the error before its message.
  const message = fieldOf(failure, 'message')
  if (typeof message !== 'string') return String(failure)
  return [TOO_SLOW, NO_CONNECTION].find((sentence) => message.endsWith(sentence)) ?? message
}

/** The sentence in the body of a refusal of the API service. */
export function apiErrorMessage(error: unknown, status?: number): string {
  const sentence = [fieldOf(error, 'message'), fieldOf(error, 'error'), error].find(
    (text): text is string => typeof text === 'string' && text !== '',
  )
  return sentence ?? (status ? `Request failed (${status})` : 'Request failed')
}
