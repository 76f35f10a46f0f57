/* Apple's own sign-in, on the devices that have it. The button must be Apple's too. */
import {
  AppleAuthenticationButton,
  AppleAuthenticationButtonStyle,
  AppleAuthenticationButtonType,
  AppleAuthenticationScope,
  isAvailableAsync,
  signInAsync,
} from 'expo-apple-authentication'
import { createElement } from 'react'

export interface AppleAccount {
  identityToken: string | null
  /** Apple tells it at the first sign-in only. */
  fullName: { givenName: string | null; familyName: string | null } | null
}

export interface AppleButtonProps {
  height: number
  cornerRadius: number
  onPress: () => void
}

export const isAppleSignInOffered = (): Promise<boolean> => isAvailableAsync()

/** Asks for an Apple account. Gives null when the person cancelled. */
export async function askApple(): Promise<AppleAccount | null> {
  try {
    return await signInAsync({
      requestedScopes: [AppleAuthenticationScope.FULL_NAME, AppleAuthenticationScope.EMAIL],
    })
  } catch (failure) {
    if ((failure as { code?: unknown }).code === 'ERR_REQUEST_CANCELED') return null
    throw failure
  }
}

export const AppleButton = ({ height, cornerRadius, onPress }: AppleButtonProps) =>
  createElement(AppleAuthenticationButton, {
    buttonType: AppleAuthenticationButtonType.CONTINUE,
    buttonStyle: AppleAuthenticationButtonStyle.WHITE,
    cornerRadius,
    onPress,
    style: { height, width: '100%' },
  })
