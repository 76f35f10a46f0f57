import { describe, expect, test } from 'vitest'
import {
  type Assurance,
  assuranceFrom,
  isFreshTwoStep,
  isVerifiedTotp,
  signinStepUpVerdict,
  stepUpPromptOf,
  twoStepVerdict,
} from '@/domain/access/two-step'
import { twoStepMessage, twoStepSetupNoticeText, twoStepVerifyMessage } from '@/domain/access/two-step-messages'
import { loadOrgTwoStep, loadOrgTwoStepSignin, twoStepSigninEnforced } from '@/domain/access/two-step-settings'
import type { Database } from '@/domain/shared/context'

const now = 1_800_000_000
const passed = (secondsAgo: number, change: Partial<Assurance> = {}): Assurance => ({
  aal: 'aal2',
  amr: [{ method: 'totp', timestamp: now - secondsAgo }],
  enrolled: true,
  ...change,
})

test.each([
  [0, true],
  [900, true],
  [901, false],
  [-60, true],
  [-61, false],
])('a code passed %i seconds ago is fresh: %s', (secondsAgo, fresh) => {
  expect(isFreshTwoStep(passed(secondsAgo), now)).toBe(fresh)
  expect(twoStepVerdict({ required: true, assurance: passed(secondsAgo), nowSeconds: now }).ok).toBe(fresh)
})

test('only an authenticator code of this session counts', () => {
  expect(isFreshTwoStep(passed(0, { aal: 'aal1' }), now)).toBe(false)
  expect(isFreshTwoStep(passed(0, { amr: [{ method: 'phone', timestamp: now }] }), now)).toBe(false)
})

test('a money action that may not go ahead says what to do first', () => {
  expect(twoStepVerdict({ required: false })).toEqual({ ok: true })
  expect(twoStepVerdict({ required: true })).toMatchObject({ code: 'two_step_required', status: 403 })
  expect(
    twoStepVerdict({ required: true, action: 'setting', assurance: passed(0, { enrolled: false }), nowSeconds: now }),
  ).toEqual({
    ok: false,
    code: 'two_step_setup_required',
    status: 403,
    message: twoStepMessage('two_step_setup_required', 'setting'),
  })
  const { enrolled: _, ...unsaid } = passed(0)
  expect(twoStepVerdict({ required: true, assurance: unsaid as Assurance, nowSeconds: now })).toMatchObject({
    code: 'two_step_setup_required',
  })
})

test('what the auth service says of a session is cleaned', () => {
  const factors = [null, { factor_type: 'totp', status: 'verified' }]
  expect(isVerifiedTotp({ factor_type: 'totp', status: 'unverified' })).toBe(false)
  expect(assuranceFrom({ aal: '', enrolled: false, factors })).toEqual({ aal: null, amr: [], enrolled: false })
  expect(
    assuranceFrom({
      aal: 'aal2',
      factors,
      amr: [{ method: 'totp', timestamp: '170' }, { method: 'totp', timestamp: 'soon' }, { timestamp: 1 }, null],
    }),
  ).toEqual({ aal: 'aal2', amr: [{ method: 'totp', timestamp: 170 }], enrolled: true })
})

test.each([
  [{ aal: 'aal2', staff: true }, null],
  [{ required: true, admin: false }, null],
  [{ required: false, admin: true, staff: 'true' }, null],
  [{ required: true, admin: true, enrolled: true }, 'two_step_signin_required'],
  [{ required: true, admin: true }, 'two_step_signin_setup_required'],
  [{ staff: true, enrolled: true }, 'two_step_signin_required'],
])('signing in with %j asks for %s', (asked, code) => {
  const verdict = signinStepUpVerdict(asked)
  expect(verdict.ok ? null : verdict.code).toBe(code)
  if (!verdict.ok) expect(verdict.message.startsWith('Tarnel staff')).toBe('staff' in asked && asked.staff === true)
})

test('codes of refusals and settings', () => {
  expect(
    ['two_step_signin_required', 'two_step_setup_required', 'two_step_unavailable', null].map(stepUpPromptOf),
  ).toEqual(['code', 'setup', null, null])
  expect([' OFF ', false, 0, 'no', undefined].map(twoStepSigninEnforced)).toEqual([false, false, false, true, true])
  expect(twoStepVerifyMessage({ status: 429 })).toMatch(/^Too many/)
  expect(twoStepVerifyMessage({ code: 'mfa_challenge_expired' })).toMatch(/^That took too long/)
  expect(twoStepVerifyMessage(null)).toMatch(/^That code isn't right/)
})

test('the notice to admins without an app', () => {
  const notice = twoStepSetupNoticeText({ businessName: ' ', actorName: ' ' })
  expect(notice.emailLines[0]).toBe('An admin turned on two-step verification for payments for Your business.')
  expect(twoStepSetupNoticeText({ businessName: 'Oak', actorName: 'Kim', which: 'signin' })).toMatchObject({
    subject: 'Oak now asks admins to sign in with an authenticator app',
    body: expect.stringMatching(/^Kim turned on two-step sign-in for admins for Oak, and you haven't/),
  })
})

describe('the switches of an organisation', () => {
  const answering = (answer: object | Error) => {
    const query = {
      select: () => query,
      eq: () => query,
      maybeSingle: async () => {
        if (answer instanceof Error) throw answer
        return { data: null, error: null, ...answer }
      },
    }
    return { from: () => query } as unknown as Database
  }

  test.each([
    [
      { data: { two_step_for_payments: true, two_step_signin_for_admins: true } },
      { required: true },
      { required: true },
    ],
    [{}, { required: false }, { required: false }],
    [{ error: { code: 'PGRST205' } }, { required: false, missing: true }, { required: false, missing: true }],
    [{ error: { code: '42703', message: 'gone' } }, { unavailable: 'gone' }, { required: false, missing: true }],
    [{ error: { message: '' } }, { unavailable: 'read failed' }, { unavailable: 'read failed' }],
    [new Error('offline'), { unavailable: 'offline' }, { unavailable: 'offline' }],
  ])('%j', async (answer, payments, signin) => {
    expect(await loadOrgTwoStep(answering(answer), 'org')).toEqual(payments)
    expect(await loadOrgTwoStepSignin(answering(answer), 'org')).toEqual(signin)
  })

  test('without an organisation nothing is known', async () => {
    expect(await loadOrgTwoStep(answering({}), null)).toEqual({ unavailable: 'no organisation' })
  })
})
