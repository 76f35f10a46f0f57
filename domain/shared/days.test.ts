import { expect, test } from 'vitest'
import {
  addDays,
  dayInZone,
  dayOf,
  daysBetween,
  firmDay,
  isCalendarDay,
  isIsoDate,
  isoWeekday,
  localDay,
  mondayOf,
  stampOf,
  storedDay,
} from '@/domain/shared/days'

test.each([
  ['2026-02-28', 1, '2026-03-01'],
  ['2024-02-28', 1, '2024-02-29'],
  ['2026-01-01', -1, '2025-12-31'],
  ['0026-02-28', 1, '0026-03-01'], // a year typed short stays as typed
  ['2026-04-04', 2, '2026-04-06'], // over the end of daylight saving in Sydney
])('%s and %i days is %s', (day, days, then) => {
  expect(addDays(day, days)).toBe(then)
  expect(daysBetween(day, then)).toBe(days)
})

test('weeks run from Monday to Sunday', () => {
  expect(['2026-03-09', '2026-03-10', '2026-03-15', '2026-03-16'].map(mondayOf)).toEqual([
    '2026-03-09',
    '2026-03-09',
    '2026-03-09',
    '2026-03-16',
  ])
  expect(mondayOf('1969-12-31')).toBe('1969-12-29')
  expect(isoWeekday('2026-03-15')).toBe(7)
})

test.each([
  [new Date(0), '1970-01-01T00:00:00.000Z'],
  [0, '1970-01-01T00:00:00.000Z'],
  ['2026-03-01T09:00+10:00', '2026-03-01T09:00+10:00'],
])('the moment %j is stored as %s', (moment, stamp) => expect(stampOf(moment)).toBe(stamp))

test('an instant has one day for each zone', () => {
  const instant = new Date('2026-03-09T23:30:00Z')
  expect(dayInZone(instant, 'Australia/Brisbane')).toBe('2026-03-10')
  expect(dayInZone(instant, 'America/New_York')).toBe('2026-03-09')
  expect(dayInZone(instant, 'Brisbane')).toBeNull()
  expect(localDay(instant)).toBe('2026-03-10')
  expect(dayOf('2026-03-09T23:30:00Z')).toBe('2026-03-09')
})

test.each([
  [new Date('2026-03-09T23:30:00Z'), 'Australia/Brisbane', '2026-03-10'],
  ['2026-03-09T23:30:00Z', 'Australia/Brisbane', '2026-03-10'],
  ['2026-03-09', 'America/New_York', '2026-03-09'],
  [new Date('2026-03-09T23:30:00Z'), null, '2026-03-09'],
  ['2026-03-10T08:00:00+10:00', 'Nowhere/Else', '2026-03-10'],
  [undefined, 'Australia/Perth', '2026-03-11'],
])('%s is for a firm in the zone %s the day %s', (moment, timeZone, day) => {
  expect(firmDay({ timeZone, now: () => new Date('2026-03-10T16:00:00Z') }, moment)).toBe(day)
})

test.each([
  ['2026-03-09', true, true, '2026-03-09'],
  ['2026-02-30', true, false, '2026-02-30'],
  ['2026-03-09T23:30:00Z', false, false, '2026-03-09'],
  ['9 March 2026', false, false, null],
  [null, false, false, null],
])('%s has the form of a day, is one, and holds one', (text, hasForm, isDay, day) => {
  expect([isIsoDate(text), isCalendarDay(text), storedDay(text)]).toEqual([hasForm, isDay, day])
})
