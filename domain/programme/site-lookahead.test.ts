import { describe, expect, test } from 'vitest'
import { isoWorkingDayTest } from '@/domain/programme/calendar'
import {
  gapLine,
  type LookaheadTask,
  lookaheadDueWindow,
  nextWorkingDate,
  planSiteLookahead,
  type SiteLookaheadInput,
} from '@/domain/programme/site-lookahead'

const FRIDAY = '2026-03-06'
const MONDAY = '2026-03-09'
const isWorkingDay = isoWorkingDayTest()

const plan = (input: Partial<SiteLookaheadInput>) =>
  planSiteLookahead({ today: FRIDAY, isWorkingDay, tasks: [], ...input })

const task = (id: string, values: Partial<LookaheadTask> = {}): LookaheadTask => ({
  id,
  name: id,
  start_date: MONDAY,
  end_date: '2026-03-11',
  ...values,
})

const crew = [
  { crew_member_id: 'mateo', name: 'Mateo', trade: 'Carpentry' },
  { crew_member_id: 'abdi', name: 'Abdi', trade: 'Tiler' },
  { crew_member_id: 'lena', name: 'Lena', trade: ' ', role: 'Labourer' },
]

test('looks from the next working day two weeks ahead', () => {
  expect(plan({})).toMatchObject({ next_day: MONDAY, horizon_end: '2026-03-20' })
  expect(lookaheadDueWindow(FRIDAY, isWorkingDay)).toEqual({ from: '2026-03-07', through: MONDAY })
  expect(nextWorkingDate(FRIDAY, () => false)).toBe('2026-05-06')
  expect(plan({ isWorkingDay: () => false }).next_day).toBe('2026-05-06')
})

test('on site tomorrow are companies, then our crew, then work that nobody does', () => {
  const { tomorrow, gaps, unconfirmed } = plan({
    tasks: [
      task('Tiling', { trade: 'Tiling' }),
      task('Clean up', { trade: 'Labourer' }),
      task('Wiring', { trade: 'Electrical', responsible_company_id: 'sparks', start_date: '2026-03-02' }),
      task('Switchboard', { trade: 'Electrical', responsible_company_id: 'sparks', start_date: '2026-03-10' }),
      task('Drains', { trade: 'Plumbing' }),
      task('Fence', { responsible: 'subcontractor' }),
      task('Gate', { responsible: 'subcontractor' }),
      task('Manufacture doors', { responsible: 'subcontractor', trade: 'Joinery' }),
      task('Last week', { start_date: '2026-03-02', end_date: FRIDAY }),
      task('Next month', { start_date: '2026-04-02' }),
      task('Cancelled', { status: 'Cancelled' }),
      task('Finished', { completion_pct: 100 }),
      task('Handover', { is_milestone: true }),
      task('Power', { responsible: 'council' }),
    ],
    bookings: [
      { task_id: 'Drains', company_id: 'pipes', state: 'declined' },
      { task_id: 'Drains', company_id: 'pipes', state: 'confirmed' },
    ],
    companies: new Map([['pipes', 'Pipes & Co']]),
    crew,
    away: new Set(['abdi']),
  })
  expect(tomorrow.map(({ key, label, confidence }) => [key, label, confidence])).toEqual([
    ['co:sparks', 'A subcontractor', 'planned'],
    ['co:pipes', 'Pipes & Co', 'confirmed'],
    ['crew:general', 'Our crew — Labourer', 'planned'],
    ['crew:tiling', 'Our crew — Tiling', 'planned'],
    ['none:Fence', 'No trade — nobody assigned', null],
    ['none:Gate', 'No trade — nobody assigned', null],
  ])
  // For general work the whole crew is named, but only its own people are put on it.
  expect(tomorrow[2]).toMatchObject({ crew_names: ['Mateo', 'Lena'], crew_ids: ['lena'], crew_away: ['Abdi'] })
  expect(tomorrow[3]).toMatchObject({ crew_names: [], crew_ids: [], crew_away: ['Abdi'] })
  expect(gaps.map(({ key }) => key)).toEqual(['nobody:joinery', 'nobody:task-Fence', 'nobody:task-Gate'])
  expect(unconfirmed).toEqual([
    {
      company_id: 'sparks',
      name: 'A subcontractor',
      first_day: MONDAY,
      state: null,
      tasks: [
        { id: 'Wiring', name: 'Wiring', start_date: '2026-03-02' },
        { id: 'Switchboard', name: 'Switchboard', start_date: '2026-03-10' },
      ],
    },
  ])
})

describe('a gap', () => {
  const lines = (input: Partial<SiteLookaheadInput>) =>
    plan(input).gaps.map((gap) => gapLine(gap, (day) => day.slice(5), FRIDAY))

  test('is work of ours without anybody of the trade, or without any crew', () => {
    const tasks = [task('Paint', { trade: 'Painting' }), task('Tidy', { trade: 'General', start_date: '2026-03-05' })]
    expect(lines({ tasks, crew })).toEqual(['Painting — our crew, nobody of that trade on the job: from 03-09, 1 task'])
    expect(lines({ tasks })[0]).toBe('Our crew — nobody from our crew on the job: started 03-05, 1 task')
  })

  test('joins the tasks of a trade that nobody has', () => {
    const tasks = ['2026-03-19', '2026-03-12'].map((day) =>
      task(day, { trade: 'Roofing', responsible: 'subcontractor', start_date: day, end_date: null }),
    )
    expect(lines({ tasks })).toEqual(['Roofing — nobody assigned: from 03-12, 2 tasks'])
  })
})

test('gates are due as inspections', () => {
  const { due, tomorrow } = plan({ tasks: [task('Frame inspection', { is_gate: true })] })
  expect(due.inspections).toEqual([
    { task_id: 'Frame inspection', name: 'Frame inspection', date: MONDAY, late: false },
  ])
  expect(tomorrow).toEqual([])
})
