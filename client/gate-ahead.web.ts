import { heldSession } from '@/client/requests/signed-in'
import { type SigninGate, signinGateOf } from '@/client/requests/signin-gate'

/**
 * A browser runs this file while most of the app is still on its way (metro.config.js names it). Whoever was signed in
 * the last time is asked about at once, so that the first words don't wait for that answer too.
 */

let asked: { token: string; gate: Promise<SigninGate> } | null = null

/** The id of whoever was signed in the last time, once they may use the app. Null when they may not, or nobody was. */
export const letInAhead: Promise<string | null> = heldSession()
  .then(async (session) => {
    if (!session) return null
    asked = { token: session.access_token, gate: signinGateOf() }
    return (await asked.gate) === 'open' ? session.user.id : null
  })
  .catch(() => null)

/** The answer for the session with that token, for the first check only: later ones ask anew. */
export function gateAskedAhead(token: string | undefined): Promise<SigninGate> | null {
  const gate = asked?.token === token ? asked?.gate : null
  asked = null
  return gate ?? null
}
