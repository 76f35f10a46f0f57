import { keyValueStore } from '@/client/platform/key-value-store'
import { signedInUserId } from '@/client/requests/signed-in'

/*
 * Nothing a person says, writes or photographs goes to the AI before they have agreed to it, once for each version of
 * the consent. Whatever is about to hand something over awaits `ensureAiConsent()` and stops quietly on false.
 */

export const AI_CONSENT_VERSION = '2026-10-20'

/** Shows the question. Settles on true when the person agrees, on false when they decline or close it. */
export type AiConsentHost = () => Promise<boolean>

const keyOf = (userId: string) => `tarnel.aiConsent.${userId}`

const agreed = new Set<string>()
let host: AiConsentHost | null = null
let pending: Promise<boolean> | null = null

export function registerAiConsentHost(next: AiConsentHost): () => void {
  host = next
  return () => {
    if (host === next) host = null
  }
}

const signedInUser = (): Promise<string | null> => signedInUserId().catch(() => null)

export async function hasAiConsent(): Promise<boolean> {
  const userId = await signedInUser()
  if (!userId) return false
  if (agreed.has(userId)) return true
  const stored = await keyValueStore.getItem(keyOf(userId)).catch(() => null)
  if (stored !== AI_CONSENT_VERSION) return false
  agreed.add(userId)
  return true
}

export async function ensureAiConsent(): Promise<boolean> {
  if (await hasAiConsent()) return true
  if (pending) return pending
  if (!host) return false
  pending = ask(host)
    .catch(() => false)
    .finally(() => {
      pending = null
    })
  return pending
}

async function ask(askPerson: AiConsentHost): Promise<boolean> {
  const yes = await askPerson()
  // The session may have changed while the question was open.
  const userId = yes ? await signedInUser() : null
  if (userId) {
    agreed.add(userId)
    await keyValueStore.setItem(keyOf(userId), AI_CONSENT_VERSION).catch(() => undefined)
  }
  return yes
}
