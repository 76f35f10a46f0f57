/** Only a browser brings a page back as it was left. */
export const onBroughtBack =
  (_listener: () => void): (() => void) =>
  () =>
    undefined

export const startAfresh = (): void => undefined
