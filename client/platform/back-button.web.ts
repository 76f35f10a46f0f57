/** In a browser the back button belongs to its history. */
export const onBackButton =
  (_listener: () => boolean): (() => void) =>
  () =>
    undefined
