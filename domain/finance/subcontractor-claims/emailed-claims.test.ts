import { describe, expect, it } from 'vitest'
import {
  emailedClaimsOnTheClock,
  readWaitingEmailedClaims,
  waitingEmailedClaimDecisions,
} from '@/domain/finance/subcontractor-claims/emailed-claims'

const emailed = (id: string, payload: object = {}, status = 'proposed') => ({
  id,
  status,
  project_id: 'p',
  payload: {
    document_id: `doc-${id}`,
    subcontractor_id: ' s ',
    company_name: 'Level Plaster',
    period_end: '2026-02-28',
    claimed_amount: 10_000,
    received_at: '2026-03-02T09:00:00Z',
    response_due_date: '2026-03-16',
    ...payload,
  },
})
const recorded = {
  id: 'r',
  claim_number: 3,
  document_id: 'doc-r',
  subcontractor_id: 's',
  period_end: '2026-02-28',
  status: 'received',
  response_due_date: '2026-03-16',
}

it('waits by the newest proposal of each document', () => {
  const decisions = [
    emailed('new', { document_id: 'a' }, 'applied'),
    emailed('old', { document_id: 'a' }),
    emailed('failed', {}, 'failed'),
    emailed('lost', { document_id: null }),
    { ...emailed('broken'), payload: null },
  ]
  expect(waitingEmailedClaimDecisions(decisions).map((decision) => decision.id)).toEqual(['failed'])
})

it('reads what the proposal says, and takes nothing in it on trust', () => {
  const decisions = [
    emailed('a', { company_name: ' ', claimed_amount: '10000', received_at: 5 }),
    emailed('b', { document_id: 'doc-r' }),
    { id: 'c', status: 'proposed', payload: 'x' },
  ]
  const [copy, same, broken] = readWaitingEmailedClaims(decisions, [recorded])
  expect(copy).toMatchObject({
    proposal_id: 'a',
    document_id: 'doc-a',
    subcontractor_id: 's',
    company_name: null,
    claimed_amount: null,
    received_at: null,
    recorded: false,
    same_as: { id: 'r', claim_number: 3, source: null, basis: 'period', answered: false },
  })
  expect(same).toMatchObject({ recorded: true, recorded_as: { id: 'r', claim_number: 3 }, same_as: null })
  expect(broken).toMatchObject({ document_id: '', project_id: null, subcontractor_id: null, same_as: null })
})

describe('the clock', () => {
  const onTheClock = (decisions: ReturnType<typeof emailed>[], claims: object[] = []) =>
    emailedClaimsOnTheClock(
      readWaitingEmailedClaims(
        decisions,
        claims.map((claim) => ({ ...recorded, ...claim })),
      ),
    ).map((claim) => claim.proposal_id)

  it.each([
    ['runs without a copy', [], ['a']],
    ['gives way to a copy due the same day', [{}], []],
    ['runs on when the copy is due later', [{ response_due_date: '2026-03-17' }], ['a']],
    ['gives way to an answered copy', [{ response_due_date: '2026-03-17', status: 'certified' }], []],
    [
      'runs on beside a claim that only has the same amount',
      [{ period_end: null, claimed_amount: 10_000, received_at: '2026-03-02T09:00:00Z', status: 'paid' }],
      ['a'],
    ],
    ['stops once it is recorded', [{ document_id: 'doc-a' }], []],
  ])('%s', (_, claims, running) => {
    expect(onTheClock([emailed('a')], claims)).toEqual(running)
  })

  it('runs once for a claim that was sent twice', () => {
    const resent = emailed('b', { resend_of_proposal_id: 'a' })
    expect(onTheClock([resent, emailed('a')])).toEqual(['a'])
    expect(onTheClock([resent, emailed('a', {}, 'applied')])).toEqual(['b'])
    expect(onTheClock([resent, emailed('c')])).toEqual(['c'])
    expect(onTheClock([resent, emailed('c', { received_at: '2026-03-03T09:00:00Z' })])).toEqual(['b', 'c'])
    expect(onTheClock([emailed('a', { response_due_date: 'soon' })])).toEqual([])
  })
})
