import { pageStorage } from '@/client/platform/page-storage'

/** The tabs of a browser share one store. */
const LOCK = 'tarnel.kept'
/** What one has stored reaches the others a moment later. Until then they read what stood there before, and would build on it. */
const UNTIL_READ_MS = 150

/** A mark in the store tells what is being sent, and counts while the tab that set it holds the lock of the same name. */
const SENDING = 'tarnel.sending.'

/** The last thing that this tab does while the others wait. Null while they may. */
let last: Promise<unknown> | null = null

/** What comes in time is done at once, so that a tab may be closed right after something was typed there. */
async function keepOthersOut(): Promise<void> {
  let before: typeof last
  do {
    before = last
    await Promise.allSettled([before])
    await new Promise((resolve) => setTimeout(resolve, UNTIL_READ_MS))
  } while (before !== last)
  last = null
}

const ignored = () => undefined

export const otherPages = {
  onStored: (listener: (key: string, text: string) => void): void => {
    globalThis.addEventListener?.('storage', ({ key, newValue }) => {
      if (key !== null && newValue !== null) listener(key, newValue)
    })
  },
  /** An address without https has no locks: there only two changes of the same moment get into each other's way. */
  alone: <Result>(work: () => Promise<Result>): Promise<Result> => {
    if (!globalThis.navigator?.locks) return work()
    if (last) {
      const next = last.then(work, work)
      last = next
      return next
    }
    return new Promise((resolve, reject) => {
      const whenAlone = () => {
        const first = work()
        last = first
        resolve(first)
        return keepOthersOut()
      }
      navigator.locks.request(LOCK, whenAlone).catch(reject)
    })
  },
  /** Gives the answer. The other tabs know that it is awaited, until it is there or this tab was closed. */
  sending: <Answer>(id: string, answer: Promise<Answer>): Promise<Answer> => {
    const mark = SENDING + id
    const tellOthers = async () => {
      pageStorage.setItem(mark, '')
      await answer.catch(ignored)
      pageStorage.removeItem(mark)
    }
    globalThis.navigator?.locks?.request(mark, { mode: 'shared' }, tellOthers).catch(ignored)
    return answer
  },
  /** Tells what other tabs have begun to send, and when it has ended. */
  onSending: (listener: (id: string, isSending: boolean) => void): void => {
    const follow = (key: string) => {
      if (!key.startsWith(SENDING)) return
      const tell = (isSending: boolean) => listener(key.slice(SENDING.length), isSending)
      // What has become of it is stored by then.
      const hasEnded = () => otherPages.alone(async () => pageStorage.removeItem(key))
      tell(true)
      navigator.locks
        .request(key, hasEnded)
        .catch(ignored)
        .then(() => tell(false))
    }
    otherPages.onStored(follow)
    for (const key of pageStorage.keys()) follow(key)
  },
}
