import { expect, test } from 'vitest'
import {
  type BidSegment,
  type DecidedBid,
  expectedValue,
  expectedWins,
  hitRate,
  overallRate,
  valueBand,
  wilson,
} from '@/domain/crm/figures/hit-rates'

const bid = (outcome: DecidedBid['outcome'], values: Partial<DecidedBid> = {}): DecidedBid => ({
  outcome,
  value: null,
  jobType: null,
  source: null,
  lostReason: null,
  ...values,
})
const bids = (won: number, lost: number, values: Partial<DecidedBid> = {}): DecidedBid[] => [
  ...Array.from({ length: won }, () => bid('won', values)),
  ...Array.from({ length: lost }, () => bid('lost', values)),
]

test('few bids barely move the rate, and none leave it at the industry’s', () => {
  const figures = (some: DecidedBid[]) => {
    const { rate, lo, hi } = overallRate(some)
    return [rate, lo, hi].map((figure) => figure.toFixed(4))
  }
  const uncounted = [
    bid('declined', { lostReason: 'declined' }),
    bid('lost', { lostReason: 'builder_not_awarded' }),
    bid('lost', { lostReason: 'duplicate' }),
  ]
  expect(figures(uncounted)).toEqual(['0.1500', '0.0565', '0.3423'])
  expect(figures([...bids(3, 7), ...uncounted])).toEqual(['0.2250', '0.1290', '0.3628'])
  expect(figures(bids(10, 0))).toEqual(['0.5750', '0.4330', '0.7056'])
  expect(hitRate(uncounted, { jobType: 'kitchen' })).toMatchObject({
    basis: 'prior',
    bids: 0,
    label: 'Industry typical (no decided bids yet)',
  })
  expect(overallRate([], { prior: 0.3, k: 0 })).toMatchObject({ rate: 0.3, lo: 0, hi: 1 })
  expect(wilson(0, 4).lo).toBe(0)
})

test('a kind of bid is pulled toward the firm’s own rate', () => {
  const all = [...bids(2, 4, { jobType: 'kitchen' }), ...bids(1, 3)]
  const kitchens = hitRate(all, { jobType: 'kitchen' })
  expect(kitchens).toMatchObject({ rate: 0.265625, bids: 6, wins: 2, basis: 'segment', label: 'Kitchen' })
  expect([kitchens.lo.toFixed(4), kitchens.hi.toFixed(4)]).toEqual(['0.1509', '0.4240'])
})

const alike = { jobType: 'new_fitout', source: 'tender_portal', value: 200_000, repeatClient: false, pipelineId: 'p1' }
const whole: BidSegment = {
  jobType: 'new_fitout',
  source: 'tender_portal',
  repeatClient: false,
  band: '100k_500k',
  pipeline: 'p1',
}
const others = bids(0, 4, { pipelineId: 'p2' })

test.each<[string, DecidedBid[], BidSegment, object]>([
  [
    'five alike are enough',
    bids(1, 4, alike),
    whole,
    { basis: 'segment', label: 'New fitout, new clients, from tender portal, $100k–$500k, in this pipeline' },
  ],
  [
    'with four, the value is given up first',
    [...bids(0, 4, alike), bid('won', { ...alike, value: 5000 })],
    whole,
    { basis: 'wider', bids: 5, label: 'New fitout, new clients, from tender portal, in this pipeline' },
  ],
  ['the pipeline is given up last', bids(1, 4, { pipelineId: 'p1' }), whole, { label: 'This pipeline', bids: 5 }],
  [
    'nothing is alike',
    bids(1, 5),
    whole,
    { basis: 'overall', bids: 10, label: 'All decided bids (too few in this segment)' },
  ],
  ['a bid without a pipeline is in none', bids(1, 5), { pipeline: 'p1' }, { basis: 'overall' }],
  ['nothing is asked', bids(1, 5), { jobType: null }, { basis: 'overall', label: 'All decided bids' }],
])('%s', (_, decided, segment, expected) => {
  expect(hitRate([...decided, ...others], segment)).toMatchObject(expected)
})

test('a value lies in the band that begins with it', () => {
  const values = [null, 0, -5, Number.NaN, 99_999.99, 100_000, 2_000_000]
  expect(values.map(valueBand)).toEqual([null, null, null, null, 'under_100k', '100k_500k', 'over_2m'])
})

test('open bids bring their value by their chance, never less than nothing or more than all', () => {
  const { mean, lo, hi } = expectedWins([0.5, 0.5])
  expect([mean, lo.toFixed(4), hi.toFixed(4)]).toEqual([1, '0.0938', '1.9062'])
  expect(expectedValue([{ value: 1000, rate: 0.9 }])).toEqual({ mean: 900, lo: expect.closeTo(515.52), hi: 1000 })
  expect(expectedValue([])).toEqual({ mean: 0, lo: 0, hi: 0 })
})
