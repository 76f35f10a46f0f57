/* The back camera as a reader of QR codes. */
import { Camera, CameraView, type PermissionResponse } from 'expo-camera'
import { createElement } from 'react'
import { Linking } from 'react-native'
import { onFrontChange } from '@/client/platform/app-state'

export interface CameraAccess {
  granted: boolean
  /** False once only the phone's settings can grant access. */
  canAsk: boolean
}

export interface CodeCameraProps {
  torch: boolean
  /** Takes a code that was read. It is called several times a second while a code is in view. */
  onRead: (text: string) => void
}

const ONLY_QR = { barcodeTypes: ['qr' as const] }
const FILLED = { flex: 1 }

export const CodeCamera = ({ torch, onRead }: CodeCameraProps) =>
  createElement(CameraView, {
    style: FILLED,
    facing: 'back',
    enableTorch: torch,
    barcodeScannerSettings: ONLY_QR,
    onBarcodeScanned: ({ data }) => onRead(data ?? ''),
  })

/** Only some browsers can't read codes. */
export const useReadsCodes = (): boolean => true

const accessOf = ({ granted, canAskAgain }: PermissionResponse): CameraAccess => ({ granted, canAsk: canAskAgain })

export const cameraAccess = {
  read: async (): Promise<CameraAccess> => accessOf(await Camera.getCameraPermissionsAsync()),
  ask: async (): Promise<CameraAccess> => accessOf(await Camera.requestCameraPermissionsAsync()),
  /** Calls back when the app is in front again: access may have been granted in the settings meanwhile. */
  onChange: (listener: () => void): (() => void) => onFrontChange((inFront) => inFront && listener()),
  openSettings: (): Promise<void> => Linking.openSettings(),
}
