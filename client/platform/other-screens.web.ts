const AGAIN_MS = 10_000

/**
 * In a browser the code of most screens comes after the first one is drawn: before a tap needs it, but not in the way of
 * what is needed now. The page names its address; a development server has none.
 */
export function fetchOtherScreens(): void {
  const { __loadBundleAsync: load } = globalThis as { __loadBundleAsync?: (address: string) => Promise<void> }
  const address = document.querySelector<HTMLMetaElement>('meta[name=other-screens]')?.content
  // A screen that is opened without it fetches it again, but may then have no connection.
  if (address) load?.(address).catch(() => setTimeout(fetchOtherScreens, AGAIN_MS))
}
