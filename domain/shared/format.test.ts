import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { ago, daysUntil, humanise, money, num, pct, shortDate, timeOfDay } from '@/domain/shared/format'

beforeEach(() => {
  vi.useFakeTimers({ toFake: ['Date'] })
  vi.setSystemTime(new Date('2026-03-10T10:00:00+10:00'))
})
afterEach(() => {
  vi.useRealTimers()
})

test.each([
  [money(0), '$0'],
  [money(-0), '$0'],
  [money(-1234), '−$1,234'],
  [money('2500'), '$2,500'],
  [money(' 2500.5 '), '$2,501'],
  [money(1234.5, { cents: true }), '$1,234.50'],
  [money(9_999, { compact: true }), '$9,999'],
  [money(10_000, { compact: true }), '$10k'],
  [money(-999_500, { compact: true }), '−$1000k'],
  [money(1_000_000, { compact: true }), '$1.0m'],
  [money(9_999_999, { compact: true }), '$10.0m'],
  [money(10_000_000, { compact: true }), '$10m'],
  [money(null), '—'],
  [money(undefined), '—'],
  [money(''), '—'],
  [money('ten'), '—'],
  [money(Number.POSITIVE_INFINITY), '—'],
  [money(null, { dash: 'no price' }), 'no price'],
  [money(null, { dash: '' }), ''],
])('an amount shows as %s', (shown, expected) => {
  expect(shown).toBe(expected)
})

test.each([
  [num(1234.5), '1,235'],
  [num(1234.5, 1), '1,234.5'],
  [num(12, 2), '12'],
  [num(-5), '-5'],
  [num('x'), '—'],
  [pct(12.34), '12.3%'],
  [pct(0), '0.0%'],
  [pct(12.6, 0), '13%'],
  [pct(1234.5), '1234.5%'],
  [pct(undefined), '—'],
])('a number shows as %s', (shown, expected) => {
  expect(shown).toBe(expected)
})

const back = (milliseconds: number) => new Date(Date.now() - milliseconds).toISOString()

test.each([
  [-3_600_000, 'just now'],
  [59_999, 'just now'],
  [60_000, '1m ago'],
  [3_599_999, '59m ago'],
  [3_600_000, '1h ago'],
  [86_399_999, '23h ago'],
  [604_799_999, '6d ago'],
  [604_800_000, '3 Mar'],
])('%i ms ago reads "%s"', (elapsed, expected) => {
  expect(ago(back(elapsed))).toBe(expected)
})

test('days follow the calendar of the phone, not of Greenwich', () => {
  expect(timeOfDay('2026-03-10T07:05:00+10:00')).toMatch(/^7:05\sam$/)
  expect(shortDate('2026-03-05')).toBe('5 Mar')
  expect(shortDate('2024-03-05')).toBe('5 Mar 24')
  expect(shortDate('2009-09-30')).toBe('30 Sept 09')
  expect(shortDate('2025-12-31T15:00:00Z')).toBe('1 Jan')
  expect(daysUntil('2026-03-10T23:30:00+10:00')).toBe(0)
  expect(daysUntil('2026-03-11')).toBe(1)
  expect(daysUntil('2026-03-09')).toBe(-1)
})

test('a stored day begins at midnight where the phone is, and so is the same day in America', () => {
  expect([ago('2026-03-10'), ago('2026-03-09')]).toEqual(['10h ago', '1d ago'])
})

test('what is no time says so', () => {
  expect([ago(''), ago('soon'), shortDate(''), shortDate('soon')]).toEqual(['', '', '—', '—'])
  expect([daysUntil(null), daysUntil('soon')]).toEqual([null, null])
})

test.each([
  ['in_progress', 'In progress'],
  ['__on--hold_', 'On hold'],
  ['RFI sent', 'RFI sent'],
  ['', ''],
  [null, ''],
])('the code %s reads "%s"', (code, expected) => {
  expect(humanise(code)).toBe(expected)
})
