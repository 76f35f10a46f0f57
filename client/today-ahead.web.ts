import { letInAhead } from '@/client/gate-ahead.web'
import { signedInUserId } from '@/client/requests/signed-in'
import { today } from '@/client/today'

/**
 * A browser runs this file while most of the app is still on its way (metro.config.js names it). On a slow connection
 * that takes seconds, in which the answers for Today can come too.
 */

/** On a fast connection the app is there by then. It draws first, and then asks for itself. */
const APP_MAY_TAKE_MS = 100

let isAppHere = false
document.addEventListener('DOMContentLoaded', () => {
  isAppHere = true
})

const asked = new Map<() => Promise<unknown>, Promise<unknown>>()
let askedFor: string | null = null

function askFor(userId: string): void {
  if (isAppHere || location.pathname !== '/home') return
  askedFor = userId
  for (const load of Object.values(today)) {
    const answer = load()
    answer.catch(() => undefined) // whoever takes it asks again
    asked.set(load, answer)
  }
}

letInAhead.then((userId) => {
  if (userId) setTimeout(() => askFor(userId), APP_MAY_TAKE_MS)
})

/** Loads with the answer that was asked for ahead: the first time only, and never with another person's. */
export const orAskedAhead =
  <Answer>(load: () => Promise<Answer>): (() => Promise<Answer>) =>
  async () => {
    const answer = asked.get(load) as Promise<Answer> | undefined
    asked.delete(load)
    return answer && (await signedInUserId()) === askedFor ? answer.catch(load) : load()
  }
