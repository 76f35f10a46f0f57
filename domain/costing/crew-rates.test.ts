import { expect, test } from 'vitest'
import {
  type CrewPayRate,
  type CrewRates,
  crewRateOn,
  effectiveCostRate,
  oncostPctFor,
  rateLooksLikePay,
} from '@/domain/costing/crew-rates'
import { DEFAULT_LABOUR_ONCOSTS, type LabourOncosts } from '@/domain/costing/labour-oncosts'

const person = (rates: Partial<CrewRates> = {}): CrewRates => ({
  cost_rate: null,
  pay_rate: null,
  employment_type: null,
  oncost_pct: null,
  ...rates,
})

test.each<[string, Partial<CrewRates>, object]>([
  ['a cost rate has the on-costs in it', { cost_rate: 61.256, pay_rate: 40 }, { rate: 61.26, basis: 'cost_rate' }],
  ['pay gets them added', { pay_rate: 40, employment_type: 'employee' }, { rate: 50, basis: 'pay_plus_oncost' }],
  ['a contractor has none', { pay_rate: 40, employment_type: 'contractor' }, { rate: 40, oncost_pct: 0 }],
  ['an own 0 counts', { pay_rate: 40, oncost_pct: 0 }, { rate: 40, basis: 'pay_plus_oncost', oncost_pct: 0 }],
  ['a cost rate of 0 is none', { cost_rate: 0, pay_rate: 40 }, { rate: 50, basis: 'pay_plus_oncost' }],
  ['no rates', {}, { rate: null, basis: 'none', oncost_pct: 25 }],
])('cost rate: %s', (_, rates, expected) => {
  expect(effectiveCostRate(person(rates))).toMatchObject(expected)
})

test('full and part time take the percentage of employees unless they have their own', () => {
  const oncosts: LabourOncosts = { ...DEFAULT_LABOUR_ONCOSTS, by_employment_type: { employee: 30, part_time: 28 } }
  const percentages = ['full_time', 'part_time', 'casual', null].map((employment_type) =>
    oncostPctFor(person({ employment_type }), oncosts),
  )
  expect(percentages).toEqual([30, 28, 25, 25])
})

test('the rate in force on a day', () => {
  const row = (effective_from: string, rates: Partial<CrewPayRate>): CrewPayRate => ({
    ...person(),
    effective_from,
    ...rates,
  })
  const crew = person({ cost_rate: 70, employment_type: 'casual' })
  const history = [
    row('2026-07-01', { pay_rate: 44, employment_type: 'employee' }),
    row('2026-01-01', { pay_rate: 42 }),
    row('2026-01-01', { pay_rate: 1 }),
    row('2027-01-01', {}),
  ]
  const on = (day: string) => crewRateOn(crew, history, day)
  expect(on('2025-12-31')).toEqual(crew)
  expect(on('2026-06-30')).toEqual(person({ pay_rate: 42, employment_type: 'casual' }))
  expect(on('2026-07-01')).toEqual(person({ pay_rate: 44, employment_type: 'employee' }))
  // A row without rates doesn't fall back to the person's own.
  expect(effectiveCostRate(on('2027-01-01')).basis).toBe('none')
})

test.each([
  [45, null, true],
  [46, null, false],
  [45, 0, false],
])('a cost rate of %d beside a pay of 44.50 with own on-costs %s', (cost_rate, oncost_pct, expected) => {
  expect(rateLooksLikePay(person({ cost_rate, pay_rate: 44.5, oncost_pct }))).toBe(expected)
})
