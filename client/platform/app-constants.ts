/* What the build says about itself. */
import Constants from 'expo-constants'

export const appVersion: string | null = Constants.expoConfig?.version ?? null

/** Names this build to the push relay. */
export const pushProjectId: string | undefined =
  Constants.expoConfig?.extra?.eas?.projectId ?? Constants.easConfig?.projectId
