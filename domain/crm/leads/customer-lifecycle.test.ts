import { expect, test } from 'vitest'
import { churnReasonLabel, churnSummary, isLifecycle } from '@/domain/crm/leads/customer-lifecycle'

const NOW = Date.parse('2026-03-10T00:00:00Z')
const left = (reason: string | null, at = '2026-03-01T00:00:00Z') => ({ at, to_lifecycle: 'former_customer', reason })
const summary = (changes: Parameters<typeof churnSummary>[0], customers = 8) =>
  churnSummary(changes, customers, { now: NOW, days: 30 })

test('who came and left in the window, both ends included', () => {
  const changes = [
    left('price', '2026-02-08T00:00:00.000Z'),
    left('price', '2026-02-07T23:59:59.999Z'),
    left('price', '2026-03-10T00:00:00.001Z'),
    left('price', 'last week'),
    left('moved away', '2026-03-10T00:00:00Z'),
    { at: '2026-03-01', to_lifecycle: 'customer' },
    { at: '2026-03-01', to_lifecycle: 'prospect' },
  ]
  expect(summary(changes)).toEqual({
    customers: 8,
    churned: 2,
    rate: 0.2,
    reasons: [
      { reason: 'moved away', label: 'moved away', count: 1 },
      { reason: 'price', label: 'Price', count: 1 },
    ],
    won: 1,
  })
  expect(summary([], 0).rate).toBeNull()
})

test('the reasons come by number, then by label', () => {
  const { reasons } = summary([left('service'), left('price'), left(null), left('')])
  expect(reasons.map(({ reason, count }) => `${count} ${reason}`)).toEqual(['2 other', '1 price', '1 service'])
})

test('words from outside', () => {
  expect([churnReasonLabel('competitor'), churnReasonLabel(null), churnReasonLabel('rain')]).toEqual([
    'Went to a competitor',
    null,
    'rain',
  ])
  expect([isLifecycle('customer'), isLifecycle('Customer')]).toEqual([true, false])
})
