import { forgetThisPhone } from '@/client/push'
import { heldSession } from '@/client/requests/signed-in'
import { supabase } from '@/client/requests/supabase'

/** Ends the session on this phone only, which from then on gets no alerts. */
export async function signOutOfThisPhone(): Promise<void> {
  try {
    await forgetThisPhone('sign_out')
  } catch {
    // Nobody is kept signed in for the sake of alerts.
  }
  await endSession()
}

/**
 * Whoever signs out is signed out, also where there is no connection. The auth client's own `signOut` would keep the
 * session until its service has answered, so the session goes first and the service hears of it afterwards. Never fails.
 */
export async function endSession(): Promise<void> {
  // As it is: renewing an old one could take a minute.
  const token = (await heldSession().catch(() => null))?.access_token
  // biome-ignore lint/complexity/useLiteralKeys: it is private, and there is no public way to end a session without an answer
  const removed: Promise<void> | undefined = supabase.auth['_removeSession']?.()
  // Being private, it may go: then the client's own way still signs out, where there is a connection.
  if (!removed) return void (await supabase.auth.signOut({ scope: 'local' }).catch(() => undefined))
  await removed.catch(() => undefined)
  if (token) supabase.auth.admin.signOut(token, 'local').catch(() => undefined)
}
