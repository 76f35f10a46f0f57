import { expect, test } from 'vitest'
import { awardedCarryPrice, computeTenderCarry } from '@/domain/tenders/tender-carry'

test('the tendered price takes the place of the approved build-up, and of nothing else in the section', () => {
  const items = [
    { section: '3.1 Plumbing', qty: 4, rate: '2500', approval_status: 'approved' },
    { section: 'plumbing', total_direct_cost: null, total: 2000, approval_status: 'pending' },
    { section: 'Plumbing', total_direct_cost: 3000, supply_by: ' Builder ' },
    { section: 'Plumbing', total: 1500, tender_adjustment_for: 'Plumbing' },
    { section: 'Plumbing', total: -400, line_kind: 'discount' },
    { section: 'Plumbing', total: 900, is_excluded: true },
    { section: 'Tiling', total: 700 },
  ]
  expect(computeTenderCarry({ sectionName: 'Plumbing', items, tendered: '11500', who: 'Acme' })).toEqual({
    tendered: 11500,
    own_buildup: 10000,
    own_buildup_pending_excluded: 2000,
    supplied_by_others: 3000,
    adjustment: 1500,
    description: "Tender adjustment — carrying Acme's price",
    notes:
      'Subcontract scope carried at the tendered price of $11,500 instead of the approved build-up of $10,000. ' +
      'A further $2,000 of PENDING (unapproved) lines in this scope was excluded from the adjustment — approve or discard those lines and re-apply the price if they belong. ' +
      'The $3,000 in this section that is not theirs — material we or the client supply, and anything our own crew is doing — is untouched. ' +
      'Reconciles the build-up above rather than replacing it.',
  })
})

test('a price below the build-up takes money off', () => {
  const items = [{ section: 'Tiling', total: 800.005, supply_by: 'whoever' }]
  expect(computeTenderCarry({ sectionName: 'Tiling', items, tendered: 745.1234 })).toMatchObject({
    adjustment: -54.88,
    description: "Tender adjustment — carrying subcontractor's price",
    notes:
      'Subcontract scope carried at the tendered price of $745.123 instead of the approved build-up of $800.01. Reconciles the build-up above rather than replacing it.',
  })
})

test.each([
  [{ status: 'quoted', awarded_amount: 900 }, null],
  [{ status: 'accepted', awarded_amount: 0 }, null],
  [{ status: 'accepted' }, null],
  [{ status: 'accepted', awarded_amount: '1234.567' }, 1234.57],
  [null, null],
])('the carried price of %j is %s', (send, price) => {
  expect(awardedCarryPrice(send)).toBe(price)
})
