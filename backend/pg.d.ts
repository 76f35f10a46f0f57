/** What the backend uses of the package `pg`, which brings no types. */
declare module 'pg' {
  export interface QueryResult {
    rows: Record<string, unknown>[]
    rowCount: number | null
    command: string
  }
  export interface ClientConfig {
    connectionString?: string
    max?: number
    options?: string
    types?: { getTypeParser(oid: number, format?: string): (text: string) => unknown }
  }
  export class Client {
    constructor(config: ClientConfig)
    connect(): Promise<void>
    query(text: string, values?: unknown[]): Promise<QueryResult>
    end(): Promise<void>
  }
  export interface PoolClient extends Client {
    release(destroy?: boolean): void
    on(event: 'error', listener: (error: Error) => void): void
    off(event: 'error', listener: (error: Error) => void): void
  }
  export class Pool {
    constructor(config: ClientConfig)
    connect(): Promise<PoolClient>
    end(): Promise<void>
    on(event: 'error', listener: (error: Error) => void): void
  }
  const pg: {
    Client: typeof Client
    Pool: typeof Pool
    types: { getTypeParser(oid: number, format?: string): (text: string) => unknown }
  }
  export default pg
}
