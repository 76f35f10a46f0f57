import type { ReactNode } from 'react'
import { Modal } from 'react-native'

export interface TopLayerProps {
  /** The phone's back button. */
  onLeave: () => void
  children: ReactNode
}

/** Lies over whatever is open. */
export const TopLayer = ({ onLeave, children }: TopLayerProps) => (
  <Modal transparent animationType="fade" onRequestClose={onLeave} statusBarTranslucent>
    {children}
  </Modal>
)
