/** "Back" may bring a page as it was when it was left, with all that it showed then. */
export function onBroughtBack(listener: () => void): () => void {
  const tell = ({ persisted }: PageTransitionEvent) => persisted && listener()
  window.addEventListener('pageshow', tell)
  return () => window.removeEventListener('pageshow', tell)
}

export const startAfresh = (): void => location.reload()
