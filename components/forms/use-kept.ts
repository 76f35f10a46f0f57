import { useSyncExternalStore } from 'react'
import { keptValue, onKeptChange } from '@/client/kept'

/** State that stays on the phone until it is cleared: see `client/kept.ts`. `initial` must stay the same record. */
export function useKept<Value>(name: string, initial: Value) {
  const kept = keptValue(name, initial)
  return { ...kept, value: useSyncExternalStore(onKeptChange, kept.read, kept.read) }
}
