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

/**
 * Like `useState`, under a name that says what it is of. With `isNeeded` false it ends with the screen, as other state
 * does: say so of what was typed and never sent.
 */
export function useKept<Value>(name: string, initial: Value, isNeeded = true) {
  const read = () => (kept.has(name) ? (kept.get(name) as Value) : initial)
  const value = useSyncExternalStore(onChange, read, read)
  const set = (next: SetStateAction<Value>) => {
    kept.set(name, next instanceof Function ? next(read()) : next)
    for (const listener of [...listeners]) listener()
  }

  const needed = useRef(isNeeded)
  useLayoutEffect(() => {
    needed.current = isNeeded
  })
  useEffect(
    () => () => {
      if (!needed.current) kept.delete(name)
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
