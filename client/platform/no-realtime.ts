/** Stands in for the part of the database's client that listens for changes (metro.config.js): this app asks for them. */
export class RealtimeClient {
  /** The client hands over each new token. */
  async setAuth(): Promise<void> {}
}
