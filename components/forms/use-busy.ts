import { useState } from 'react'
import { showAlert } from '@/client/platform/dialogs'
import { errorMessage } from '@/client/requests/api-error'

export interface Busy {
  /** Whether the action of this row, or form, was the last to start and none has ended since. */
  has: (key: string) => boolean
  /** A failure shows an alert with this title. */
  run: (key: string, failure: string, action: () => Promise<unknown>) => Promise<void>
}

/** Marks the row whose action runs. There is one mark for the whole screen: an action on another row moves it there. */
export function useBusy(sentenceOf: (failure: unknown) => string = errorMessage): Busy {
  const [marked, setMarked] = useState<string | null>(null)
  return {
    has: (key) => key === marked,
    run: async (key, title, action) => {
      setMarked(key)
      try {
        await action()
      } catch (failure) {
        showAlert(title, sentenceOf(failure))
      } finally {
        setMarked(null)
      }
    },
  }
}
