import { expect, test } from 'vitest'
import { addMonths, daysInMonth, shortDate, taskLocalNow } from '@/domain/tasks/dates'

test.each([
  ['2025-01-31', 1, undefined, '2025-02-28'],
  ['2024-01-31', 1, undefined, '2024-02-29'],
  ['2025-03-31', -1, undefined, '2025-02-28'],
  ['2025-11-15', 3, undefined, '2026-02-15'],
  ['2025-01-10', -13, undefined, '2023-12-10'],
  ['2025-01-31', 1, 15, '2025-02-15'],
])('%s and %i months, preferably on day %s, is %s', (day, months, preferred, then) => {
  expect(addMonths(day, months, preferred)).toBe(then)
})

test('February has 29 days in a leap year, and a century is none', () => {
  expect([2024, 2025, 2100, 2000].map((year) => daysInMonth(year, 1))).toEqual([29, 28, 28, 29])
  expect([0, 3, 11].map((month) => daysInMonth(2025, month))).toEqual([31, 30, 31])
})

test.each([
  [undefined, '2025-07-01', 0],
  ['', '2025-07-01', 0],
  ['Mars/Olympus', '2025-07-01', 0],
  ['Pacific/Auckland', '2025-07-01', 2],
  ['America/New_York', '2025-06-30', 10],
])('midnight in Brisbane is, in the zone %s, %s at %i', (zone, today, hour) => {
  expect(taskLocalNow(new Date('2025-06-30T14:30:00Z'), zone)).toEqual({ today, hour })
})

test('a short date, or none', () => {
  expect(['2025-03-05', null, '5/3/2025', 7].map(shortDate)).toEqual(['5 Mar', 'no date', 'no date', 'no date'])
})
