import { pageStorage } from '@/client/platform/page-storage'

export const keyValueStore = {
  getItem: async (key: string): Promise<string | null> => pageStorage.getItem(key),
  setItem: async (key: string, value: string): Promise<void> => void pageStorage.setItem(key, value),
  removeItem: async (key: string): Promise<void> => pageStorage.removeItem(key),
  keys: async (): Promise<string[]> => pageStorage.keys(),
}
