import { type ReactNode, useEffect, useState } from 'react'
import { Loading } from './states'

const LONGEST_WAIT_MS = 5_000

export interface WaitsForAboveProps {
  /** What stands above has been read, or could not be. */
  isRead: boolean
  /** Stands in the place of `children` until then. */
  meanwhile?: ReactNode
  children: ReactNode
}

/**
 * Holds back what stands below something that is still being read, so that it never slides away from under a finger.
 * But a request may take a minute, and then the rest of the screen is worth more than its standing still.
 */
export function WaitsForAbove({ isRead, meanwhile = <Loading />, children }: WaitsForAboveProps) {
  // It stays when something above is read again.
  const [isShown, setIsShown] = useState(isRead)
  if (isRead && !isShown) setIsShown(true)
  useEffect(() => {
    if (isShown) return
    const timer = setTimeout(() => setIsShown(true), LONGEST_WAIT_MS)
    return () => clearTimeout(timer)
  }, [isShown])
  return isShown ? children : meanwhile
}
