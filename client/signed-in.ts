import { supabase } from '@/client/supabase'

/** The signed-in person's id from the session on this device, or null. */
export async function signedInUserId(): Promise<string | null> {
  const { data, error } = await supabase.auth.getSession()
  return error ? null : (data.session?.user.id ?? null)
}
