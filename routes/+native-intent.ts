const END_OF_SIGN_IN = /^[^/?#]+:\/+auth\/callback(?:[/?#]|$)/

/**
 * The address that a link opens in the app. The one with which a provider's page comes back is for the sign-in that
 * waits for it: Android gives it to the router too, which would put a new sign-in screen over the one that tells how it
 * ended.
 */
export const redirectSystemPath = ({ path, initial }: { path: string; initial: boolean }): string | null =>
  !initial && END_OF_SIGN_IN.test(path) ? null : path
