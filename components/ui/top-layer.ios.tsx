import { useEffect } from 'react'
import { Keyboard } from 'react-native'
import { FullWindowOverlay } from 'react-native-screens'
import type { TopLayerProps } from './top-layer'

/**
 * An iPhone opens nothing over a modal that is still closing, and no second modal from the same place: the camera after a
 * choice, or a question after a question, would never come. So this is no modal, but a view on top of the window.
 */
export function TopLayer({ children }: TopLayerProps) {
  // A modal puts the keyboard of the screen behind it away by itself.
  useEffect(() => Keyboard.dismiss(), [])
  return <FullWindowOverlay>{children}</FullWindowOverlay>
}
