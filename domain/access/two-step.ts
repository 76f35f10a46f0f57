import {
  TWO_STEP_CODES,
  TWO_STEP_SIGNIN_CODES,
  type TwoStepAction,
  type TwoStepCode,
  type TwoStepSigninCode,
  twoStepMessage,
  twoStepSigninMessage,
} from '@/domain/access/two-step-messages'
import { isOneOf } from '@/domain/shared/lists'

/*
 * When a code from an authenticator app is asked for: before sensitive money actions, where an organisation has turned
 * that on, and at sign-in, where it asks its admins for one, and always for the platform's own staff.
 */

/** A code passed at most this long ago counts as fresh. */
export const TWO_STEP_FRESH_SECONDS = 900
/** The auth service's clock may be ahead of ours by this much. */
export const TWO_STEP_CLOCK_SKEW_SECONDS = 60

/** The money actions that need a code where an organisation asks for one. */
export const TWO_STEP_KINDS = ['approve_payment_run', 'confirm_payee_bank'] as const

export interface Assurance {
  aal: string | null
  /** The methods by which the person signed in. `timestamp` is in seconds. */
  amr: { method: string; timestamp: number }[]
  enrolled: boolean
}

export type TwoStepVerdict<Code extends string> = { ok: true } | { ok: false; code: Code; status: 403; message: string }

export const isTwoStepKind = (value: unknown): value is (typeof TWO_STEP_KINDS)[number] =>
  isOneOf(TWO_STEP_KINDS, value)
export const isTwoStepCode = (value: unknown): value is TwoStepCode => isOneOf(TWO_STEP_CODES, value)
export const isTwoStepSigninCode = (value: unknown): value is TwoStepSigninCode => isOneOf(TWO_STEP_SIGNIN_CODES, value)

/** What a refusal with this code asks of the person: a code, or to set up an authenticator app first. */
export function stepUpPromptOf(code: unknown): 'code' | 'setup' | null {
  if (code === 'two_step_required' || code === 'two_step_signin_required') return 'code'
  if (code === 'two_step_setup_required' || code === 'two_step_signin_setup_required') return 'setup'
  return null
}

interface Factor {
  factor_type?: unknown
  status?: unknown
}

export const isVerifiedTotp = (factor: Factor | null | undefined): boolean =>
  factor?.factor_type === 'totp' && factor.status === 'verified'

export interface RawAssurance {
  aal?: unknown
  amr?: unknown
  enrolled?: boolean | null
  factors?: (Factor | null)[] | null
}

export function assuranceFrom(raw: RawAssurance): Assurance {
  return {
    aal: typeof raw.aal === 'string' && raw.aal !== '' ? raw.aal : null,
    amr: (Array.isArray(raw.amr) ? raw.amr : []).flatMap((entry: unknown) => {
      if (typeof entry !== 'object' || entry === null) return []
      const { method, timestamp } = entry as { method?: unknown; timestamp?: unknown }
      const seconds = Number(timestamp)
      return typeof method === 'string' && Number.isFinite(seconds) ? [{ method, timestamp: seconds }] : []
    }),
    enrolled: raw.enrolled ?? (raw.factors ?? []).some(isVerifiedTotp),
  }
}

const nowInSeconds = () => Math.floor(Date.now() / 1000)

export const isFreshTwoStep = (assurance: Assurance | null | undefined, nowSeconds = nowInSeconds()): boolean =>
  assurance?.aal === 'aal2' &&
  assurance.amr.some(
    ({ method, timestamp }) =>
      method === 'totp' &&
      nowSeconds - timestamp <= TWO_STEP_FRESH_SECONDS &&
      timestamp <= nowSeconds + TWO_STEP_CLOCK_SKEW_SECONDS,
  )

/** Whether a money action may go ahead. */
export function twoStepVerdict(asked: {
  required: boolean
  action?: TwoStepAction
  assurance?: Assurance | null
  nowSeconds?: number
}): TwoStepVerdict<TwoStepCode> {
  const { required, action = 'payment', assurance, nowSeconds } = asked
  if (!required) return { ok: true }
  const hasNoApp = assurance ? !assurance.enrolled : false
  if (!hasNoApp && isFreshTwoStep(assurance, nowSeconds)) return { ok: true }
  const code = hasNoApp ? 'two_step_setup_required' : 'two_step_required'
  return { ok: false, code, status: 403, message: twoStepMessage(code, action) }
}

/** Whether a person who has given a password may go on. */
export function signinStepUpVerdict(asked: {
  aal?: string | null
  /** The person has one of the platform's own staff accounts. */
  staff?: unknown
  required?: boolean
  admin?: boolean
  enrolled?: boolean
}): TwoStepVerdict<TwoStepSigninCode> {
  const staff = asked.staff === true
  if (asked.aal === 'aal2' || (!staff && !(asked.required && asked.admin))) return { ok: true }
  const code = asked.enrolled ? 'two_step_signin_required' : 'two_step_signin_setup_required'
  return { ok: false, code, status: 403, message: twoStepSigninMessage(code, { staff }) }
}
