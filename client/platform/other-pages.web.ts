/** The tabs of a browser share one store. */
const LOCK = 'tarnel.kept'
/** What one has stored reaches the others a moment later. Until then they read what stood there before, and would build on it. */
const UNTIL_READ_MS = 150

export const otherPages = {
  onStored: (listener: (key: string, text: string) => void): void => {
    globalThis.addEventListener?.('storage', ({ key, newValue }) => {
      if (key !== null && newValue !== null) listener(key, newValue)
    })
  },
  /** An address without https has no locks: there only two changes of the same moment get into each other's way. */
  alone: async <Result>(work: () => Promise<Result>): Promise<Result> => {
    if (!globalThis.navigator?.locks) return work()
    return navigator.locks.request(LOCK, () =>
      work().finally(() => new Promise((resolve) => setTimeout(resolve, UNTIL_READ_MS))),
    )
  },
}
