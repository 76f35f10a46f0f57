import { lockAccount } from '@/backend/auth/users'
import type { Sql } from '@/backend/services'

interface NewPerson {
  id: string
  email: string
  name: string
  /** The zone of their phone. */
  timeZone?: string | null
}

/** Gives a new account a business of its own, with them as its admin. Who has a profile already keeps it. */
export async function startFirm(sql: Sql, now: Date, { id, email, name, timeZone }: NewPerson): Promise<void> {
  // The app may ask again while the first request still runs.
  await lockAccount(sql, id)
  const known = await sql.query('select from public.profiles where id = $1', [id])
  if (known.rows.length === 0) {
    const { rows } = await sql.query<{ id: string }>(
      `insert into public.organisations (name, country, created_at) values ($1, 'AU', $2) returning id`,
      [name ? `${name}’s business` : 'My business', now],
    )
    await sql.query(
      `insert into public.profiles (id, organisation_id, role, full_name, email, created_at)
       values ($1, $2, 'admin', $3, $4, $5)`,
      [id, rows[0]?.id, name || null, email, now],
    )
  }
  // Who comes by way of Google has their business before the phone says where it is. Nobody else's is moved.
  await sql.query(
    `update public.organisations set timezone = zone.name from pg_timezone_names zone
     where zone.name = $2 and zone.name ~ '^[A-Z][A-Za-z]+(/[A-Z][A-Za-z_-]+)+$' and timezone is null
       and array[$1::uuid] = (select array_agg(id) from public.profiles where organisation_id = organisations.id)`,
    [id, timeZone ?? null],
  )
}
