import { describe, expect, it } from 'vitest'
import {
  claimAgeing,
  claimAgeingLabel,
  claimDocumentFigures,
  claimEffectiveDueDate,
  computeRetentionPosition,
  previouslyClaimedWorkValue,
  retentionHeldToDate,
  retentionReleaseRows,
} from '@/domain/finance/claims/claim-position'

const job = [
  { id: 'a', claim_number: 1, status: 'paid', subtotal: 600, retention_held: 30, retention_held_to_date: 30 },
  { id: 'b', claim_number: 2, status: 'submitted', kind: 'progress', subtotal: 400, retention_held_to_date: 50 },
  {
    id: 'c',
    claim_number: 3,
    status: 'approved',
    kind: 'retention_release_pc',
    subtotal: 25,
    retention_held_to_date: 0,
  },
  { id: 'd', claim_number: 4, status: 'draft', subtotal: 200, retention_held: 10, retention_held_to_date: 60 },
  { id: 'e', claim_number: 5, status: 'voided', subtotal: 999, retention_held_to_date: 99 },
]

it('counts issued work as claimed before, never drafts and retention releases', () => {
  expect(previouslyClaimedWorkValue(job)).toBe(1000)
  expect(previouslyClaimedWorkValue(job, 'b')).toBe(600)
  expect(retentionHeldToDate(job)).toBe(50)
  const release = { kind: 'retention_release_pc', status: 'paid', retention_held_to_date: 55 }
  expect(retentionHeldToDate([...job, release])).toBe(55)
  expect(retentionHeldToDate([])).toBe(0)
})

it.each([
  ['no stored total', undefined, { gst: 19, amount_payable: 209 }],
  ['a stored total', 200, { gst: 10, amount_payable: 200 }],
  ['a total below the net', 150, { gst: 0, amount_payable: 150 }],
])('the figures on the document: %s', (_, total, figures) => {
  expect(claimDocumentFigures({ ...job[3], total }, job)).toEqual({
    work_value: 200,
    retention_held: 10,
    net_ex_gst: 190,
    previously_claimed: 1000,
    claimed_to_date: 1200,
    ...figures,
  })
})

describe('retention that may be asked back', () => {
  const half = { kind: 'retention_release_pc', subtotal: 30, status: 'approved' }
  const draft = { kind: 'retention_release_pc', subtotal: 10, status: null }
  const voided = { kind: 'retention_release_final', subtotal: 60, status: 'voided' }
  const final = { kind: 'retention_release_final', subtotal: 60, status: 'draft' }
  const closedOut = { heldToDate: 100, pcReleasePct: 50, hasCloseout: true, dlpEnded: true }

  it.each([
    [
      'part released',
      [half, draft, voided],
      closedOut,
      { released_pc: 30, draft_pc: 10, outstanding: 70, releasable_pc: 10, releasable_final: 60, final_raised: false },
    ],
    [
      'the final release raised',
      [half, draft, final],
      closedOut,
      { draft_final: 60, outstanding: 70, releasable_pc: 0, releasable_final: 0, final_raised: true },
    ],
    [
      'never more than is left, whatever share was agreed',
      [half],
      { ...closedOut, pcReleasePct: 150 },
      { releasable_pc: 70, releasable_final: 70 },
    ],
    [
      'more released than is held',
      [half, { ...half, subtotal: 90 }],
      closedOut,
      { outstanding: -20, releasable_pc: 0, releasable_final: 0 },
    ],
    ['defects period running', [], { ...closedOut, dlpEnded: false }, { releasable_pc: 50, releasable_final: 0 }],
    [
      'not closed out',
      [half],
      { ...closedOut, hasCloseout: false },
      { released_total: 30, outstanding: 70, releasable_pc: 0, releasable_final: 0 },
    ],
  ])('%s', (_, claims, terms, position) => {
    expect(computeRetentionPosition({ ...terms, releases: retentionReleaseRows(claims) })).toMatchObject(position)
  })
})

it.each([
  [{ issue_date: '2026-03-10' }, 0, '2026-03-10'],
  [{ issue_date: '2026-03-10' }, undefined, '2026-03-24'],
  [{ claim_date: '2026-03-10T22:00:00Z' }, -5, '2026-03-24'],
  [{ issue_date: '2026-03-10', payment_due_date: '2026-04-01T00:00:00Z' }, 7, '2026-04-01'],
  [{ issue_date: 'soon' }, 7, null],
  [{}, 7, null],
])('%o with terms of %s days is due %s', (claim, terms, due) => {
  expect(claimEffectiveDueDate(claim, terms)).toBe(due)
})

it.each([
  ['2026-03-09', 'submitted', { days_overdue: 1, overdue: true, chaseable: true }, '1 day overdue'],
  ['2026-03-07', 'disputed', { days_overdue: 3, overdue: true, chaseable: false }, '3 days overdue'],
  ['2026-03-10', 'approved', { days_until_due: 0, overdue: false, due_soon: true }, 'Due today'],
  ['2026-03-11', 'approved', { days_until_due: 1, due_soon: true }, 'Due in 1 day'],
  ['2026-03-17', 'approved', { days_until_due: 7, due_soon: true }, 'Due in 7 days'],
  ['2026-03-18', 'approved', { days_until_due: 8, due_soon: false }, null],
  ['2026-03-01', 'paid', { owed: 0, days_overdue: 0, overdue: false, chaseable: false }, null],
])('on 10 March a claim due %s, %s', (payment_due_date, status, ageing, label) => {
  const result = claimAgeing({ payment_due_date, status, total: 110 }, { today: '2026-03-10' })
  expect(result).toMatchObject(ageing)
  expect(claimAgeingLabel(result)).toBe(label)
})
