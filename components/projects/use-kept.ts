import { useFocusEffect } from 'expo-router'
import { type SetStateAction, useCallback, useEffect, useLayoutEffect, useRef, useSyncExternalStore } from 'react'
import { supabase } from '@/client/supabase'
import type { Load } from '@/components/ui/use-load'

/**
 * On a poor signal people leave a screen while something is still on its way. When that fails, what they typed must be
 * there as they come back, and so must the photos they took: the phone has no other copy of them. So this state outlives
 * its screen, as long as the app runs and the person is signed in.
 */

const kept = new Map<string, unknown>()
const listeners = new Set<() => void>()

supabase.auth.onAuthStateChange((event) => {
  if (event === 'SIGNED_OUT') kept.clear()
})

function onChange(listener: () => void) {
  listeners.add(listener)
  return () => void listeners.delete(listener)
}

const read = <Value>(name: string, initial: Value): Value => (kept.has(name) ? (kept.get(name) as Value) : initial)

/** Changes it from outside its screen. */
export function keep<Value>(name: string, initial: Value, next: SetStateAction<Value>): void {
  kept.set(name, next instanceof Function ? next(read(name, initial)) : next)
  for (const listener of [...listeners]) listener()
}

/**
 * Like `useState`, under a name that says what it is of. What isn't needed any more when the screen is left ends with it,
 * as other state does.
 */
export function useKept<Value>(name: string, initial: Value, isNeeded: (value: Value) => boolean = () => true) {
  const readNow = () => read(name, initial)
  const value = useSyncExternalStore(onChange, readNow, readNow)
  const set = (next: SetStateAction<Value>) => keep(name, initial, next)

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

const shown = new Map<string, Load<never>>()

/**
 * What a screen loads, for an action that may end after the screen was left and opened again: then the one that is there
 * now has to show what changed.
 */
export function useShownLoad<T>(name: string, load: Load<T>): () => Load<T> {
  useFocusEffect(
    useCallback(() => {
      const own = load as never
      shown.set(name, own)
      return () => {
        if (shown.get(name) === own) shown.delete(name)
      }
    }, [name, load]),
  )
  return () => (shown.get(name) as Load<T> | undefined) ?? load
}
