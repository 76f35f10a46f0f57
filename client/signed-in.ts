import { heldSession, supabase } from '@/client/supabase'

/** The signed-in person's id from the session on this device, or null. Who they are needs no signal. */
export async function signedInUserId(): Promise<string | null> {
  const session = (await heldSession()) ?? (await supabase.auth.getSession()).data.session
  return session?.user.id ?? null
}
