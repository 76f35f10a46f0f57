/* Small texts that the app remembers on this phone and that are no secret. Every key begins with "tarnel.". */
import AsyncStorage from '@react-native-async-storage/async-storage'

export const keyValueStore = {
  getItem: async (key: string): Promise<string | null> => AsyncStorage.getItem(key),
  setItem: async (key: string, value: string): Promise<void> => AsyncStorage.setItem(key, value),
  removeItem: async (key: string): Promise<void> => AsyncStorage.removeItem(key),
  keys: async (): Promise<string[]> => [...(await AsyncStorage.getAllKeys())],
}
