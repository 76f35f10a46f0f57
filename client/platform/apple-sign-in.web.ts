/* Browsers have no sign-in of Apple's that the app could use. */
import type { AppleAccount, AppleButtonProps } from '@/client/platform/apple-sign-in'

export const isAppleSignInOffered = async (): Promise<boolean> => false

export const askApple = async (): Promise<AppleAccount | null> => null

export const AppleButton = (_: AppleButtonProps) => null
