import { expect, test } from 'vitest'
import {
  type BidFactorInput,
  type BidSignal,
  bidFactors,
  bidSuggestion,
  declineDraft,
} from '@/domain/crm/figures/bid-factors'

test.each<[string, BidFactorInput, BidSignal, string]>([
  ['payment', { clientPaidLateDays: 3, clientClaims: 0 }, 'unknown', 'No claims with this client yet'],
  ['payment', { clientPaidLateDays: 7, clientClaims: 1 }, 'good', 'Paid within a week of due on 1 claim'],
  ['payment', { clientPaidLateDays: 12.4, clientClaims: 3 }, 'fair', 'Paid 12 days late on average'],
  ['payment', { clientPaidLateDays: 31, clientClaims: 3 }, 'poor', 'Paid 31 days late on average'],
  ['field', { tenderers: 0 }, 'good', '0 tendering'],
  ['field', { tenderers: 4 }, 'fair', '4 tendering'],
  ['field', { tenderers: 6 }, 'poor', '6 tendering — long odds'],
  ['need', { startMonthGap: 5, startMonthCapacity: 0 }, 'unknown', 'No start month, or no capacity set'],
  ['need', { startMonthGap: 30_000, startMonthCapacity: 100_000 }, 'good', '30% of that month is still unfilled'],
  ['need', { startMonthGap: 1000, startMonthCapacity: 100_000 }, 'fair', '1% of that month is unfilled'],
  ['need', { startMonthGap: 0, startMonthCapacity: 100_000 }, 'poor', 'That month is already full'],
  ['fit', { segmentRate: 0.4, segmentBids: 4 }, 'unknown', 'Too few decided bids of this kind to say'],
  ['fit', { segmentRate: 0.4, segmentBids: 5 }, 'good', 'We win 40% of these'],
  ['fit', { segmentRate: 0.12, segmentBids: 5 }, 'fair', 'We win 12% of these'],
  ['load', {}, 'unknown', 'No estimator or no due date yet'],
  ['load', { estimatorLoad: 0 }, 'good', '0% booked that week'],
  ['load', { estimatorLoad: 1 }, 'fair', '100% booked that week'],
  ['load', { estimatorLoad: 1.25 }, 'poor', '125% booked that week — over capacity'],
])('%s %o', (key, input, signal, why) => {
  expect(bidFactors(input).find((factor) => factor.key === key)).toMatchObject({ signal, why })
})

test.each<[string, BidSignal[]]>([
  ['Think twice', ['poor', 'poor', 'good', 'good', 'good']],
  ['Your call', ['poor', 'good', 'good', 'good', 'good']],
  ['Worth pricing', ['good', 'good', 'fair', 'unknown', 'unknown']],
  ['Your call', ['good', 'fair', 'fair', 'fair', 'fair']],
])('%s for %o', (label, signals) => {
  expect(bidSuggestion(signals.map((signal) => ({ signal }))).label).toBe(label)
})

test('the e-mail that declines gives one reason, with one full stop', () => {
  const draft = { clientFirstName: 'Jo', jobTitle: 'Rose Street', senderFirstName: 'Max' }
  expect(declineDraft({ ...draft, reason: ' Our workshop is booked until March ' })).toBe(
    'Hi Jo,\n\nThank you for thinking of us for Rose Street. After looking at it closely we’ve decided not to submit a price this time. Our workshop is booked until March.\n\nWe’d be glad to hear about the next one.\n\nKind regards,\nMax',
  )
  const plain = declineDraft({ ...draft, clientFirstName: null, reason: ' ' })
  expect(plain).toMatch(/^Hi,\n/)
  expect(plain).toContain(' this time. Our team is fully committed over that period and we wouldn’t')
  expect(declineDraft({ ...draft, reason: 'We are full.' })).toContain('We are full.\n')
})
