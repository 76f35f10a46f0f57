import { type SetStateAction, useEffect, useLayoutEffect, useRef, useSyncExternalStore } from 'react'
import { supabase } from '@/client/supabase'

/**
 * On a poor signal people leave a screen while something is still on its way. When that fails, what they typed must be
 * there as they come back, and so must the photos they took: the phone has no other copy of them. So this state outlives
 * its screen, as long as the app runs and the person is signed in.
 */

let kept = new Map<string, unknown>()
const listeners = new Set<() => void>()

supabase.auth.onAuthStateChange((event) => {
  if (event === 'SIGNED_OUT') kept = new Map()
})

function onChange(listener: () => void) {
  listeners.add(listener)
  return () => void listeners.delete(listener)
}

/** For the person who is signed in now: what ends after they have signed out changes nothing that the next one sees. */
export function keptValue<Value>(name: string, initial: Value) {
  const own = kept
  const read = (): Value => (own.has(name) ? (own.get(name) as Value) : initial)
  const set = (next: SetStateAction<Value>): void => {
    own.set(name, next instanceof Function ? next(read()) : next)
    for (const listener of [...listeners]) listener()
  }
  return { read, set }
}

/**
 * Like `useState`, under a name that says what it is of. What isn't needed any more when the screen is left ends with it,
 * as other state does.
 */
export function useKept<Value>(name: string, initial: Value, isNeeded: (value: Value) => boolean = () => true) {
  const { read, set } = keptValue(name, initial)
  const value = useSyncExternalStore(onChange, read, read)

  const ended = useRef<() => boolean>(() => false)
  useLayoutEffect(() => {
    ended.current = () => !isNeeded(value)
  })
  useEffect(
    () => () => {
      if (ended.current()) kept.delete(name)
    },
    [name],
  )
  return [value, set] as const
}
