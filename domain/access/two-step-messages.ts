/* The codes of refusals that have to do with authenticator codes, and most sentences that a person reads about them. */

export const TWO_STEP_CODES = ['two_step_required', 'two_step_setup_required', 'two_step_unavailable'] as const
export const TWO_STEP_SIGNIN_CODES = ['two_step_signin_required', 'two_step_signin_setup_required'] as const

export type TwoStepCode = (typeof TWO_STEP_CODES)[number]
export type TwoStepSigninCode = (typeof TWO_STEP_SIGNIN_CODES)[number]
export type TwoStepAction = 'payment' | 'admin_grant' | 'setting' | 'bank_details'

export const TWO_STEP_WRONG_CODE_MESSAGE = "That code isn't right. Try the next one your app shows."
export const TWO_STEP_UNAVAILABLE_MESSAGE =
  "Tarnel couldn't check whether this needs your authenticator code, so it wasn't done. Try again in a minute."

const ACTION_MESSAGES: Record<TwoStepAction, { code: string; setup: string }> = {
  payment: {
    code: "This needs a code from your authenticator app: your business requires two-step verification to approve payments. Do it in Tarnel on the web (Money → Decide, the payment run's page or the payee's bank details) or in the Tarnel app, where Tarnel asks for the code. The assistant can't enter one.",
    setup:
      "Your business requires two-step verification to approve payments, and you haven't set up an authenticator app. Add one on your Profile under Two-step verification, then approve this.",
  },
  admin_grant: {
    code: 'Making someone an admin needs a code from your authenticator app while your business requires two-step verification for payments. Do it on Team → Members in Tarnel on the web, where Tarnel asks for the code.',
    setup:
      "Making someone an admin needs a code from your authenticator app while your business requires two-step verification for payments, and you haven't set one up. Add one on your Profile under Two-step verification first.",
  },
  setting: {
    code: 'Changing two-step verification needs a code from your authenticator app.',
    setup:
      "Set up an authenticator app on your Profile under Two-step verification first, so the switch can't lock you out.",
  },
  bank_details: {
    code: "Changing the account payment runs leave from, or the payment details clients pay into, needs a code from your authenticator app while your business requires two-step verification. Do it in Tarnel on the web (Settings → Finance, Document Studio or Business Profile), where Tarnel asks for the code. The assistant and the phone app can't enter one.",
    setup:
      "Changing the account payment runs leave from, or the payment details clients pay into, needs a code from your authenticator app while your business requires two-step verification, and you haven't set one up. Add one on your Profile under Two-step verification first.",
  },
}

const SIGNIN_MESSAGES: Record<TwoStepSigninCode, { member: string; staff: string }> = {
  two_step_signin_required: {
    member:
      'Your business asks admins for a code from their authenticator app when they sign in. Enter the 6-digit code your app shows for Tarnel.',
    staff:
      "Tarnel staff accounts always sign in with a code from their authenticator app, because they can reach every business's data. Enter the 6-digit code your app shows for Tarnel.",
  },
  two_step_signin_setup_required: {
    member:
      "Your business asks admins to sign in with an authenticator app, and you haven't set one up. Set one up on the web (Tarnel asks you to as soon as you sign in there), then come back.",
    staff:
      "Tarnel staff accounts always sign in with a code from their authenticator app, because they can reach every business's data, and you haven't set one up. Set one up now (on the web, Tarnel asks as soon as you sign in).",
  },
}

export function twoStepMessage(code: TwoStepCode, action: TwoStepAction = 'payment'): string {
  if (code === 'two_step_unavailable') return TWO_STEP_UNAVAILABLE_MESSAGE
  return ACTION_MESSAGES[action][code === 'two_step_setup_required' ? 'setup' : 'code']
}

export const twoStepSigninMessage = (code: TwoStepSigninCode, { staff = false }: { staff?: boolean } = {}): string =>
  SIGNIN_MESSAGES[code][staff ? 'staff' : 'member']

/** What the auth service's refusal of a code means for the person who typed it. */
export function twoStepVerifyMessage(refusal: { status?: number; code?: string } | null | undefined): string {
  const { status, code } = refusal ?? {}
  if (status === 429 || code === 'over_request_rate_limit') return 'Too many tries. Wait a few minutes and try again.'
  if (code === 'mfa_ip_address_mismatch' || code === 'mfa_challenge_expired') {
    return 'That took too long. Try again with the code your app shows now.'
  }
  return TWO_STEP_WRONG_CODE_MESSAGE
}

export interface TwoStepSetupNotice {
  title: string
  body: string
  subject: string
  emailLines: string[]
}

/** Tells an admin without an authenticator app that a switch was turned on which asks for one. */
export function twoStepSetupNoticeText(notice: {
  businessName?: string | null
  actorName?: string | null
  which?: string
}): TwoStepSetupNotice {
  const signin = notice.which === 'signin'
  const business = notice.businessName?.trim() || 'Your business'
  const actor = notice.actorName?.trim()
  const opening = actor ? `${actor} turned on` : 'An admin turned on'
  const turnedOn = `${opening} ${signin ? 'two-step sign-in for admins' : 'two-step verification for payments'} for ${business}`
  const consequence = signin
    ? 'Next time you open Tarnel it asks you to set one up before anything else.'
    : "Until you do, you can't approve payment runs, download their bank files, confirm a payee's new bank details or make someone an admin."
  return {
    title: 'Set up an authenticator app for Tarnel',
    body: `${turnedOn}, and you haven't set up an authenticator app yet. ${consequence} It takes a minute on your Profile, under Two-step verification.`,
    subject: signin
      ? `${business} now asks admins to sign in with an authenticator app`
      : `${business} now asks for an authenticator code to approve payments`,
    emailLines: [
      `${turnedOn}.`,
      `You haven't set up an authenticator app yet. ${consequence}`,
      'Setting one up takes a minute: open your Profile in Tarnel, go to Two-step verification and scan the code with an app such as Google Authenticator, Microsoft Authenticator or 1Password.',
    ],
  }
}
