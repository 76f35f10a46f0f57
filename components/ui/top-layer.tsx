import type { ReactNode } from 'react'
import { Modal } from 'react-native'

export interface TopLayerProps {
  /** What a screen reader says of the frame, which is a dialog of its own in a browser. */
  name: string
  /** Called by the phone's back button. */
  onLeave: () => void
  children: ReactNode
}

/** A layer that lies over whatever is open. */
export const TopLayer = ({ name, onLeave, children }: TopLayerProps) => (
  <Modal aria-label={name} transparent animationType="fade" onRequestClose={onLeave} statusBarTranslucent>
    {children}
  </Modal>
)
