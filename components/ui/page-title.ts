import { createContext, useContext, useEffect } from 'react'

/** Takes the title of the screen around it. A browser's tab shows it; phones have no place for one. */
export const TitlePlace = createContext<(title: string) => void>(() => undefined)

/** Sets the page's title for a screen without a `Header`, which does this by itself. */
export function usePageTitle(title: string): void {
  const tell = useContext(TitlePlace)
  useEffect(() => tell(title), [tell, title])
}
