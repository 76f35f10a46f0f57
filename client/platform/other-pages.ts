/** On a phone nobody else uses the app's store. */
export const otherPages = {
  /** What another page has stored: the key, and the text. */
  onStored: (_listener: (key: string, text: string) => void): void => undefined,
  /** Runs this while no other page does the same. */
  alone: <Result>(work: () => Promise<Result>): Promise<Result> => work(),
  /** Gives the answer. Other pages know that it is awaited. */
  sending: <Answer>(_id: string, answer: Promise<Answer>): Promise<Answer> => answer,
  /** Tells what other pages have begun to send, and when it has ended. */
  onSending: (_listener: (id: string, isSending: boolean) => void): void => undefined,
}
