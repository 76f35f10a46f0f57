import { useRef, useState } from 'react'
import { errorMessage } from '@/client/api-error'
import { showAlert } from '@/client/platform/dialogs'

export interface Busy {
  /** Whether the action of a row, or of a form, is on its way. */
  has: (key: string) => boolean
  /** A failure shows an alert with this title. A second tap on what is on its way does nothing. */
  run: (key: string, failure: string, action: () => Promise<unknown>) => Promise<void>
}

/** Several rows may be busy at once: on a slow connection people go on to the next. */
export function useBusy(sentenceOf: (failure: unknown) => string = errorMessage): Busy {
  const running = useRef<ReadonlySet<string>>(new Set())
  const [shown, setShown] = useState(running.current)
  const change = (next: ReadonlySet<string>) => {
    running.current = next
    setShown(next)
  }
  return {
    has: (key) => shown.has(key),
    run: async (key, title, action) => {
      if (running.current.has(key)) return
      change(new Set([...running.current, key]))
      try {
        await action()
      } catch (failure) {
        showAlert(title, sentenceOf(failure))
      } finally {
        change(new Set([...running.current].filter((other) => other !== key)))
      }
    },
  }
}
