/** The tabs of a browser share one store. */
const LOCK = 'tarnel.kept'

export const otherPages = {
  onStored: (listener: (key: string, text: string) => void): void => {
    globalThis.addEventListener?.('storage', ({ key, newValue }) => {
      if (key !== null && newValue !== null) listener(key, newValue)
    })
  },
  /** An address without https has no locks: there only two changes of the same moment get into each other's way. */
  alone: async <Result>(work: () => Promise<Result>): Promise<Result> =>
    globalThis.navigator?.locks ? navigator.locks.request(LOCK, work) : work(),
}
