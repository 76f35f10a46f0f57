import { expect, test } from 'vitest'
import type { CrewRates } from '@/domain/costing/crew-rates'
import { resolveLabourOncosts } from '@/domain/costing/labour-oncosts'
import { activityDescription, isShiftActivity, overheadCategoryForActivity } from '@/domain/costing/shift-activities'
import {
  chargeableHours,
  costShifts,
  overtimeHours,
  shiftPayableHours,
  type WorkedShift,
} from '@/domain/costing/shift-costing'
import { dayOf, mondayOf } from '@/domain/shared/days'

/** A shift on a day of March 2026; the 2nd is a Monday. */
const shift = (day: number, hours: number, more: Partial<WorkedShift> = {}): WorkedShift => {
  const start = Date.UTC(2026, 2, day, 7)
  return {
    id: `${day}`,
    crew_member_id: 'ana',
    start_time: new Date(start).toISOString(),
    end_time: new Date(start + hours * 3_600_000).toISOString(),
    ...more,
  }
}

test.each([
  ['2026-03-02T15:30:00Z', 30, 8],
  ['2026-03-02T15:30:00Z', 600, 0],
  ['2026-03-02T14:59:00Z', null, 7.98],
  ['2026-03-02T06:00:00Z', null, 0],
  [null, null, 0],
])('from 7:00 to %s less %s minutes is %d hours', (end_time, unpaid_break_minutes, hours) => {
  expect(shiftPayableHours({ start_time: '2026-03-02T07:00:00Z', end_time, unpaid_break_minutes })).toBe(hours)
})

const week = [2, 3, 4, 5, 6].map((day) => shift(day, 8))

test.each<[string, WorkedShift[], number | null, number | null, number[]]>([
  ['two shifts on a day', [shift(2, 4, { id: 'b', start_time: '2026-03-02T07:00:01Z' }), shift(2, 6)], 8, null, [0, 2]],
  ['two shifts on two days', [shift(2, 6), shift(3, 4)], 8, null, [0, 0]],
  ['a week', week, null, 38, [0, 0, 0, 0, 2]],
  ['the larger of day and week', week, 7.6, 38, [0.4, 0.4, 0.4, 0.4, 2]],
])('overtime: %s', (_, shifts, daily_after_hours, weekly_after_hours, expected) => {
  const rule = { daily_after_hours, weekly_after_hours, multiplier: 1.5, applies_to: [] }
  expect([...overtimeHours(shifts, rule, dayOf, mondayOf).values()]).toEqual(expected)
})

const overtime = resolveLabourOncosts({ finance: { labour: { overtime: { daily_after_hours: 8 } } } })

test.each<[string, Partial<WorkedShift>, Partial<CrewRates>, object]>([
  [
    'an employee with overtime',
    {},
    { pay_rate: 40, employment_type: 'employee' },
    { hours: 10, overtime_hours: 2, rate: 50, overtime_extra: 20, cost: 540 },
  ],
  [
    'a contractor gets none',
    {},
    { pay_rate: 40, employment_type: 'contractor' },
    { hours: 10, overtime_hours: 0, rate: 40, overtime_extra: 20, cost: 400 },
  ],
  ['a premium on the cost rate', {}, { cost_rate: 60 }, { rate: 60, overtime_extra: 30, cost: 660 }],
  ['leave at bare pay', { activity: 'leave' }, { pay_rate: 40 }, { rate: 40, overtime_hours: 0, cost: 400 }],
  ['leave without a pay rate', { activity: 'sick' }, { cost_rate: 55 }, { rate: 55, overtime_extra: 0, cost: 550 }],
  ['leave without a rate', { activity: 'leave' }, {}, { rate: null, cost: null }],
  ['no rate', {}, {}, { rate: null, overtime_extra: 0, cost: null }],
  ['an open shift', { end_time: null }, { pay_rate: 40 }, { hours: 0, cost: 0 }],
])('costs %s', (_, more, rates, expected) => {
  const own = { cost_rate: null, pay_rate: null, employment_type: null, oncost_pct: null, ...rates }
  const options = { crew: new Map([['ana', own]]), oncosts: overtime, localDate: dayOf, weekOf: mondayOf }
  const visitor = shift(3, 8, { crew_member_id: null })
  const costs = costShifts([shift(2, 10, more), visitor], options)
  expect([...costs.keys()]).toEqual(['2'])
  expect(costs.get('2')).toMatchObject(expected)
})

test('chargeable hours are those on a job', () => {
  const shifts = [
    shift(2, 6, { project_id: 'job', activity: 'anything' }),
    shift(3, 2, { project_id: 'job', activity: 'workshop' }),
    shift(4, 1, { activity: 'project' }),
    shift(5, 0),
  ]
  expect(chargeableHours(shifts)).toEqual({
    total: 9,
    chargeable: 6,
    non_project: 3,
    by_activity: { project: 6, workshop: 2, other: 1 },
    ratio: 0.6667,
  })
  expect(chargeableHours([])).toMatchObject({ total: 0, ratio: null })
})

test('words for activities', () => {
  expect(activityDescription('travel', '2026-03-02', 12.5, ['A', 'B', 'C', 'D', 'E'])).toBe(
    'Travel time w/c 2026-03-02 — 12.5h (A, B, C, D…)',
  )
  expect(activityDescription('project', '2026-03-02', 7.5, [])).toBe('Site labour w/c 2026-03-02 — 7.5h')
  expect(['workshop', 'sick', 'travel', 'constructor'].map(overheadCategoryForActivity)).toEqual([
    'workshop',
    'wages',
    'labour_nonbillable',
    'labour_nonbillable',
  ])
  expect(['leave', 'constructor', null].map(isShiftActivity)).toEqual([true, false, false])
})
