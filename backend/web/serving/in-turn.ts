import { catalogueOf } from '@/backend/rest/catalogue'
import type { Backend } from '@/backend/services'

/**
 * What has the same key runs one after the other, so that the second sees what the first has saved. All that `run` saves
 * holds together: a crash or an error leaves nothing of it behind.
 */
export async function inTurn<Result>(backend: Backend, key: string, run: () => Promise<Result>): Promise<Result> {
  // It is read once for all requests. Another one may be about to, and would wait for this one, as this one for it.
  await catalogueOf(backend)
  return backend.together(async () => {
    // It lasts until everything is saved.
    await backend.asService((sql) => sql.query('select pg_advisory_xact_lock(hashtextextended($1, 0))', [key]))
    return run()
  })
}
