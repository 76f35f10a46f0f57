import { forgetThisPhone } from '@/client/push'
import { supabase } from '@/client/supabase'

/** Ends the session on this phone only, which from then on gets no alerts. Gives the failure when it could not end. */
export async function signOutOfThisPhone(): Promise<Error | null> {
  await forgetThisPhone('sign_out').catch(() => undefined)
  const { error } = await supabase.auth.signOut({ scope: 'local' })
  return error
}
