import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { dayInWords, followUpLine, greeting, liveJobs, pipelineOf, summaryLine } from '@/components/today/today-model'

beforeEach(() => void vi.useFakeTimers({ toFake: ['Date'], now: new Date('2026-03-10T10:00:00+10:00') }))
afterEach(() => void vi.useRealTimers())

it.each([
  ['11:59', 'Olive', 'Morning, Olive.'],
  ['12:00', null, 'Afternoon.'],
  ['17:00', 'Olive', 'Evening, Olive.'],
])('at %s it greets %s', (time, name, text) => {
  expect(greeting(new Date(`2026-03-10T${time}:00`), name)).toBe(text)
})

it('names the day as the browser would', () => {
  for (let month = 0; month < 12; month++) {
    const day = new Date(2026, month, month + 1)
    const named = day.toLocaleDateString('en-AU', { weekday: 'long', day: 'numeric', month: 'long' })
    expect(dayInWords(day)).toBe(named.replace(',', ''))
  }
})

it.each([
  [{ decisions: 3, tasks: 1, followUps: 2, liveJobs: 1 }, '3 to decide · 1 task due · 2 follow-ups · 1 live job.'],
  [{ decisions: 0, tasks: 0, followUps: 0, liveJobs: 0 }, '0 live jobs.'],
])('sums the day up', (counts, line) => {
  expect(summaryLine(counts)).toBe(line)
})

it('shows the newest six live jobs', () => {
  const projects = ['quoting', ...Array(10).fill('in_progress')].map((status, id) => ({ id, status }))
  expect(liveJobs(projects).map(({ id }) => id)).toEqual([1, 2, 3, 4, 5, 6])
})

it('adds the open leads up', () => {
  const lead = (
    title: string,
    stage: string,
    follow_up_date: string | null,
    contract_value_estimate: number | null,
  ) => ({
    title,
    stage,
    follow_up_date,
    contract_value_estimate,
  })
  const pipeline = pipelineOf([
    lead('A', 'negotiation', '2026-03-10', 100),
    lead('B', 'enquiry', '2026-03-01', null),
    lead('C', 'enquiry', '2026-03-09', 50),
    lead('D', 'enquiry', '2026-03-11', Number.NaN),
    lead('E', 'estimating', null, 2),
    lead('F', 'won', '2026-03-01', 1_000),
  ])
  expect(pipeline).toEqual({
    open: 5,
    value: 152,
    due: ['A', 'B', 'C'],
    stages: [
      { stage: 'enquiry', label: 'enquiry', count: 3 },
      { stage: 'estimating', label: 'estimating', count: 1 },
      { stage: 'negotiation', label: 'negotiation', count: 1 },
    ],
  })
  expect(followUpLine(pipeline.due)).toBe('3 follow-ups due — A, B…')
  expect(followUpLine(['A'])).toBe('1 follow-up due — A')
})
