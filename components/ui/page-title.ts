import { createContext, createElement, type ReactNode, useContext, useEffect, useRef } from 'react'

/** Takes the title of the screen around it. A browser's tab shows it; phones have no place for one. */
export const TitlePlace = createContext<(title: string) => void>(() => undefined)

/** What stands at the head of a screen. */
export interface ScreenHead {
  title: string
  eyebrow: string | null
}

const NO_HEAD: ScreenHead = { title: '', eyebrow: null }

/** Holds the head of the screen around it: see `here.ts`. */
export const HeadPlace = createContext({ current: NO_HEAD })

export const WithHead = ({ children }: { children: ReactNode }) =>
  createElement(HeadPlace, { value: useRef(NO_HEAD) }, children)

/** Sets the page's title for a screen without a `Header`, which does this by itself. */
export function usePageTitle(title: string, eyebrow: string | null = null): void {
  const tell = useContext(TitlePlace)
  const head = useContext(HeadPlace)
  useEffect(() => {
    head.current = { title, eyebrow }
    tell(title)
  }, [tell, head, title, eyebrow])
}
