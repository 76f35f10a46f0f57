import type { Session } from '@supabase/supabase-js'
import { secureStore } from '@/client/platform/secure-store'
import { sessionStorageIn } from '@/client/session-storage'

export const secureSessionStorage = sessionStorageIn(secureStore)

/** The session that lies under a key of this phone's store, however old its token is. */
export async function storedUnder(key: string): Promise<Session | null> {
  const stored = await secureSessionStorage.getItem(key)
  const session: Session | null = stored ? JSON.parse(stored) : null
  return session?.user ? session : null
}
