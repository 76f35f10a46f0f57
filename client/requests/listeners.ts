/** Whoever wants to hear of something. `add` gives back what takes a listener away again. */
export function createListeners<News = void>() {
  const listeners = new Set<(news: News) => void>()
  return {
    add: (listener: (news: News) => void): (() => void) => {
      listeners.add(listener)
      return () => {
        listeners.delete(listener)
      }
    },
    tell: (news: News): void => {
      for (const listener of [...listeners]) listener(news)
    },
  }
}
