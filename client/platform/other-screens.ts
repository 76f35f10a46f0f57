/** On a phone the whole app is there from the start. */
export const fetchOtherScreens = (): void => undefined
export const isCodeMissing = (_error: unknown): boolean => false
export const fetchCodeAgain = async (_error: unknown): Promise<void> => undefined
