import { expect, test } from 'vitest'
import { type EstimatingAllocation, loadInWeek, weeklyLoad, weekOf } from '@/domain/crm/figures/estimator-load'
import { tenderLanes } from '@/domain/crm/figures/tender-lanes'

const TODAY = '2026-03-11' // a Wednesday
const pricing = (values: Partial<EstimatingAllocation>): EstimatingAllocation => ({
  leadId: 'l1',
  estimatorId: 'ed',
  hours: 10,
  start: TODAY,
  due: TODAY,
  ...values,
})
const lanesOf = (allocs: EstimatingAllocation[], options: object = {}) =>
  tenderLanes({ today: TODAY, allocs, names: new Map([['ed', 'Ed']]), ...options })

test('hours are spread over the weeks up to the due day', () => {
  const load = weeklyLoad([pricing({ hours: 30, due: '2026-03-24' }), pricing({ proposed: true })])
  expect([...(load.get('ed') ?? [])]).toEqual([
    ['2026-03-09', 10],
    ['2026-03-16', 10],
    ['2026-03-23', 10],
  ])
  expect(loadInWeek(load, 'ed', '2026-03-15', 40)).toBe(0.25)
  expect(loadInWeek(load, 'ed', '2026-03-30', 0)).toBe(0)
  expect(weekOf('2026-03-15')).toBe('2026-03-09')
  expect(loadInWeek(weeklyLoad([pricing({ proposed: true })], { includeProposed: true }), 'ed', TODAY, 10)).toBe(1)
  expect(weeklyLoad([pricing({ hours: 104, due: '2028-03-11' })]).get('ed')?.size).toBe(52)
  expect(weeklyLoad([pricing({ start: null }), pricing({ hours: 0 })]).size).toBe(0)
})

test('bars end at the edges of the columns, and those outside are not drawn', () => {
  const { weeks, lanes } = lanesOf(
    [
      pricing({ leadId: 'late', start: '2026-03-20', due: '2026-09-01', title: ' Deck ', hours: 7.25 }),
      pricing({ leadId: 'early', start: '2026-01-01', due: '2026-03-09', proposed: true }),
      pricing({ leadId: 'over', start: '2026-01-01', due: '2026-03-08' }),
      pricing({ leadId: 'ahead', start: '2026-04-06', due: '2026-04-07' }),
      pricing({ leadId: 'turned', start: '2026-03-17', due: '2026-03-02' }),
      pricing({ leadId: 'elsewhere', estimatorId: 'al', due: '2026-03-01', start: '2026-03-01' }),
    ],
    { weeks: 4 },
  )
  expect(weeks).toEqual(['2026-03-09', '2026-03-16', '2026-03-23', '2026-03-30'])
  expect(lanes).toHaveLength(1)
  expect(lanes[0]?.tenders).toMatchObject([
    { leadId: 'early', fromCol: 0, toCol: 0, proposed: true, title: 'Lead' },
    { leadId: 'turned', fromCol: 1, toCol: 1, due: '2026-03-17' },
    { leadId: 'late', fromCol: 1, toCol: 3, title: 'Deck', hours: 7.3 },
  ])
})

test('the fullest lane comes first, then by name', () => {
  const { lanes } = lanesOf(
    [
      pricing({}),
      pricing({ estimatorId: 'zoe', hours: 45 }),
      pricing({ estimatorId: 'al' }),
      pricing({ estimatorId: 'bo' }),
    ],
    {
      weekly: new Map([['zoe', 30]]),
      names: new Map([
        ['ed', 'Ed'],
        ['zoe', 'Zoe'],
        ['al', 'al'],
      ]),
    },
  )
  expect(lanes.map((lane) => [lane.name, lane.weeklyHours])).toEqual([
    ['Zoe', 30],
    ['al', 38],
    ['Ed', 38],
    ['Unknown estimator', 38],
  ])
  expect(lanes[0]?.load.slice(0, 2)).toEqual([1.5, 0])
})

test.each([
  [undefined, 8],
  [0, 1],
  [40, 26],
])('%s weeks give %i columns', (weeks, columns) => {
  expect(lanesOf([], { weeks }).weeks).toHaveLength(columns)
})
