import { useSyncExternalStore } from 'react'
import { createListeners } from '@/client/requests/listeners'

/**
 * State that stands beside the drawing. What runs for long, such as a reply that streams in or a turn of listening,
 * reads it as it is at that moment, not as it was when it began.
 */
export interface LiveState<T> {
  now: () => T
  change: (change: Partial<T>) => void
  onChange: (listener: () => void) => () => void
}

export function liveState<T extends object>(initial: T): LiveState<T> {
  let current = initial
  const changes = createListeners()
  return {
    now: () => current,
    change: (change) => {
      current = { ...current, ...change }
      changes.tell()
    },
    onChange: changes.add,
  }
}

/**
 * What a component needs of it, and no more: it is drawn again only when that changes. `pick` gives one of the values
 * or works out a text, a number or a truth, never a new record.
 */
export function useLiveState<T, Part>(state: LiveState<T>, pick: (now: T) => Part): Part {
  const read = () => pick(state.now())
  return useSyncExternalStore(state.onChange, read, read)
}
