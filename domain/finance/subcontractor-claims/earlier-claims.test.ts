import { describe, expect, it } from 'vitest'
import { claimLinesBeside, countEarlierClaims } from '@/domain/finance/subcontractor-claims/subcontractor-claim-lines'

describe('what earlier claims took', () => {
  const claimed = (...amounts: number[]) =>
    amounts.map((this_claim, index) => ({ claim_id: 'c', kind: 'line', work_order_line_id: `${index}`, this_claim }))

  it.each([
    ['certified below what was claimed', { status: 'certified', certified_amount: 9000 }, [6000, 4000], [5400, 3600]],
    ['still to be certified', { status: 'received', certified_amount: 9000 }, [6000, 4000], [6000, 4000]],
    ['certified without an amount', { status: 'paid', certified_amount: null }, [6000], [6000]],
    ['two cents over three lines', { status: 'paid', certified_amount: 0.02 }, [1, 1, 1], [0.01, 0.01]],
    ['disputed', { status: 'disputed' }, [6000], []],
    ['a retention release', { status: 'paid', kind: 'retention_release_pc' }, [6000], []],
  ])('%s', (_, claim, amounts, taken) => {
    const earlier = countEarlierClaims([{ id: 'c', ...claim }], claimed(...amounts))
    expect(earlier.map((one) => one.this_claim)).toEqual(taken)
  })

  it('shares a certified amount out to the last cent, however large', () => {
    for (let cents = 1; cents < 400; cents++) {
      const certified = 80_000_000 + cents / 100
      const earlier = countEarlierClaims(
        [{ id: 'c', status: 'certified', certified_amount: certified }],
        claimed(70_000_000.13, 20_000_000.29, 10_000_000.07, 0.01),
      )
      const total = earlier.reduce((sum, one) => sum + Math.round(one.this_claim * 100), 0)
      expect(total).toBe(Math.round(certified * 100))
    }
  })
})

it('shows beside a claim what no item shows, and what was claimed since a disputed one', () => {
  const claim = (id: string, claim_number: number, more: object) => ({
    id,
    claim_number,
    subcontractor_id: 's',
    project_id: 'p',
    status: 'received',
    ...more,
  })
  const lines = [{ kind: 'line', work_order_line_id: '1', this_claim: 40 }]
  const claims = [
    claim('a', 1, { claimed_amount: 100 }),
    claim('b', 2, { claimed_amount: 50.5 }),
    claim('c', 3, { status: 'disputed' }),
    claim('d', 4, { lines }),
    claim('e', 5, { lines }),
    claim('f', 6, { lines, subcontractor_id: 'another' }),
  ]
  expect(claimLinesBeside(claim('c', 3, { status: 'disputed' }), claims)).toEqual({
    one_total_before: { count: 2, amount: 150.5 },
    claimed_since: { 'wol:1': 80 },
  })
  expect(claimLinesBeside(claim('c', 3, {}), claims).claimed_since).toEqual({})
})
