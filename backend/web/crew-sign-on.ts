import type { Sql } from '@/backend/services'
import { tokenHash } from '@/backend/token'
import { BadRequest } from '@/backend/web/bodies'
import type { SignedInCall } from '@/backend/web/route'
import { type Refusal, refuse } from '@/domain/shared/refusals'
import { newToken } from '@/domain/shared/tokens'

/**
 * Crew have no account: at a station of the workshop, and on site, a PIN of four digits says who they are, for one record
 * or for the pass that it is exchanged for. There are only ten thousand PINs, so whoever guesses is slowed down, and then
 * locked out; a right one in between doesn't start the count anew, or anybody with a PIN could guess for ever.
 */

export interface CrewMember {
  id: string
  name: string
}

/** Within so many minutes so many PINs may be wrong. */
const LIMITS = [
  { minutes: 5, most: 5 },
  { minutes: 12 * 60, most: 30 },
]
const LONGEST_MINUTES = Math.max(...LIMITS.map(({ minutes }) => minutes))

const PIN_REFUSALS = {
  unknown_pin: { status: 403, sentence: 'PIN not recognised. Check it and try again.' },
  too_many_attempts: { status: 429, sentence: 'Too many wrong PINs. Wait a few minutes, then try again.' },
  inactive_crew: { status: 403, sentence: 'This worker is no longer active.' },
  shared_pin: { status: 409, sentence: 'Two people have this PIN. Ask the office for a new one.' },
}
export type PinFault = keyof typeof PIN_REFUSALS

export function pinRefusal(fault: PinFault): Refusal {
  const { status, sentence } = PIN_REFUSALS[fault]
  return refuse(status, sentence, fault)
}

const minutesBefore = (now: Date, minutes: number) => new Date(now.getTime() - minutes * 60_000)

/** Whose PIN it is. `places`: the account and, on one, the label where it was typed. */
export async function crewByPin(
  { backend, session }: SignedInCall,
  orgId: string,
  pin: string,
  label?: string,
): Promise<CrewMember | PinFault> {
  const places = [session.userId, ...(label ? [label] : [])]
  const now = backend.now()
  return backend.asService(async (sql) => {
    // One after the other, so that nobody gets more tries by asking many times at once.
    await sql.query('select pg_advisory_xact_lock(hashtextextended($1, 0))', [orgId])
    if (await hasTriedTooOften(sql, places, now)) return 'too_many_attempts'
    const { rows } = await sql.query<CrewMember & { is_active: boolean }>(
      `select id, coalesce(name, 'Crew') as name, coalesce(is_active, false) as is_active from crew_members
       where organisation_id = $1 and pin = extensions.crypt($2, pin) order by is_active desc nulls last, id`,
      [orgId, pin],
    )
    const [found, other] = rows
    if (!found) {
      await sql.query('insert into platform.wrong_pins select place, $2 from unnest($1::text[]) as place', [
        places,
        now,
      ])
      return 'unknown_pin'
    }
    if (!found.is_active) return 'inactive_crew'
    return other?.is_active ? 'shared_pin' : { id: found.id, name: found.name }
  })
}

async function hasTriedTooOften(sql: Sql, places: readonly string[], now: Date): Promise<boolean> {
  await sql.query('delete from platform.wrong_pins where at < $1', [minutesBefore(now, LONGEST_MINUTES)])
  const { rows } = await sql.query<{ place: string; at: Date }>(
    'select typed_at_place as place, at from platform.wrong_pins where typed_at_place = any($1)',
    [places],
  )
  return places.some((place) =>
    LIMITS.some(({ minutes, most }) => {
      const since = minutesBefore(now, minutes)
      return rows.filter((row) => row.place === place && row.at > since).length >= most
    }),
  )
}

/** A PIN that nobody else of the firm has: at a station it alone says who somebody is. */
export async function freePin(sql: Sql, orgId: string, draw: () => string): Promise<string> {
  for (;;) {
    const pin = draw()
    const { rows } = await sql.query(
      'select from crew_members where organisation_id = $1 and pin = extensions.crypt($2, pin) limit 1',
      [orgId, pin],
    )
    if (rows.length === 0) return pin
  }
}

// Passes -------------------------------------------------------------------------------------------------------------

export type PassKind = 'station' | 'site'

const PASS_HOURS = 12

export async function givePass({ backend }: SignedInCall, kind: PassKind, orgId: string, crewId: string) {
  const pass = newToken()
  const now = backend.now()
  const expires = new Date(now.getTime() + PASS_HOURS * 3_600_000)
  await backend.asService(async (sql) => {
    await sql.query('delete from platform.crew_passes where expires_at <= $1', [now])
    await sql.query('insert into platform.crew_passes values ($1, $2, $3, $4, $5)', [
      tokenHash(pass),
      kind,
      orgId,
      crewId,
      expires,
    ])
  })
  return { pass, expires_at: expires.toISOString() }
}

const HEADERS = { station: 'x-tarnel-station-pass', site: 'x-tarnel-site-pass' } as const

export const hasPass = ({ request }: SignedInCall, kind: PassKind): boolean => request.headers.has(HEADERS[kind])

/** Whose pass the request carries; null when it has none. One that has run out ends the request: the PIN is due again. */
export async function passHolder(
  { backend, request }: SignedInCall,
  kind: PassKind,
): Promise<(CrewMember & { orgId: string }) | null> {
  const pass = request.headers.get(HEADERS[kind])
  if (!pass) return null
  const { rows } = await backend.asService((sql) =>
    sql.query<CrewMember & { orgId: string }>(
      `select crew.id, coalesce(crew.name, 'Crew') as name, pass.organisation_id as "orgId"
       from platform.crew_passes pass join crew_members crew on crew.id = pass.crew_member_id
       where pass.hash = $1 and pass.kind = $2 and pass.expires_at > $3 and crew.is_active`,
      [tokenHash(pass), kind, backend.now()],
    ),
  )
  if (rows[0]) return rows[0]
  throw new BadRequest('Your PIN has run out here. Sign on with it again.', 401, `${kind}_pass`)
}
