import { describe, expect, it } from 'vitest'
import {
  accrueOverhead,
  isOverheadCategory,
  monthlyRunRate,
  type PlannedOverhead,
} from '@/domain/finance/overheads/overheads'

describe('what a planned overhead comes to', () => {
  const monthly = { amount: 3_100, frequency: 'monthly' }
  const cases: [string, PlannedOverhead, string, string, number][] = [
    ['a whole month', monthly, '2026-01-01', '2026-01-31', 3_100],
    ['parts of two months', monthly, '2026-01-15', '2026-02-14', 3_250],
    [
      'from its start to its end',
      { ...monthly, start_date: '2026-01-15', end_date: '2026-02-14' },
      '2026-01-01',
      '2026-12-31',
      3_250,
    ],
    ['one day of a leap February', { amount: 2_900 }, '2024-02-29', '2024-02-29', 100],
    ['over the new year', monthly, '2025-12-01', '2026-01-31', 6_200],
    ['before its start', { ...monthly, start_date: '2026-02-01' }, '2026-01-01', '2026-01-31', 0],
    ['after its end', { ...monthly, end_date: '2025-12-31' }, '2026-01-01', '2026-01-31', 0],
    ['a start that is no day counts as none', { ...monthly, start_date: '2026' }, '2026-01-01', '2026-01-31', 3_100],
    ['switched off', { ...monthly, is_active: false }, '2026-01-01', '2026-01-31', 0],
    ['weekly over a year', { amount: 100, frequency: 'weekly' }, '2026-01-01', '2026-12-31', 5_200],
    ['fortnightly over a year', { amount: 100, frequency: 'fortnightly' }, '2026-01-01', '2026-12-31', 2_600],
    ['rounded once, not by month', { amount: 100, frequency: 'annually' }, '2026-01-01', '2026-12-31', 100],
    ['quarterly over a month', { amount: 100, frequency: 'quarterly' }, '2026-01-01', '2026-01-31', 33.33],
    ['a word nobody knows', { amount: 31, frequency: 'daily' }, '2026-01-01', '2026-01-31', 31],
    [
      'once, on the last day',
      { amount: 500, frequency: 'once', start_date: '2026-01-31' },
      '2026-01-01',
      '2026-01-31',
      500,
    ],
    [
      'once, in another month',
      { amount: 500, frequency: 'once', start_date: '2026-01-31' },
      '2026-02-01',
      '2026-02-28',
      0,
    ],
    ['once, on no day', { amount: 500, frequency: 'once' }, '2026-01-01', '2026-01-31', 0],
  ]
  it.each(cases)('%s', (_, line, from, to, amount) => {
    expect(accrueOverhead(line, from, to)).toBe(amount)
  })
})

it('counts in the run rate what runs today', () => {
  const lines: PlannedOverhead[] = [
    { amount: 100, end_date: '2026-03-10' },
    { amount: 10, start_date: '2026-03-11' },
    { amount: 1, is_active: false },
    { amount: 5_000, frequency: 'once', start_date: '2026-03-10' },
  ]
  expect(['2026-03-10T08:00:00Z', '2026-03-11'].map((today) => monthlyRunRate(lines, today))).toEqual([100, 10])
})

it('knows its categories', () => {
  expect(['workshop', 'Rent', null, undefined].map(isOverheadCategory)).toEqual([true, false, false, false])
})
