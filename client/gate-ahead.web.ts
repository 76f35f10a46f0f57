import { heldSession } from '@/client/requests/signed-in'
import { type SigninGate, signinGateOf } from '@/client/requests/signin-gate'

/**
 * A browser runs this file while most of the app is still on its way (metro.config.js names it). Whoever was signed in
 * the last time is asked about at once, so that the first words don't wait for that answer too.
 */

let asked: { token: string; gate: Promise<SigninGate> } | null = null

heldSession()
  .then((session) => {
    if (session) asked = { token: session.access_token, gate: signinGateOf() }
  })
  .catch(() => undefined)

/** The answer for the session with that token, for the first check only: later ones ask anew. */
export function gateAskedAhead(token: string | undefined): Promise<SigninGate> | null {
  const gate = asked?.token === token ? asked?.gate : null
  asked = null
  return gate ?? null
}
