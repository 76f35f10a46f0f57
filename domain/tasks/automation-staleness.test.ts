import { afterEach, expect, test, vi } from 'vitest'
import {
  classifyPauseReason,
  daysSinceSeen,
  decideStaleAction,
  PAUSE_REASON,
  pauseDueAt,
  pauseExplanation,
} from '@/domain/tasks/automation-staleness'

const now = new Date('2026-10-30T12:00:00Z')
const daysAgo = (days: number) => new Date(now.getTime() - days * 86_400_000)

afterEach(() => {
  vi.useRealTimers()
})

test.each([
  ['opened 13.9 days ago', { lastOpenedAt: daysAgo(13.9) }, 'fresh'],
  ['opened 14 days ago', { lastOpenedAt: daysAgo(14).toISOString(), createdAt: daysAgo(1) }, 'notice'],
  ['flagged 13 days ago', { lastOpenedAt: daysAgo(40), noticeSentAt: daysAgo(13) }, 'waiting'],
  ['flagged 14 days ago', { lastOpenedAt: daysAgo(40), noticeSentAt: daysAgo(14) }, 'pause'],
  ['opened again after the notice', { lastOpenedAt: daysAgo(2), noticeSentAt: daysAgo(20) }, 'fresh'],
  ['never opened, made long ago', { createdAt: daysAgo(30), noticeSentAt: 'soon' }, 'notice'],
  ['of which nothing is known', { lastOpenedAt: 'never' }, 'fresh'],
])('the automations of a job %s: %s', (_, job, action) => {
  expect(decideStaleAction({ ...job, now })).toBe(action)
})

test('the days before openings were recorded count for nothing', () => {
  const job = { lastOpenedAt: '2026-01-05T08:00:00Z', now: '2026-08-20T12:00:00Z' }
  expect(daysSinceSeen(job)).toBe(2.5)
  expect(daysSinceSeen({ ...job, telemetryLiveFrom: '2026-08-10T12:00:00Z' })).toBe(10)
  expect(daysSinceSeen({ ...job, telemetryLiveFrom: 'some day' })).toBeGreaterThan(200)
})

test('the pause comes 14 days after the notice', () => {
  vi.useFakeTimers({ now })
  expect(pauseDueAt('2026-09-01T00:00:00Z')).toEqual(new Date('2026-09-15T00:00:00Z'))
  expect(pauseDueAt('soon')).toEqual(new Date('2026-11-13T12:00:00Z'))
})

test.each([
  [PAUSE_REASON.stale, 'stale'],
  ['STALE', 'stale'],
  ['Job not opened in May', 'stale'],
  [PAUSE_REASON.preLaunch, 'pre_launch'],
  ['too dear', 'manual'],
  [null, 'manual'],
])('the reason "%s" is a pause of the kind %s', (reason, kind) => {
  expect(classifyPauseReason(reason)).toBe(kind)
})

test('a pause is explained', () => {
  expect(pauseExplanation('stale')).toContain('nobody opened it for 14 days after we flagged it')
  expect(pauseExplanation('constructor')).toBeNull()
})
