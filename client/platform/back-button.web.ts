/**
 * A browser tells of its back button only once it has gone back. When a listener has dealt with the press, it is sent
 * forward again, and the router, which listens later, hears of neither.
 */
const listeners: (() => boolean)[] = []
let isReturning = false

/**
 * After the app has left a screen by itself, the router takes the browser back too. That is no press. The browser may tell
 * of two such steps as one, or of none, so they are soon forgotten.
 */
let ownSteps = 0
const FORGOTTEN_MS = 1000

function watchOwnSteps(): void {
  const go = history.go.bind(history)
  let forgetting: ReturnType<typeof setTimeout>
  history.go = (steps) => {
    ownSteps++
    clearTimeout(forgetting)
    forgetting = setTimeout(() => {
      ownSteps = 0
    }, FORGOTTEN_MS)
    go(steps)
  }
}

function onPop(event: PopStateEvent): void {
  if (ownSteps > 0) {
    ownSteps--
    return
  }
  if (!isReturning && ![...listeners].reverse().some((listener) => listener())) return
  event.stopImmediatePropagation()
  if (!isReturning) history.forward()
  isReturning = !isReturning
}

if (typeof window !== 'undefined') {
  watchOwnSteps()
  window.addEventListener('popstate', onPop, { capture: true })
}

export function onBackButton(listener: () => boolean): () => void {
  listeners.push(listener)
  return () => {
    listeners.splice(listeners.indexOf(listener), 1)
  }
}
