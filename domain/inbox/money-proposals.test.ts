import { describe, expect, it, test } from 'vitest'
import { validateMoneyProposalInput, validateProposalPayload } from '@/domain/inbox/money-proposal-checks'
import { moneyProposalDedupeKey, proposalExpiry, rejectionQuiets } from '@/domain/inbox/money-proposal-keys'
import {
  MONEY_PROPOSAL_KINDS,
  MONEY_PROPOSAL_SPECS,
  type MoneyProposalKind,
  PROPOSAL_MODULES,
  proposalKindModule,
} from '@/domain/inbox/money-proposal-kinds'
import {
  describeMoneyProposal,
  pendingProposalSummary,
  submissionStatus,
} from '@/domain/inbox/money-proposal-summaries'

const JOB = '11111111-1111-4111-8111-111111111111'
const SUBJECT = '22222222-2222-4222-8222-222222222222'

test('the modules that the kinds need', () => {
  expect(MONEY_PROPOSAL_KINDS).toHaveLength(28)
  expect(PROPOSAL_MODULES).toEqual(['job-costs', 'invoices', 'subcontractors', 'cashflow'])
  expect(proposalKindModule('confirm_payee_bank')).toBeNull()
  expect(MONEY_PROPOSAL_SPECS.record_subcontractor_claim.expiry_days).toBe(30)
})

describe('a proposal before it is raised', () => {
  const run = { kind: 'approve_payment_run', subject_id: SUBJECT, summary: 'Pay Friday’s run' }
  const errorsOf = (input: unknown) => {
    const checked = validateMoneyProposalInput(input)
    return checked.ok ? [] : checked.errors
  }

  it('is cleaned', () => {
    const evidence = [
      { value: 'no label' },
      { label: 'Run', value: 7, href: '/payments/7' },
      { label: 'Elsewhere', href: '//evil.example/payments' },
      { label: 'Full address', href: 'https://evil.example' },
      { label: 'Tab', href: '/\t/evil.example' },
      ...Array.from({ length: 10 }, (_, at) => ({ label: `Bill ${at}` })),
    ]
    const checked = validateMoneyProposalInput({
      ...run,
      amount: ' 12.345 ',
      reasoning: '  ',
      payload: { sneaked: 'in' },
      evidence,
      source_event_id: 'not an id',
    })
    expect(checked).toMatchObject({
      ok: true,
      value: { amount: 12.35, reasoning: null, payload: {}, project_id: null, source_event_id: null },
    })
    if (!checked.ok) return
    expect(checked.value.evidence).toHaveLength(12)
    expect(checked.value.evidence.slice(0, 4)).toEqual([
      { label: 'Run', value: '7', href: '/payments/7' },
      { label: 'Elsewhere', value: '', href: null },
      { label: 'Full address', value: '', href: null },
      { label: 'Tab', value: '', href: null },
    ])
  })

  it.each([
    [
      'of no known kind',
      { kind: 'buy_a_boat', amount: 'x' },
      [`kind must be one of ${MONEY_PROPOSAL_KINDS.join(', ')}`],
    ],
    ['with a blank summary', { ...run, summary: '  ' }, ['summary is required — one sentence a person can decide on']],
    ['with a long summary', { ...run, summary: 'x'.repeat(301) }, ['summary is at most 300 characters']],
    [
      'whose values have no text',
      { ...run, summary: { toString: 1 } },
      ['summary is required — one sentence a person can decide on'],
    ],
    [
      'without what it is about',
      { kind: 'issue_order', summary: 'Issue it', amount: '5 dollars' },
      ['issue an order needs subject_id (the work order)', 'amount must be a number'],
    ],
    [
      'without its job, and with several faults at once',
      { kind: 'raise_retention_release', subject_id: 'x', summary: 'Release it' },
      [
        'subject_id must be an id',
        'release retention needs project_id',
        'stage is required for release retention',
        "stage must be 'pc' or 'final'",
      ],
    ],
  ])('is refused %s', (_, input, errors) => expect(errorsOf(input)).toEqual(errors))
})

describe('a payload', () => {
  it.each<[MoneyProposalKind, Record<string, unknown>, string[]]>([
    [
      'issue_order',
      { record_only: true, subject: 'Hi' },
      ['a record-only commit sends nothing — leave out recipient_email, attachments, subject and message'],
    ],
    ['issue_order', { record_only: false, status: 'issued' }, ['status is only for a record-only commit']],
    [
      'issue_order',
      { attachment_document_ids: null },
      ['attachment_document_ids must be a list of at most 8 document ids'],
    ],
    ['issue_order', { attachment_document_ids: [], recipient_email: 'a@b' }, []],
    ['adjust_forecast', { pct_complete: null }, []],
    [
      'adjust_forecast',
      { cost_to_complete: '' },
      ['cost_to_complete is required (or reset: true to return the line to automatic)'],
    ],
    ['update_claim_status', {}, ['status (or an amount_paid for a part payment) is required']],
    ['update_claim_status', { status: 'paid', amount_paid: 0 }, ['paid needs paid_date (YYYY-MM-DD) and amount_paid']],
    ['update_claim_status', { status: 'paid', amount_paid: 10, paid_date: '2026-03-10T00:00:00Z' }, []],
    ['update_claim_status', { status: 'voided', void_reason: ' ' }, ['void_reason is required to void a claim']],
    [
      'update_claim_status',
      { status: ['paid'] },
      ["status must be 'approved', 'disputed', 'paid', 'voided' or 'draft' — a claim is submitted by sending it"],
    ],
    [
      'record_bill',
      { via_tool: ['receipt_to_project'], input: {} },
      ["owner_user_id is required for a receipt (receipts are their owner's)"],
    ],
    ['match_bank_transaction', { kind: 'payment_run' }, ['target_id must be the payment run the bank line settles']],
    [
      'match_bank_transaction',
      { kind: 'transfer', target_id: JOB },
      ['transfer names no document — leave target_id out'],
    ],
    [
      'issue_credit_note',
      { amount: null },
      ['amount is required for issue a credit note', 'a credit note needs a positive amount (ex GST)'],
    ],
    ['issue_credit_note', { amount: 'ten' }, ['amount must be a number']],
    [
      'close_cost_period',
      { period_end: '2026-02-28', jobs: [{ project_id: JOB, period_end: 'February' }] },
      ['jobs must be a list of { project_id, period_end (YYYY-MM-DD), cut_off? }'],
    ],
    [
      'record_subcontractor_claim',
      { document_id: JOB, gst_amount: 0, claimed_amount: 0, amount_basis: 'guess' },
      [
        'claimed_amount must be more than zero (ex GST)',
        'amount_basis must be one of this_claim, to_date_less_previous, total_due, none',
      ],
    ],
    [
      'record_bill',
      { via_tool: 'document_invoice', input: {} },
      ['input.document_id is required for an uploaded invoice'],
    ],
    ['raise_purchase_order', { unit_material_ids: [] }, ['unit_material_ids must be a non-empty list of ids']],
    [
      'raise_purchase_order',
      { section: 'Joinery' },
      ['a supplier (supplier_id) or BOM rows (unit_material_ids) are needed'],
    ],
    ['confirm_payee_bank', { pending_since: 'last week' }, ['pending_since must be the time the bank details changed']],
  ])('of %s with %j', (kind, payload, errors) => expect(validateProposalPayload(kind, payload).errors).toEqual(errors))

  it('moves a document onto a job unless it says otherwise', () => {
    const { ok, payload } = validateProposalPayload('disposition_holding_bill', { kind: 'bill', project_id: JOB })
    expect([ok, payload.disposition]).toEqual([true, 'project'])
  })
})

test.each([
  [{ kind: 'update_claim_status', subject_id: 's', payload: { amount_paid: 500 } }, 'update_claim_status:s:part:500'],
  [{ kind: 'update_claim_status', subject_id: 's', payload: { status: 'paid' } }, 'update_claim_status:s:paid'],
  [{ kind: 'record_subcontractor_claim', subject_id: 's', project_id: 'p' }, 'record_subcontractor_claim:s'],
  [{ kind: 'raise_claim', project_id: 'p', payload: { claim_date: '2025-03-31' } }, 'raise_claim:p:2025-03'],
  [{ kind: 'raise_claim', project_id: 'p' }, 'raise_claim:p:next'],
  [
    { kind: 'raise_retention_release', project_id: 'p', payload: { stage: 'pc', engagement_id: 'e' } },
    'raise_retention_release:p:client:pc:e',
  ],
  [{ kind: 'rebaseline_budget', project_id: 'p' }, 'rebaseline_budget:p:31e'],
  [{ kind: 'export_receipts', payload: {} }, 'export_receipts:org:31e'],
])('%j has the key %s', (proposal, key) => expect(moneyProposalDedupeKey(proposal)).toBe(key))

test('the order of a payload and what lies deeper don’t change its key', () => {
  const keyOf = (payload: Record<string, unknown>) =>
    moneyProposalDedupeKey({ kind: 'record_bill', project_id: 'p', payload })
  const key = keyOf({ via_tool: 'create_cost_entry', input: { amount: 1 } })
  expect(keyOf({ input: { amount: 2 }, via_tool: 'create_cost_entry' })).toBe(key)
  expect(keyOf({ input: {}, via_tool: 'document_invoice' })).not.toBe(key)
})

test.each([
  ['approve_payment_run', { a: 1 }, { a: 2 }, true],
  ['confirm_payee_bank', {}, { pending_since: null }, true],
  ['confirm_payee_bank', { pending_since: null }, { pending_since: '2026-03-01' }, false],
  [
    'confirm_payee_bank',
    { pending_since: '2026-03-01T00:00:00Z' },
    { pending_since: '2026-03-01T10:00:00+10:00' },
    true,
  ],
  ['confirm_payee_bank', { pending_since: 'then' }, { pending_since: 'now' }, false],
] as const)('a rejected %s with %j and a new one with %j: quiet is %s', (kind, rejected, proposed, quiet) =>
  expect(rejectionQuiets(kind, rejected, proposed)).toBe(quiet),
)

test('a proposal expires after a week', () => {
  expect(proposalExpiry('2026-03-10')).toBe('2026-03-17T00:00:00.000Z')
  expect(() => proposalExpiry('soon')).toThrow()
})

test('a proposal and its state in words', () => {
  const run = { kind: 'approve_payment_run', amount: 950, summary: 'Friday’s run', proposed_by: 'agent' } as const
  expect(describeMoneyProposal({ ...run, status: 'rejected', created_at: '2026-03-08T22:00:00Z' }, '2026-03-10')).toBe(
    'Approve a payment run · $950 — Friday’s run (proposed by Tarnel, 2 days ago, rejected)',
  )
  expect(describeMoneyProposal({ ...run, amount: -12500.5, proposed_by: 'Max', status: 'proposed' })).toBe(
    'Approve a payment run · −$12,501 — Friday’s run (proposed by Max)',
  )
  expect(submissionStatus({ status: 'failed', decided_by_name: 'Olive', error: 'Xero is off' })).toEqual({
    label: 'Approved by Olive, but it could not be done',
    tone: 'failed',
    detail: 'Xero is off',
  })
})

test('what waits, how long, and how much of it is urgent', () => {
  const now = '2026-03-10T00:00:00Z'
  const run = { kind: 'approve_payment_run', status: 'proposed', created_at: '2026-03-05T12:00:00Z' } as const
  expect(pendingProposalSummary([], now)).toEqual({ waiting: 0, amount: 0, oldest_days: null, urgent: 0 })
  expect(
    pendingProposalSummary(
      [
        { ...run, amount: 0.1, expires_at: '2026-03-11T23:00:00Z' },
        { ...run, amount: 0.2, expires_at: '2026-03-12T01:00:00Z' },
        { ...run, kind: 'dispute_subcontractor_claim', amount: null, expires_at: null },
        { ...run, status: 'approved', amount: 1000, expires_at: '2026-03-10T01:00:00Z' },
      ],
      now,
    ),
  ).toEqual({ waiting: 3, amount: 0.3, oldest_days: 4, urgent: 2 })
})
