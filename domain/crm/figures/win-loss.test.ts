import { expect, test } from 'vitest'
import {
  type ClosedBid,
  calibration,
  conversion,
  costToWin,
  lossReasons,
  rateBy,
  winLossSummary,
} from '@/domain/crm/figures/win-loss'

const bid = (outcome: ClosedBid['outcome'], values: Partial<ClosedBid> = {}): ClosedBid => ({
  outcome,
  value: null,
  jobType: null,
  source: null,
  lostReason: null,
  ...values,
})
const won = (values?: Partial<ClosedBid>) => bid('won', values)
const lost = (lostReason: string | null, values?: Partial<ClosedBid>) => bid('lost', { lostReason, ...values })

test('what was no bid counts nowhere, and what was not ours to win in no rate', () => {
  const bids = [
    won({ value: 300 }),
    lost('price', { value: 100 }),
    lost(null),
    lost('duplicate', { value: 50 }),
    lost('builder_not_awarded', { value: 50 }),
    bid('declined', { lostReason: 'declined', value: 50 }),
  ]
  expect(winLossSummary(bids)).toEqual({
    key: 'All',
    bids: 3,
    wins: 1,
    rate: 1 / 3,
    valueBid: 400,
    valueWon: 300,
    valueRate: 0.75,
    declined: 1,
    notCounted: 1,
  })
  expect(lossReasons(bids)).toMatchObject({
    rows: [{ reason: 'builder_not_awarded', share: 1 / 3 }, { reason: 'not_recorded' }, { reason: 'price' }],
    unknownShare: 1 / 3,
    decided: 3,
  })
  expect(winLossSummary([])).toMatchObject({ bids: 0, rate: 0, valueRate: null })
})

test('groups without a counted bid are dropped', () => {
  const bids = [won({ source: ' ' }), lost('price'), won({ source: 'phone' }), won({ source: 'Email' })]
  const declined = bid('declined', { source: 'signage' })
  expect(rateBy([...bids, declined], 'source').map((row) => [row.key, row.bids, row.wins])).toEqual([
    ['Not recorded', 2, 1],
    ['Email', 1, 1],
    ['phone', 1, 1],
  ])
})

test('a skipped stage counts as reached', () => {
  const steps = conversion([
    won({ stageDays: { estimating: 2 } }),
    lost('price', { stages: ['enquiry', 'quote_submitted'], stageDays: { estimating: 9 } }),
    lost('price', { stages: ['enquiry'], stageDays: { estimating: 4 } }),
    lost('price', { stages: ['enquiry', 'estimating', 'on_hold', 'lost'], stageDays: { estimating: 5 } }),
    lost('builder_not_awarded', { stages: ['negotiation'], stageDays: { estimating: 100 } }),
  ])
  expect(steps.map(({ reached }) => reached)).toEqual([4, 3, 3, 2, 1, 1])
  expect(steps.map(({ ofPrevious }) => ofPrevious)).toEqual([null, 0.75, 1, 2 / 3, 0.5, 1])
  expect(steps.map(({ medianDays }) => medianDays)).toEqual([null, null, 4.5, null, null, null])
})

test('only a known winning price says how far off the firm was', () => {
  const prices = (ourPrice: number, theirPrice: number, priceKnown: ClosedBid['priceKnown'] = 'known') =>
    lost('price', { ourPrice, theirPrice, priceKnown })
  const bids = [prices(1_150_000, 1_000_000), prices(90, 100), prices(130, 100), prices(500, 100, 'estimated')]
  expect(lossReasons([...bids, prices(0, 100)]).rows).toEqual([
    { reason: 'price', count: 5, share: 1, priceGapMedian: 0.15, pricesKnown: 3 },
  ])
})

test('a win costs the hours of the bids that were lost for it', () => {
  const bids = [won({ estimatingHours: 10 }), lost('price', { estimatingHours: 30 }), lost('price'), lost('price')]
  expect(costToWin(bids)).toEqual({ hoursPerBid: 20, hitRate: 0.25, hoursPerWin: 80 })
  expect([costToWin(bids.slice(1)), costToWin([won()])]).toEqual([null, null])
})

test('predictions are held against what came true', () => {
  const bids = [
    won({ predicted: 0.2 }),
    lost('price', { predicted: 0.3 }),
    won({ predicted: 0.8 }),
    won({ predicted: 1 }),
  ]
  const { buckets, ready } = calibration([...bids, won({ predicted: null })])
  expect(buckets.map((bucket) => [bucket.from, bucket.to, bucket.bids, bucket.predicted, bucket.actual])).toEqual([
    [0, 0.2, 0, null, null],
    [0.2, 0.4, 2, 0.25, 0.5],
    [0.4, 0.6, 0, null, null],
    [0.6, 0.8, 0, null, null],
    [0.8, 1, 2, 0.9, 1],
  ])
  expect(ready).toBe(false)
  const many = Array.from({ length: 30 }, () => won({ predicted: 0 }))
  expect([calibration(many.slice(1)).ready, calibration(many).ready]).toEqual([false, true])
})
