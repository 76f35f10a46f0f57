import { useFocusEffect } from 'expo-router'
import { useCallback, useRef } from 'react'

/** Tells whether no other screen lies over this one, for what would open or close one by itself. */
export function useIsInFront(): () => boolean {
  const isInFront = useRef(true)
  useFocusEffect(
    useCallback(() => {
      isInFront.current = true
      return () => {
        isInFront.current = false
      }
    }, []),
  )
  return useCallback(() => isInFront.current, [])
}
