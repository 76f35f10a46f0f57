/** A browser has no encrypted store for pages. Its own storage, which only this address can read, takes the place. */
import { pageStorage } from '@/client/platform/page-storage'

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
}
