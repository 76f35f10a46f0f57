import { useEffect, useState } from 'react'
import { Keyboard, KeyboardAvoidingView, Platform, type ViewProps } from 'react-native'

export function useKeyboardShown(): boolean {
  const [isShown, setShown] = useState(() => Keyboard.isVisible())
  useEffect(() => {
    const listeners = [
      Keyboard.addListener('keyboardDidShow', () => setShown(true)),
      Keyboard.addListener('keyboardDidHide', () => setShown(false)),
    ]
    return () => {
      for (const listener of listeners) listener.remove()
    }
  }, [])
  return isShown
}

/**
 * Ends above the keyboard, which otherwise covers the lower half of the screen on Android too. When the keyboard goes,
 * Android tells a height without the phone's own bars, and their room would stay empty: there this only works while the
 * keyboard is up.
 */
export function AboveKeyboard(view: ViewProps) {
  const isShown = useKeyboardShown()
  return <KeyboardAvoidingView {...view} behavior="padding" enabled={Platform.OS !== 'android' || isShown} />
}
