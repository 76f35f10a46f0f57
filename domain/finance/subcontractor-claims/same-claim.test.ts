import { describe, expect, it } from 'vitest'
import { type ClaimFacts, findSameClaim, sameClaimBasis } from '@/domain/finance/subcontractor-claims/same-claim'

const subbie = { subcontractor_id: 's' }
const march = { ...subbie, claimed_amount: 10_000, received_at: '2026-03-02T00:00:00.000Z' }

describe('two claims of one subcontractor', () => {
  it.each<[string, ClaimFacts, ClaimFacts, string | null]>([
    ['one reference, written twice', { claim_reference: 'Claim 007' }, { claim_reference: 'claim-7' }, 'reference'],
    [
      'references that differ settle it',
      { claim_reference: 'Claim 12', period_end: '2026-02-28' },
      { claim_reference: 'PC-12', period_end: '2026-02-28' },
      null,
    ],
    ['in the notes', { claim_reference: 'PC-12' }, { notes: 'Resent PC 12 with the invoice' }, 'reference'],
    ['not quite in the notes', { claim_reference: 'PC-12' }, { notes: 'Resent PC 120' }, null],
    ['too short for the notes', { claim_reference: '#12' }, { notes: 'paid 12 March' }, null],
    [
      'no number in the reference',
      { claim_reference: 'March claim', period_end: '2026-02-28' },
      { claim_reference: 'PC-12', period_end: '2026-02-28T00:00:00Z' },
      'period',
    ],
    [
      'periods that differ settle it',
      { ...march, period_end: '2026-01-31' },
      { ...march, period_end: '2026-02-28' },
      null,
    ],
    ['14 days apart', march, { ...march, received_at: '2026-03-16T00:00:00.000Z' }, 'amount'],
    ['a second more', march, { ...march, received_at: '2026-03-16T00:00:01.000Z' }, null],
    ['a cent more', march, { ...march, claimed_amount: 10_000.01 }, null],
    ['no time', march, { ...march, received_at: null }, null],
  ])('%s', (_, a, b, basis) => {
    expect(sameClaimBasis({ ...subbie, ...a }, { ...subbie, ...b })).toBe(basis)
    expect(sameClaimBasis({ ...subbie, ...b }, { ...subbie, ...a })).toBe(basis)
  })
})

it('never matches claims of different subcontractors, or of none', () => {
  const facts = { ...march, claim_reference: 'PC-12' }
  expect(sameClaimBasis(facts, { ...facts, subcontractor_id: 't' })).toBeNull()
  expect(sameClaimBasis({ ...facts, subcontractor_id: null }, { ...facts, subcontractor_id: null })).toBeNull()
})

it('takes the strongest match, then the earliest, then the first', () => {
  const facts = { ...march, period_end: '2026-02-28' }
  const amount = { id: 'amount', ...march, received_at: '2026-02-20T00:00:00Z' }
  const late = { id: 'late', ...facts, received_at: '2026-03-05T00:00:00Z' }
  const early = { id: 'early', ...facts, received_at: '2026-03-04T00:00:00Z' }
  const unknown = { id: 'unknown', ...facts, received_at: null }
  const best = (...claims: (ClaimFacts & { id: string })[]) => findSameClaim(facts, claims)?.claim.id
  expect(best(amount, late, early)).toBe('early')
  expect(best(late, unknown)).toBe('late')
  expect(best(unknown, early)).toBe('unknown')
  expect(best(amount)).toBe('amount')
  expect(best({ ...early, subcontractor_id: 't' })).toBeUndefined()
})
