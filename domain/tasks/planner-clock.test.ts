import { describe, expect, test } from 'vitest'
import {
  decodePlannerRow,
  nextPlannerFire,
  normalisePlannerTime,
  plannerCron,
  plannerFrequencyFrom,
} from '@/domain/tasks/planner-clock'

test.each([
  [' 6:30 ', '06:30'],
  ['23:59', '23:59'],
  ['24:00', null],
  ['7:5', null],
  ['07:60', null],
  [730, null],
])('the time %j is read as %j', (given, time) => {
  expect(normalisePlannerTime(given)).toBe(time)
})

test('frequencies, old ones among them', () => {
  expect(plannerFrequencyFrom(' weekly ')).toEqual({ frequency: 'weekly', legacy: false })
  expect(plannerFrequencyFrom('12h')).toEqual({ frequency: 'daily', legacy: true })
  expect(plannerFrequencyFrom('hourly')).toBeNull()
})

test.each([
  ['weekdays', '07:30', '30 7 * * 1-5'],
  ['daily', '18:05', '5 18 * * *'],
  ['weekly', '0:00', '0 0 * * 1'],
  ['daily', '99:99', '59 23 * * *'],
  ['daily', 'noon', '30 7 * * *'],
  ['off', '07:30', null],
])('%s at %s is stored as %s', (frequency, time, cron) => {
  expect(plannerCron(frequency, time)).toBe(cron)
})

test.each([
  [{ cron_expression: '5 18 * * *' }, 'daily', '18:05'],
  [{ cron_expression: '0 6 * * 1' }, 'weekly', '06:00'],
  [{ cron_expression: '30 6 * * 2,4' }, 'weekdays', '06:30'],
  [{ cron_expression: '*/5 * * * *' }, 'weekdays', '07:30'],
  [{ cron_expression: '0 6 * * 1', repeat_interval_seconds: 10_800 }, 'daily', '07:30'],
])('%j means %s at %s', (row, frequency, time) => {
  expect(decodePlannerRow(row)).toEqual({ frequency, time })
})

describe('the next run', () => {
  const brisbane = 'Australia/Brisbane'
  const sydney = 'Australia/Sydney'

  test.each([
    ['a Saturday morning, on weekdays', 'weekdays', brisbane, '2026-01-09T22:00Z', '2026-01-11T21:30Z'],
    ['a Saturday morning, weekly', 'weekly', brisbane, '2026-01-09T22:00Z', '2026-01-11T21:30Z'],
    ['a Saturday morning, daily', 'daily', brisbane, '2026-01-09T22:00Z', '2026-01-10T21:30Z'],
    ['the very minute of a weekly run', 'weekly', brisbane, '2026-01-11T21:30Z', '2026-01-18T21:30Z'],
    ['a zone that nobody knows', 'daily', 'Mars/Base', '2026-01-09T22:00Z', '2026-01-10T21:30Z'],
    ['before the clocks go forward', 'daily', sydney, '2026-10-02T22:00Z', '2026-10-03T20:30Z'],
    ['late on the evening before the clocks go forward', 'daily', sydney, '2026-10-03T13:30Z', '2026-10-03T20:30Z'],
    ['the evening before the clocks go back', 'daily', sydney, '2026-04-04T12:00Z', '2026-04-04T21:30Z'],
  ])('%s', (_, frequency, zone, now, next) => {
    expect(nextPlannerFire(frequency, '07:30', zone, new Date(now))).toEqual(new Date(next))
  })
})
