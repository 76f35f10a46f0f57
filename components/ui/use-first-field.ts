import { type RefObject, useEffect, useRef } from 'react'
import { Platform, type TextInput } from 'react-native'

/** A modal has the phone's attention by then. */
const MODAL_OPENS_MS = 250

const isLate = Platform.OS === 'android'

/**
 * Puts the keyboard into a modal's field that is typed in at once. Android opens no keyboard for one that has the focus
 * before the modal's window does, nor when it is asked for again: there the focus comes a moment later.
 */
export function useFirstField(): { ref: RefObject<TextInput | null>; autoFocus: boolean } {
  const ref = useRef<TextInput>(null)
  useEffect(() => {
    if (!isLate) return
    const timer = setTimeout(() => ref.current?.focus(), MODAL_OPENS_MS)
    return () => clearTimeout(timer)
  }, [])
  return { ref, autoFocus: !isLate }
}
