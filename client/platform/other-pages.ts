/** On a phone nobody else uses the app's store. */
export const otherPages = {
  /** What another page has stored: the key, and the text. */
  onStored: (_listener: (key: string, text: string) => void): void => undefined,
  /** Runs this while no other page does the same. */
  alone: <Result>(work: () => Promise<Result>): Promise<Result> => work(),
}
