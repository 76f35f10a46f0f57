import { catalogueOf } from '@/backend/rest/catalogue'
import type { Backend } from '@/backend/services'
import type { Tables } from '@/domain/shared/tables'

/** A row by its table and id, such as `{ variations: id }`. */
export type OneRow = Partial<Record<keyof Tables, string>>

/**
 * What is about the same thing runs one after the other, so that the second sees what the first has saved. All that `run`
 * saves holds together: a crash or an error leaves nothing of it behind.
 *
 * Whoever decides on a row names it here, and compares and carries out inside: nobody at all changes it meanwhile, nor
 * adds a row that points to it. What stands in no row yet has a name of its own, such as "messages with 0412 …".
 */
export async function inTurn<Result>(
  backend: Backend,
  about: OneRow | string,
  run: () => Promise<Result>,
): Promise<Result> {
  // It is read once for all requests. Another one may be about to, and would wait for this one, as this one for it.
  await catalogueOf(backend)
  return backend.together(async () => {
    // It lasts until everything is saved.
    await backend.asService(async (sql) => {
      if (typeof about === 'string') {
        await sql.query('select pg_advisory_xact_lock(hashtextextended($1, 0))', [about])
      } else {
        for (const [table, id] of Object.entries(about)) {
          await sql.query(`select from public.${table} where id = $1 for update`, [id])
        }
      }
    })
    return run()
  })
}
