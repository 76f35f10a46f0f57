import { expect, test } from 'vitest'
import {
  awaitingFirstResponse,
  firstResponseMinutes,
  formatMinutes,
  rottingState,
  sortRottingFirst,
  summariseFirstResponse,
  waitingMinutes,
} from '@/domain/crm/leads/stage-age'

const NOW = Date.parse('2026-03-10T00:00:00Z')
const before = (minutes: number) => new Date(NOW - minutes * 60_000).toISOString()
const HOURS = 60
const DAYS = 24 * HOURS

test.each([
  ['an enquiry before its third day', { stage: 'enquiry', stage_entered_at: before(71 * HOURS + 59) }, 2, 0],
  ['an enquiry on its third day', { stage: 'enquiry', stage_entered_at: before(72 * HOURS) }, 3, 1],
  ['a lead on hold for a year', { stage: 'on_hold', stage_entered_at: before(365 * DAYS) }, 365, 0],
  ['a lead that came in later than now', { stage: 'enquiry', stage_entered_at: before(-5 * DAYS) }, 0, 0],
  [
    'a time that is none, not the next one',
    { stage: 'enquiry', stage_entered_at: '?', updated_at: before(9 * DAYS) },
    0,
    0,
  ],
  ['a lead of an older database', { stage: 'enquiry', created_at: before(9 * DAYS) }, 9, 7],
  ['a lead without any time', { stage: 'enquiry' }, 0, 0],
  ['a stage that nobody knows', { stage: 'constructor', created_at: before(9 * DAYS) }, 9, 0],
])('%s', (_, lead, days, over) => {
  expect(rottingState(lead, NOW)).toMatchObject({ days, over, rotting: over > 0 })
})

test('the stalest leads come first, the others keep their order', () => {
  const lead = (id: string, days: number) => ({ id, stage: 'enquiry', stage_entered_at: before(days * DAYS) })
  const leads = [lead('A', 2), lead('B', 3), lead('C', 6), lead('D', 0)]
  expect(sortRottingFirst(leads, NOW).map(({ id }) => id)).toEqual(['C', 'B', 'A', 'D'])
})

test.each([
  ['90 seconds', { response_clock_started_at: before(10), first_responded_at: before(8.5) }, 2],
  ['an answer before the clock', { response_clock_started_at: before(10), first_responded_at: before(20) }, 0],
  [
    'a clock that never started',
    { response_clock_started_at: null, created_at: before(30), first_responded_at: before(0) },
    30,
  ],
  ['no answer', { response_clock_started_at: before(10), first_responded_at: null }, null],
])('the first answer after %s', (_, lead, minutes) => {
  expect(firstResponseMinutes(lead)).toBe(minutes)
})

test('a clock that has not started is not one that was not read', () => {
  const enquiry = { stage: 'enquiry', created_at: before(30), first_responded_at: null }
  const prospect = { ...enquiry, response_clock_started_at: null }
  expect([awaitingFirstResponse(enquiry), awaitingFirstResponse(prospect)]).toEqual([true, false])
  expect([waitingMinutes(enquiry, NOW), waitingMinutes(prospect, NOW)]).toEqual([30, 0])
  expect(awaitingFirstResponse({ ...enquiry, stage: 'site_visit' })).toBe(false)
  expect(awaitingFirstResponse({ stage: 'enquiry', created_at: before(30) })).toBe(false)
})

test.each([
  [[10, 20, 31, 50], 26, 100],
  [[61, 30, 60], 60, 67],
  [[], null, null],
])('answers after %j minutes', (answers, medianMinutes, withinTargetPct) => {
  const answered = answers.map((minutes) => ({
    stage: 'won',
    created_at: before(5 * DAYS),
    first_responded_at: before(5 * DAYS - minutes),
  }))
  const old = { stage: 'won', created_at: before(31 * DAYS), first_responded_at: before(0) }
  const waiting = [before(5), before(90 * DAYS)].map((created_at) => ({
    stage: 'enquiry',
    created_at,
    first_responded_at: null,
  }))
  expect(summariseFirstResponse([...answered, old, ...waiting], NOW)).toEqual({
    awaiting: waiting.toReversed(),
    answeredCount: answers.length,
    medianMinutes,
    withinTargetPct,
  })
})

test('durations are short', () => {
  expect([59, 60, 90, 2879, 2880, 3600].map(formatMinutes)).toEqual(['59m', '1h', '2h', '48h', '2d', '3d'])
})
