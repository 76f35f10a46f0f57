import { expect, test } from 'vitest'
import {
  type BoardSub,
  boardTally,
  chaseToday,
  derivePackage,
  deriveSub,
  filterCounts,
  matchesFilter,
  sortPackages,
  waitingLine,
} from '@/domain/tenders/tenders-board'

/** Tuesday, 10:00 in Brisbane. */
const NOW = new Date('2026-03-10T00:00:00Z')
const ago = (days: number, minutes = 0) => new Date(NOW.getTime() - (days * 1440 + minutes) * 60_000).toISOString()

const sub = (id: string, values: Partial<BoardSub> = {}): BoardSub => ({
  id,
  status: 'sent',
  sentAt: ago(3),
  openedAt: null,
  respondedAt: null,
  price: null,
  pricedAt: null,
  pricedVia: null,
  lastChasedAt: null,
  chaseCount: 0,
  roundNumber: 1,
  dueDate: null,
  ...values,
})

const pack = (section: string, ...subs: BoardSub[]) => derivePackage({ key: section, section, subs }, NOW)

test.each([
  [{ sentAt: ago(5, 1) }, true, true, 'sent 5d ago, never opened'],
  [{ sentAt: ago(4, 1380) }, false, true, 'sent 4d ago, never opened'],
  [{ sentAt: ago(12), lastChasedAt: '2026-03-09T22:00:00Z' }, false, false, 'sent 12d ago, never opened'],
  [{ sentAt: ago(12), lastChasedAt: '2026-03-09T13:59:00Z', openedAt: ago(2) }, true, true, 'opened, no price 12d on'],
  [{ sentAt: ago(9), status: 'quoted' }, true, true, 'sent 9d ago, never opened'],
  [{ sentAt: ago(9), status: 'quoted', price: 0 }, false, false, ''],
  [{ sentAt: ago(9), status: 'declined', price: 900 }, false, false, '—'],
  [{ sentAt: 'one day' }, false, true, 'sent 0d ago, never opened'],
])('%j', (values, quiet, canChase, line) => {
  const derived = deriveSub(sub('one', values), NOW)
  expect([derived.quiet, derived.canChase, waitingLine(derived)]).toEqual([quiet, canChase, line])
})

test('the priced come first by price, then who has opened it, then who has had it longest', () => {
  const plumbing = pack(
    'Plumbing',
    sub('declined', { status: 'declined', dueDate: '2026-03-01', roundNumber: 2 }),
    sub('3 days', { dueDate: '2026-03-10' }),
    sub('9 days', { sentAt: ago(9), dueDate: '2026-03-06', roundNumber: 2 }),
    sub('opened', { status: 'opened' }),
    sub('dear', { status: 'quoted', price: 52000 }),
    sub('cheap', { status: 'quoted', price: 48500 }),
  )
  expect(plumbing.subs.map(({ id }) => id)).toEqual(['cheap', 'dear', 'opened', '9 days', '3 days', 'declined'])
  expect(plumbing).toMatchObject({
    state: 'partly_priced',
    stateLabel: '2 of 6 priced',
    waiting: 3,
    declined: 1,
    dueDate: '2026-03-06',
    dueDays: -4,
    dueUrgent: true,
    rounds: [1, 2],
    prices: [48500, 52000],
    low: 48500,
    high: 52000,
    best: 48500,
  })
})

const winner = sub('winner', { status: 'accepted', price: 900 })
const quiet = (dueDate: string | null, days = 9) => sub(`due ${dueDate}`, { sentAt: ago(days), dueDate })

test('an awarded package is last, has no due date, and nobody in it is chased', () => {
  const packages = [
    pack('Roofing', winner, sub('cheaper', { status: 'quoted', price: 800 }), quiet('2026-03-09')),
    pack('Electrical', quiet('2026-03-12')),
    pack('Plumbing', quiet('2026-03-08', 20)),
    pack('Bricklaying', quiet(null)),
  ]
  const sorted = sortPackages(packages)
  expect(sorted.map(({ section }) => section)).toEqual(['Plumbing', 'Electrical', 'Bricklaying', 'Roofing'])
  expect(packages[0]).toMatchObject({ state: 'awarded', dueDate: null, dueDays: null, dueUrgent: false, best: 900 })
  expect(chaseToday(packages).map(({ pkg }) => pkg.section)).toEqual(['Plumbing', 'Electrical'])
  expect(filterCounts(packages, 2)).toEqual({ all: 6, waiting: 4, priced: 0, awarded: 1, notout: 2 })
  expect(packages.some((one) => matchesFilter(one, 'notout'))).toBe(false)
  expect(boardTally(packages)).toEqual({ priced: 2, waiting: 4, declined: 0, subs: 6, packages: 4 })
})

test.each([
  ['2026-03-08', -2, true, 1],
  ['2026-03-10', 0, true, 1],
  ['2026-03-14', 4, true, 1],
  ['2026-03-15', 5, false, 1],
  ['2026-03-18', 8, false, 0],
])('quotes that close on %s', (dueDate, dueDays, dueUrgent, chased) => {
  const one = pack('Tiling', quiet(dueDate))
  expect(one).toMatchObject({ dueDays, dueUrgent, stateLabel: 'out for pricing' })
  expect(chaseToday([one])).toHaveLength(chased)
})
