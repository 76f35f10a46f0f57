/**
 * The browser's storage for this address, for the web files of the two stores. Where it is switched off, or there is no
 * browser (tests), memory takes its place and lasts as long as the page.
 */
function openStorage(): Storage | null {
  try {
    return globalThis.localStorage ?? null
  } catch {
    return null // a browser that blocks storage throws on the first touch
  }
}

const kept = openStorage()
const memory = new Map<string, string>()

export const pageStorage = {
  getItem: (key: string): string | null => (kept ? kept.getItem(key) : (memory.get(key) ?? null)),
  setItem: (key: string, value: string): void => {
    if (kept) kept.setItem(key, value)
    else memory.set(key, value)
  },
  removeItem: (key: string): void => {
    if (kept) kept.removeItem(key)
    else memory.delete(key)
  },
  keys: (): string[] => (kept ? Object.keys(kept) : [...memory.keys()]),
}
