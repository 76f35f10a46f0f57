/** A phone has its fonts with the app. */
export const useFontsHere = (_names: readonly string[], isLoaded: boolean): boolean => isLoaded
