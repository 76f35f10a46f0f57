import { type RefObject, useLayoutEffect, useRef } from 'react'
import type { View } from 'react-native'

/**
 * For a sheet that is drawn over its screen without a `Modal`: the keyboard starts in it and stays in it, Escape closes
 * it, and afterwards the keyboard is back where it was.
 */
export function useKeyboardInside(sheet: RefObject<View | null>, onClose: () => void): void {
  const close = useRef(onClose)
  close.current = onClose

  useLayoutEffect(() => {
    const element = sheet.current as unknown as HTMLElement
    const before = document.activeElement
    const covered = [...(element.parentElement?.children ?? [])].filter((other) => other !== element)
    for (const other of covered) other.toggleAttribute('inert', true)
    element.focus({ preventScroll: true })

    const leave = (event: KeyboardEvent) => {
      if (event.key === 'Escape') close.current()
    }
    element.addEventListener('keydown', leave)
    return () => {
      element.removeEventListener('keydown', leave)
      for (const other of covered) other.removeAttribute('inert')
      const isElsewhere = document.activeElement !== document.body && !element.contains(document.activeElement)
      if (!isElsewhere && before instanceof HTMLElement) before.focus({ preventScroll: true })
    }
  }, [sheet])
}
