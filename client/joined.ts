/** A record joined to a row: the database may give it as a list. */
export const joined = <T>(join: T | readonly T[] | null | undefined): T | null =>
  (Array.isArray(join) ? join[0] : (join as T | null | undefined)) ?? null
