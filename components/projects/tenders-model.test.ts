import { beforeEach, expect, test, vi } from 'vitest'
import type { BoardEntry } from '@/client/tenders-api'
import { againstEstimate, datesLine, dueBadge, isRecommended, progressLine, recommendedLines } from './tenders-model'

beforeEach(() => void vi.useFakeTimers({ toFake: ['Date'], now: new Date('2026-03-10T10:00:00+10:00') }))

test.each([
  [52500, 50000, '+5.0%', true],
  [47500, 50000, '-5.0%', false],
  [49999, 50000, '-0.0%', false],
  [0, 50000, '-100.0%', false],
])('%i against an estimate of %i is %s', (price, estimate, text, isOver) => {
  expect(againstEstimate(price, estimate)).toEqual({ text, isOver })
})

test('there is nothing to hold a price against without an estimate', () => {
  expect([againstEstimate(900, 0), againstEstimate(900, null), againstEstimate(null, 900)]).toEqual([null, null, null])
})

test.each([
  [-1, true, { label: 'closed 1d ago', tone: 'amber' }],
  [0, true, { label: 'due today', tone: 'amber' }],
  [5, false, { label: 'due in 5d', tone: 'neutral' }],
  [null, false, null],
])('%s days to go', (dueDays, dueUrgent, badge) => {
  expect(dueBadge({ dueDays, dueUrgent } as never)).toEqual(badge)
})

const entry = (values: object, pkg: object = {}): BoardEntry =>
  ({ rows: new Map(), estimateCost: null, recommendation: null, ...values, pkg: { rounds: [1], ...pkg } }) as never

test('the line under the bar says only what there is to say', () => {
  const priced = { priced: 2, total: 3, low: 41000, high: 58200 }
  expect(progressLine(entry({ estimateCost: 50000 }, { ...priced, rounds: [1, 2, 4] }))).toBe(
    '2/3 priced · est. $50,000 · spread $41k–$58k · rounds 1–4',
  )
  expect(progressLine(entry({}, { priced: 1, total: 1, low: 900, high: 900 }))).toBe('1/1 priced')
})

test('the star goes to whom the report names, else to the cheapest, and to nobody after the award', () => {
  const subs = ['cheap', 'dear'].map((id, at) => ({ id, hasPrice: true, price: 900 + at }) as never)
  const stars = (values: object, pkg: object = {}) =>
    subs.map((sub) => isRecommended(entry(values, { low: 900, awardedSub: null, ...pkg }), sub))
  const named = { recommendation: { recommended: [{ sendId: 'dear', company: null, reason: 'has a crane' }] } }
  expect([stars({}), stars(named), stars(named, { awardedSub: subs[0] })]).toEqual([
    [true, false],
    [false, true],
    [false, false],
  ])
  expect(recommendedLines(entry({ ...named, rows: new Map([['dear', { name: 'Acme' }]]) }))).toEqual([
    '★ Acme — has a crane',
  ])
  expect(recommendedLines(entry(named))).toEqual(['★ Recommended — has a crane'])
})

test('an answer without a price is no price', () => {
  const sub = {
    sentAt: '2026-03-01',
    openedAt: '2026-03-02',
    pricedAt: '2026-03-03',
    pricedVia: 'email',
    chaseCount: 2,
  }
  expect(datesLine({ ...sub, price: null } as never)).toBe('sent 1 Mar · opened 2 Mar · chased 2×')
  expect(datesLine({ ...sub, price: 0 } as never)).toContain('priced 3 Mar via email')
})
