/** A browser has no encrypted store for pages. Its own storage, which only this address can read, takes the place. */
import { pageStorage } from '@/client/platform/page-storage'
import { orAfter } from '@/client/requests/time-limit'

const LONGEST_WAIT_MS = 2_000

const at = (key: string) => `secure.${key}`

export const secureStore = {
  getItem: async (key: string): Promise<string | null> => pageStorage.getItem(at(key)),
  setItem: async (key: string, value: string): Promise<void> => {
    if (pageStorage.setItem(at(key), value)) return
    // Where only memory has room, the old value would be back with the next page: a piece of a session that has ended.
    pageStorage.removeItem(at(key))
    pageStorage.setItem(at(key), value)
  },
  removeItem: async (key: string): Promise<void> => pageStorage.removeItem(at(key)),
  /**
   * Runs this while no other tab does the same. An address without https has no locks, a browser that blocks storage
   * refuses them, and a tab that was put to sleep may hold one for hours: then it runs all the same.
   */
  alone: async <Result>(work: () => Promise<Result>): Promise<Result> => {
    let running: Promise<Result> | undefined
    const run = () => {
      running ??= work()
      return running
    }
    const lock = globalThis.navigator?.locks?.request('tarnel.secure', run).catch(() => undefined)
    if (lock) await orAfter(LONGEST_WAIT_MS, undefined, lock)
    return run()
  },
}
