/**
 * A browser tells of its back button only once it has gone back. When a listener has dealt with the press, it is sent
 * forward again, and the router, which listens later, hears of neither.
 */
const listeners: (() => boolean)[] = []
let isReturning = false

function onPop(event: PopStateEvent): void {
  if (!isReturning && ![...listeners].reverse().some((listener) => listener())) return
  event.stopImmediatePropagation()
  if (!isReturning) history.forward()
  isReturning = !isReturning
}

if (typeof window !== 'undefined') window.addEventListener('popstate', onPop, { capture: true })

export function onBackButton(listener: () => boolean): () => void {
  listeners.push(listener)
  return () => {
    listeners.splice(listeners.indexOf(listener), 1)
  }
}
