/* In a browser the app is in front while its tab is the one shown. */

const page = typeof document === 'undefined' ? null : document

export const isInFront = (): boolean => page?.visibilityState !== 'hidden'

export function onFrontChange(listener: (inFront: boolean) => void): () => void {
  const tell = () => listener(isInFront())
  page?.addEventListener('visibilitychange', tell)
  return () => page?.removeEventListener('visibilitychange', tell)
}
