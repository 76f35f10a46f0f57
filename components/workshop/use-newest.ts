import { useRef, useState } from 'react'

/** A state that also gives its newest value to what began before it changed. */
export function useNewest<T>(initial: T | (() => T)) {
  const [value, setValue] = useState(initial)
  const newest = useRef(value)
  const [access] = useState(() => ({
    read: () => newest.current,
    set: (next: T | ((now: T) => T)) => {
      newest.current = next instanceof Function ? next(newest.current) : next
      setValue(() => newest.current)
    },
  }))
  return { value, ...access }
}
