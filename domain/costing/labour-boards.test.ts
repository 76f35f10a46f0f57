import { expect, test } from 'vitest'
import { type BoardShift, personKey } from '@/domain/costing/board-shift'
import { buildLabourJobs } from '@/domain/costing/labour-jobs'
import { buildLabourNow } from '@/domain/costing/labour-now'
import { buildLabourWeek } from '@/domain/costing/labour-week'
import { payableMinutes, weekDates, zonedDate } from '@/domain/costing/work-days'

const timeZone = 'Australia/Brisbane'
const rateFor = (crewId: string) => (crewId === 'ana' ? { rate: 50, basis: 'cost_rate' as const } : null)

/** Brisbane time, in March 2026; the 9th is a Monday. */
const at = (day: number, time: string) => `2026-03-${String(day).padStart(2, '0')}T${time}:00+10:00`
const shift = (id: string, day: number, from: string, to: string | null, more: Partial<BoardShift>): BoardShift => ({
  id,
  start_time: at(day, from),
  end_time: to && at(day, to),
  ...more,
})
const ana = { crew_member_id: 'ana', crew_member_name: 'Ana' }
const ben = { crew_member_id: 'ben', crew_member_name: ' ' }
const subbie = { contact_id: 'sam', visitor_name: 'Sam', company_name: 'Sparks' }
const visitor = { visitor_name: 'Vic', visitor_company: 'Council' }
const house = { project_id: 'house', project_name: 'Harbour house' }

test('the day of an instant', () => {
  expect(zonedDate('2025-03-02T20:00:00Z', timeZone)).toBe('2025-03-03')
  expect(zonedDate(new Date('2025-03-02T20:00:00Z'), 'Nowhere/Town')).toBe('2025-03-02')
  expect(zonedDate('2025-03-02T20:00:00Z', '')).toBe('2025-03-02')
  expect(() => zonedDate('soon', 'Nowhere/Town')).toThrow()
  expect(() => zonedDate('soon')).toThrow()
  expect(weekDates('2024-02-26').at(-1)).toBe('2024-03-03')
  expect(payableMinutes(shift('a', 9, '07:00', '14:59', {}))).toBe(479)
})

test('one person has one key, however the name is typed', () => {
  const key = (more: Partial<BoardShift>) => personKey(shift('a', 9, '07:00', null, more))
  expect(key({ visitor_name: 'Vic ', visitor_company: 'Council' })).toBe(key({ ...visitor, visitor_name: 'vic' }))
  expect(key({ ...subbie, visitor_name: 'Samuel' })).toBe(key(subbie))
})

test('the week board', () => {
  const board = buildLabourWeek({
    weekStart: '2026-03-11',
    timeZone,
    rateFor,
    shifts: [
      shift('last week', 8, '07:00', '15:00', ana),
      shift('visit', 9, '09:00', '10:00', visitor),
      shift('wired', 9, '07:00', '15:00', { ...subbie, ...house }),
      shift('built', 9, '07:00', '12:00', { ...ana, ...house }),
      shift('built on', 9, '12:30', '15:30', { ...ana, ...house, approved_at: at(9, '16:00') }),
      shift('workshop', 10, '07:00', '09:00', { ...ana, activity: 'workshop', posted: true }),
      shift('forgot', 10, '09:00', '17:00', { ...ana, auto_closed: true }),
      shift('running', 11, '07:00', null, { ...ana, unverified_self_add: true }),
      shift('no rate', 10, '07:00', '08:30', ben),
    ],
  })
  expect(board.dates).toEqual(weekDates('2026-03-09'))
  expect(board.people.map((person) => [person.name, person.company, person.minutes, person.cost])).toEqual([
    ['Ana', null, 1080, 900],
    ['Crew member', null, 90, 0],
    ['Sam', 'Sparks', 480, null],
    ['Vic', 'Council', 60, null],
  ])
  const [first] = board.people
  expect(first).toMatchObject({
    rate: 50,
    rate_basis: 'cost_rate',
    approvable_ids: ['built'],
    auto_closed_ids: ['forgot'],
    unapproved: 2,
    approved: 1,
    posted: 1,
    open: 1,
    unverified: true,
  })
  expect(first?.days.slice(0, 3)).toMatchObject([
    { minutes: 480, cost: 400, jobs: [{ project_id: 'house', label: 'Harbour house', minutes: 480 }], unapproved: 1 },
    { auto_closed: true, jobs: [{ label: 'workshop' }, { project_id: null, label: 'Unallocated', minutes: 480 }] },
    { minutes: 0, open: true, shift_ids: ['running'], jobs: [] },
  ])
  expect(board.day_totals[0]).toEqual({ date: '2026-03-09', minutes: 1020, cost: 400 })
  expect(board.totals).toEqual({
    minutes: 1710,
    cost: 900,
    crew_minutes: 1170,
    subbie_minutes: 480,
    visitor_minutes: 60,
    people: 4,
    unapproved: 3,
    approvable: 2,
    auto_closed: 1,
    open: 1,
    no_rate_people: 1,
    no_rate_minutes: 90,
  })
})

test('the now board', () => {
  const shifts = [
    shift('done', 10, '06:00', '07:00', ana),
    shift('idle', 10, '08:00', null, { ...ben, activity: 'project' }),
    shift('bench', 10, '08:00', null, { ...subbie, activity: 'workshop' }),
    shift('visit', 10, '09:00', null, { ...visitor, ...house, visitor_company: null }),
    shift('late', 10, '06:00', null, { ...ana, ...house }),
    shift('yesterday', 9, '06:00', null, { ...ben, ...house }),
  ]
  const board = buildLabourNow({ shifts, now: new Date(at(10, '16:00')), timeZone })
  expect(
    board.jobs.map((job) => [job.label, job.people, job.groups.map(({ label, people }) => [label, people.length])]),
  ).toEqual([
    [
      'Harbour house',
      3,
      [
        ['Our crew', 2],
        ['Visitors', 1],
      ],
    ],
    ['No job picked', 1, [['Our crew', 1]]],
    ['workshop', 1, [['Sparks', 1]]],
  ])
  expect(board.jobs[0]?.groups[0]?.people).toMatchObject([
    { shift_id: 'yesterday', minutes: 2040, stale: true, long_open: false },
    { shift_id: 'late', minutes: 600, stale: false, long_open: true },
  ])
  expect(board.totals).toEqual({ people: 5, crew: 3, subbie: 1, visitor: 1, jobs: 1, stale: 1, long_open: 1 })
  const earlier = buildLabourNow({ shifts, now: at(10, '15:59'), timeZone })
  expect(earlier.totals.long_open).toBe(0)
})

test('the jobs board', () => {
  const lately = [
    shift('built', 9, '07:00', '15:00', { ...ana, ...house }),
    shift('built on', 10, '07:00', '09:00', { ...ana, ...house, posted: true }),
    shift('wired', 10, '07:00', '08:00', { ...subbie, ...house }),
    shift('running', 10, '07:00', null, { ...ana, ...house }),
    shift('elsewhere', 10, '07:00', '08:00', { ...ana, project_id: 'unknown' }),
  ]
  const rows = buildLabourJobs({
    projects: [
      { id: 'shed', name: 'Shed' },
      { id: 'house', name: 'Harbour house', status: 'active' },
    ],
    budgets: new Map([
      ['house', { est_hours: 100, est_labour: 10_000, variation_labour: 2000 }],
      ['shed', { variation_labour: 0 }],
    ]),
    postedCost: new Map([['house', 2600]]),
    windowShifts: lately,
    toDateShifts: [...lately, shift('before', 2, '07:00', '17:00', { ...ana, ...house, posted: true })],
    rateFor,
    timeZone,
    now: new Date(at(10, '16:00')),
    weeks: 2,
  })
  expect(rows).toEqual([
    {
      project_id: 'house',
      name: 'Harbour house',
      status: 'active',
      window: { crew_minutes: 600, subbie_minutes: 60, cost: 500, people: 2 },
      to_date: { crew_minutes: 1200, subbie_minutes: 60, posted_cost: 2600, pending_cost: 400, cost: 3000 },
      budget: { hours: 100, labour: 12_000, variation_labour: 2000 },
      hours_used: 0.2,
      cost_used: 0.25,
      weekly: [
        { week_start: '2026-03-02', minutes: 600 },
        { week_start: '2026-03-09', minutes: 600 },
      ],
    },
    expect.objectContaining({
      project_id: 'shed',
      status: null,
      budget: { hours: null, labour: null, variation_labour: 0 },
      cost_used: null,
    }),
  ])
})
