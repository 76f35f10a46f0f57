import { lockAccount } from '@/backend/auth/users'
import type { Sql } from '@/backend/services'

/** Gives a new account a business of its own, with them as its admin. Who has a profile already keeps it. */
export async function startFirm(sql: Sql, now: Date, user: { id: string; email: string; name: string }): Promise<void> {
  // The app may ask again while the first request still runs.
  await lockAccount(sql, user.id)
  const known = await sql.query('select from public.profiles where id = $1', [user.id])
  if (known.rows.length) return
  const { rows } = await sql.query<{ id: string }>(
    `insert into public.organisations (name, timezone, country, created_at)
     values ($1, 'Australia/Brisbane', 'AU', $2) returning id`,
    [user.name ? `${user.name}’s business` : 'My business', now],
  )
  await sql.query(
    `insert into public.profiles (id, organisation_id, role, full_name, email, created_at)
     values ($1, $2, 'admin', $3, $4, $5)`,
    [user.id, rows[0]?.id, user.name || null, user.email, now],
  )
}
