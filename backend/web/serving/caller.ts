/// <reference types="node" />
import { createClient } from '@supabase/supabase-js'
import { handleAuth } from '@/backend/auth'
import { handleRest } from '@/backend/rest'
import type { Backend, Claims } from '@/backend/services'
import { handleStorage } from '@/backend/storage'
import { signinStepUpVerdict } from '@/domain/access/two-step'
import type { Database } from '@/domain/shared/context'
import { type Refusal, refuse } from '@/domain/shared/refusals'
import type { Schema } from '@/domain/shared/tables'

/** Who is asking, as their token says it. */
export interface Session {
  userId: string
  email: string | null
  sessionId: string | null
  /** "aal2" once an authenticator code was given in this session. */
  aal: 'aal1' | 'aal2'
  /** The methods by which the person signed in ("password", "totp" …), each with its time in seconds. */
  amr: { method: string; timestamp: number }[]
}

/** Somebody who works for a firm. */
export interface Person {
  id: string
  email: string | null
  name: string | null
  role: string | null
  isAdmin: boolean
  orgId: string
  orgName: string | null
  timeZone: string
  /** The stored grant list: module keys, permission keys and deny keys. */
  grants: string[]
  /** Whether they have an authenticator app. */
  enrolled: boolean
  /** Whether their firm asks them for its code at sign-in. */
  codeAtSignIn: boolean
}

export const NOT_SIGNED_IN = refuse(401, 'Your session has expired — sign in again.', 'not_signed_in')

export const sessionOf = (claims: Claims): Session => ({
  userId: claims.sub,
  email: claims.email ?? null,
  sessionId: claims.session_id ?? null,
  aal: claims.aal ?? 'aal1',
  amr: claims.amr ?? [],
})

/** The signed-in person as a member of their firm; null for clients, subcontractors and people without a firm. */
export async function loadPerson(backend: Backend, userId: string): Promise<Person | null> {
  const { rows } = await backend.asService((sql) =>
    sql.query<Person>(
      `select person.id, person.email, person.full_name as name, person.role, person.role = 'admin' as "isAdmin",
         firm.id as "orgId", firm.name as "orgName",
         coalesce(nullif(firm.timezone, ''), 'Australia/Brisbane') as "timeZone",
         coalesce(granted.grants, '{}') as grants,
         exists (select from auth.mfa_factors where user_id = person.id and status = 'verified') as enrolled,
         person.role = 'admin' and coalesce(security.two_step_signin_for_admins, false) as "codeAtSignIn"
       from public.profiles person
       join public.organisations firm on firm.id = person.organisation_id
       left join public.org_security_settings security on security.organisation_id = firm.id
       left join public.member_grants granted
         on granted.user_id = person.id and granted.organisation_id = person.organisation_id
       where person.id = $1 and person.role in ('admin', 'team') and person.deleted_at is null`,
      [userId],
    ),
  )
  return rows[0] ?? null
}

/** The platform's own staff accounts: the same setting that the app is built with. */
const isStaff = (email: string | null): boolean =>
  (process.env.EXPO_PUBLIC_SITE_ADMIN_EMAILS ?? '')
    .split(',')
    .some((one) => one.trim() !== '' && one.trim().toLowerCase() === email?.toLowerCase())

/** Some people sign in with an authenticator code: until they gave it, they do nothing for their firm. */
export function signInRefusal(session: Session, person: Person): Refusal | null {
  const verdict = signinStepUpVerdict({
    aal: session.aal,
    staff: isStaff(session.email),
    required: person.codeAtSignIn,
    admin: person.isAdmin,
    enrolled: person.enrolled,
  })
  return verdict.ok ? null : refuse(verdict.status, verdict.message, verdict.code)
}

const SERVICES: [string, (backend: Backend, request: Request) => Promise<Response>][] = [
  ['/rest/v1/', handleRest],
  ['/storage/v1/', handleStorage],
  ['/auth/v1/', handleAuth],
]

/** The client that the phone uses too, answered in this process. */
export function clientWith(backend: Backend, token: string | Promise<string>): Database {
  return createClient<Schema>('http://local.backend', 'in this process', {
    accessToken: async () => token,
    global: {
      fetch: async (input, init) => {
        const request = new Request(input, init)
        const service = SERVICES.find(([path]) => new URL(request.url).pathname.startsWith(path))
        return service ? service[1](backend, request) : new Response(null, { status: 404 })
      },
    },
    realtime: { transport: class {} as never },
  })
}
