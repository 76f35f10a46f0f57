import { expect, test } from 'vitest'
import { nextResearchRun, researchDueOn, researchScheduleLine } from '@/domain/crm/pipelines/research-schedule'

const every = (research_every: 'weekday' | 'week' | 'fortnight' | 'month' | 'manual', research_day = 1) => ({
  research: true,
  research_every,
  research_day,
})

test.each([
  ['fortnight', '2026-01-05', true],
  ['fortnight', '2026-01-12', false],
  ['fortnight', '2026-01-19T08:00:00Z', true],
  ['fortnight', '2025-12-29', false],
  ['fortnight', '2025-12-22', true],
  ['month', '2026-02-02', true],
  ['month', '2026-02-09', false],
  ['week', '2026-02-09', true],
  ['week', '2026-02-10', false],
  ['weekday', '2026-01-09', true],
  ['weekday', '2026-01-10', false],
  ['manual', '2026-01-05', false],
] as const)('research every %s on %s: %s', (schedule, day, isDue) => {
  expect(researchDueOn(every(schedule), day)).toBe(isDue)
  expect(researchDueOn({ ...every(schedule), research: false }, day)).toBe(false)
})

test('the next run is after the day itself', () => {
  expect(nextResearchRun(every('weekday'), '2026-01-09')).toBe('2026-01-12')
  expect(nextResearchRun(every('month', 7), '2026-02-01')).toBe('2026-03-01')
  expect(nextResearchRun(every('manual'), '2026-01-09')).toBeNull()
  expect(nextResearchRun({ ...every('week'), research: false }, '2026-01-09')).toBeNull()
})

test('the schedule as a line', () => {
  expect(researchScheduleLine(every('fortnight', 3))).toBe('Every second Wednesday at 8 am')
  expect(researchScheduleLine(every('month', 9))).toBe('The first Monday of each month at 8 am')
  expect(researchScheduleLine(every('manual'))).toBe('Only when you press Run now')
})
