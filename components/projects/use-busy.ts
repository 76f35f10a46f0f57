import { errorMessage } from '@/client/api-error'
import { showAlert } from '@/client/platform/dialogs'
import { useKept } from './use-kept'

export interface Busy {
  /** Whether the action of a row, or of a form, is on its way. */
  has: (key: string) => boolean
  /** A failure shows an alert with this title. A second tap on what is on its way does nothing. */
  run: (key: string, failure: string, action: () => Promise<unknown>) => Promise<void>
}

const NOTHING: ReadonlySet<string> = new Set()

/**
 * Several rows may be busy at once: on a slow connection people go on to the next. The name says whose rows they are, so
 * that they are still busy for somebody who has left the screen and comes back.
 */
export function useBusy(name: string, sentenceOf: (failure: unknown) => string = errorMessage): Busy {
  const [running, setRunning] = useKept(`${name} busy`, NOTHING)
  return {
    has: (key) => running.has(key),
    run: async (key, title, action) => {
      let isFree = false
      setRunning((now) => {
        isFree = !now.has(key)
        return new Set(now).add(key)
      })
      if (!isFree) return
      try {
        await action()
      } catch (failure) {
        showAlert(title, sentenceOf(failure))
      } finally {
        setRunning((now) => new Set([...now].filter((other) => other !== key)))
      }
    },
  }
}
