import { readOwnProfile } from '@/client/own-profile'
import { keyValueStore } from '@/client/platform/key-value-store'
import { signedInUserId } from '@/client/requests/signed-in'

/** Which firm somebody belongs to. The phone remembers it, because what it holds for them must be there without a signal. */

const keyOf = (userId: string) => `tarnel.firm.${userId}`

/** The firm as it was when this phone last heard of it. */
export const lastFirm = (userId: string): Promise<string | null> =>
  keyValueStore.getItem(keyOf(userId)).catch(() => null)

/** The firm as it is now. Null without a connection, and for somebody who has none. */
export async function readFirm(userId: string): Promise<string | null> {
  const { data } = await readOwnProfile(userId)
  const firm = data?.organisation_id ?? null
  if (firm) await keyValueStore.setItem(keyOf(userId), firm).catch(() => undefined)
  return firm
}

/** The firm of whoever is signed in, asked for only where this phone has never heard of it. */
export async function ownFirm(): Promise<string | null> {
  const userId = await signedInUserId()
  return userId && ((await lastFirm(userId)) ?? (await readFirm(userId)))
}
