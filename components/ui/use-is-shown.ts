import { useCallback, useEffect, useRef } from 'react'

/** Tells whether the screen is still there, for answers that may come after it was left. */
export function useIsShown(): () => boolean {
  const isShown = useRef(true)
  useEffect(() => {
    isShown.current = true
    return () => {
      isShown.current = false
    }
  }, [])
  return useCallback(() => isShown.current, [])
}
