/** In a browser a page opens in a tab of its own, and a sign-in page in a small window. */
import type { BrowserLook } from '@/client/platform/in-app-browser'
import { isSafeToOpen } from '@/client/platform/link-opener.web'

export async function openInAppBrowser(address: string, _look?: BrowserLook): Promise<void> {
  const tab = isSafeToOpen(address) ? window.open(address, '_blank') : null
  if (!tab) throw new Error('The browser didn’t open the page.')
  tab.opener = null
}

export async function openSignInPage(address: string, returnAddress: string): Promise<string | null> {
  const { openAuthSessionAsync } = await import('expo-web-browser')
  const result = await openAuthSessionAsync(address, returnAddress)
  return result.type === 'success' ? result.url : null
}

export async function finishSignInPage(): Promise<void> {
  const { maybeCompleteAuthSession } = await import('expo-web-browser')
  maybeCompleteAuthSession()
}
