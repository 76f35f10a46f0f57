import { describe, expect, it } from 'vitest'
import {
  type ClaimTransitionContext,
  type ClaimTransitionRequest,
  claimChaseStage,
  claimDeleteRefusal,
  claimStatusPayload,
  claimXeroPushRefusal,
  frozenClaimEditError,
  manualClaimTransitions,
  planClaimPartPayment,
  planClaimTransition,
} from '@/domain/finance/claims/claim-transitions'

const now = '2026-03-10T00:00:00.000Z'
const context = { today: '2026-03-10', nowIso: now }
const sent = { claim_number: 4, status: 'submitted', total: 110, frozen_at: '2026-02-01T00:00:00Z' }
const paid = { to: 'paid', paid_date: '2026-03-09', amount_paid: 110 }

type Case = [string, object, ClaimTransitionRequest, Partial<ClaimTransitionContext>, object]

describe('a change that is allowed', () => {
  const cases: Case[] = [
    ['to what it is', sent, { to: 'submitted' }, {}, { patch: {}, event: null }],
    [
      'sending a draft',
      { status: 'draft' },
      { to: 'submitted', via: 'email' },
      { termsDays: 30 },
      {
        patch: { status: 'submitted', frozen_at: now, issue_date: '2026-03-10', payment_due_date: '2026-04-09' },
        event: 'project.claim.submitted',
      },
    ],
    [
      'sending with terms of 0 and an earlier date',
      { status: 'odd', issue_date: '2026-03-01', frozen_at: '2026-03-01T00:00:00Z' },
      { to: 'submitted', via: 'outside' },
      { termsDays: 0 },
      {
        patch: {
          status: 'submitted',
          frozen_at: '2026-03-01T00:00:00Z',
          issue_date: '2026-03-01',
          payment_due_date: '2026-03-24',
        },
        event: 'project.claim.submitted',
      },
    ],
    ['approval', sent, { to: 'approved' }, {}, { patch: { status: 'approved' }, event: 'project.claim.approved' }],
    ['a dispute', sent, { to: 'disputed' }, {}, { patch: { status: 'disputed' }, event: null }],
    [
      'back from dispute',
      { status: 'disputed' },
      { to: 'submitted' },
      {},
      { patch: { status: 'submitted' }, event: null },
    ],
    [
      'paid today to within half a cent',
      sent,
      { ...paid, paid_date: '2026-03-10', amount_paid: '109.996' },
      { xeroConnected: true },
      { patch: { status: 'paid', paid_date: '2026-03-10', amount_paid: 110 }, event: 'project.claim.paid' },
    ],
    [
      'paid on a day of the right form alone',
      sent,
      { ...paid, paid_date: '2026-02-30' },
      {},
      { patch: { status: 'paid', paid_date: '2026-02-30', amount_paid: 110 }, event: 'project.claim.paid' },
    ],
    [
      'voiding',
      { ...sent, notes: 'Sent late ' },
      { to: 'voided', void_reason: ' Duplicate ' },
      {},
      { patch: { status: 'voided', notes: 'Sent late\nVoided 2026-03-10: Duplicate' }, event: null },
    ],
    [
      'voiding a draft freezes it',
      {},
      { to: 'voided', void_reason: 'Wrong job' },
      {},
      { patch: { status: 'voided', notes: 'Voided 2026-03-10: Wrong job', frozen_at: now }, event: null },
    ],
  ]
  it.each(cases)('%s', (_, claim, request, extra, plan) => {
    expect(planClaimTransition(claim, request, { ...context, ...extra })).toEqual({ ok: true, ...plan })
  })
})

describe('a change that is refused', () => {
  const inXero = { ...sent, xero_invoice_id: 'inv-1' }
  const cases: [string, object, ClaimTransitionRequest, number, string][] = [
    [
      'an unknown status',
      sent,
      { to: 'sent' },
      400,
      'status must be one of draft, submitted, approved, paid, disputed, voided (got "sent")',
    ],
    [
      'sending twice',
      sent,
      { to: 'submitted', via: 'email' },
      409,
      'Claim #4 is already submitted — it was issued before.',
    ],
    [
      'sending to approved',
      {},
      { to: 'approved', via: 'email' },
      400,
      'Sending a claim moves it to submitted, nothing else.',
    ],
    [
      'paid to voided',
      { status: 'paid' },
      { to: 'voided' },
      409,
      'This claim is paid and cannot be marked voided. A paid claim is settled — correct it with a credit note.',
    ],
    [
      'disputed to paid',
      { ...sent, status: 'disputed' },
      paid,
      409,
      'Claim #4 is disputed and cannot be marked paid. A disputed claim cannot become paid.',
    ],
    ['a draft by hand', {}, { to: 'submitted' }, 409, 'A draft becomes submitted by sending it'],
    ['a payment that Xero owns', inXero, paid, 409, 'record the payment in Xero and the payment pull'],
    ['a day that is none', sent, { ...paid, paid_date: '9/3/2026' }, 400, 'needs the date the money landed'],
    ['tomorrow', sent, { ...paid, paid_date: '2026-03-11' }, 400, 'The paid date cannot be in the future.'],
    ['no amount', sent, { ...paid, amount_paid: '' }, 400, 'needs the amount received (inc GST).'],
    ['a part payment', sent, { ...paid, amount_paid: 109.99 }, 400, '$109.99 is less than the $110.00 owed'],
    ['a cent too much', sent, { ...paid, amount_paid: 110.01 }, 400, '$110.01 is more than the $110.00 owed'],
    ['too much', sent, { ...paid, amount_paid: 1100 }, 400, '$1,100.00 is more than the $110.00 owed on this claim.'],
    ['voiding without a reason', inXero, { to: 'voided', void_reason: ' ' }, 400, 'Voiding a claim needs a reason'],
    ['voiding in Xero', inXero, { to: 'voided', void_reason: 'x' }, 409, 'void the invoice in Xero and the payment'],
    [
      'voiding what was paid on',
      { ...sent, amount_paid: 50 },
      { to: 'voided', void_reason: 'x' },
      409,
      'Claim #4 has money received against it',
    ],
  ]
  it.each(cases)('%s', (_, claim, request, status, error) => {
    const plan = planClaimTransition(claim, request, { ...context, xeroConnected: true })
    expect(plan).toMatchObject({ ok: false, status, error: expect.stringContaining(error) })
  })
})

it.each([
  ['nothing yet', sent, 0, { ok: true, patch: { amount_paid: 0 }, event: null }],
  ['some of it', { ...sent, amount_credited: 10 }, '99.99', { ok: true, patch: { amount_paid: 99.99 } }],
  ['nothing left to pay', { ...sent, amount_credited: 110 }, 5, { ok: true, patch: { amount_paid: 5 } }],
  ['all of it', { ...sent, amount_credited: 10 }, 100, { ok: false, status: 400 }],
  ['no number', sent, 'some', { ok: false, status: 400 }],
  ['a draft', {}, 10, { status: 409, error: 'A draft has not been sent — nothing can have been paid on it.' }],
  ['a paid claim', { status: 'paid' }, 10, { status: 409, error: 'A paid claim takes no further payments.' }],
])('a part payment: %s', (_, claim, amount, plan) => {
  expect(planClaimPartPayment(claim, amount)).toMatchObject(plan)
})

it.each([
  ['a draft', {}, ['voided']],
  [
    'a sent claim with a blank invoice id',
    { ...sent, xero_invoice_id: ' ' },
    ['approved', 'disputed', 'paid', 'voided'],
  ],
  ['a claim in Xero', { ...sent, xero_invoice_id: 'inv-1' }, ['approved', 'disputed']],
  ['a part-paid claim', { ...sent, amount_paid: 10 }, ['approved', 'disputed', 'paid']],
  ['a paid claim', { status: 'paid' }, []],
])('offers %s its changes', (_, claim, statuses) => {
  expect(manualClaimTransitions(claim, { xeroConnected: true })).toEqual(statuses)
})

it('keeps what went to the client from being edited or deleted', () => {
  expect(frozenClaimEditError(sent, ['notes', 'claimed_amount'])).toContain('are frozen (claimed_amount).')
  expect(frozenClaimEditError(sent, ['notes'])).toBeNull()
  expect(claimDeleteRefusal(sent)).toContain("Claim is submitted — issued claims can't be deleted")
  expect(frozenClaimEditError({ status: 'draft' }, ['claimed_amount'])).toBeNull()
  expect(claimDeleteRefusal({ status: 'draft' })).toBeNull()
})

it.each([
  [null, 'Progress claim not found in your organisation.'],
  [sent, null],
  [{ ...sent, status: 'draft' }, 'Claim #4 is a draft — it becomes an invoice when'],
  [{ status: null }, 'This claim is in no status — only a submitted or approved claim'],
])('pushing to Xero: %o', (claim, refusal) => {
  const said = claimXeroPushRefusal(claim)
  if (refusal === null) expect(said).toBeNull()
  else expect(said).toContain(refusal)
})

it('tells others what changed', () => {
  const claim = { ...sent, id: 'c', project_id: 'p', subtotal: 100 }
  const common = { project_id: 'p', claim_id: 'c', amount: 110, work_value: 100, claim_number: 4 }
  expect(claimStatusPayload(claim, { ...claim, status: 'approved' })).toEqual({
    ...common,
    previous_status: 'submitted',
    new_status: 'approved',
  })
  expect(claimStatusPayload(null, { ...claim, status: 'paid', paid_date: '2026-03-09', amount_paid: 110 })).toEqual({
    ...common,
    previous_status: null,
    new_status: 'paid',
    paid_at: '2026-03-09',
    amount_paid: 110,
  })
})

it('chases harder after a week and after two', () => {
  expect([6, 7, 13, 14].map(claimChaseStage)).toEqual(['reminder', 'firm', 'firm', 'formal'])
})
