import { expect, test } from 'vitest'
import { taskScorecard, teamLoad } from '@/domain/tasks/scorecard'

const today = '2026-03-10'
const open = (due_date: string | null, more = {}) => ({ status: 'todo', assignee_user_id: 'ann', due_date, ...more })
const done = (day: string, due_date: string | null = day, more = {}) => ({
  status: 'done',
  assignee_user_id: 'ann',
  completed_at: `${day}T05:00:00Z`,
  due_date,
  ...more,
})

test('what each person has on', () => {
  const tasks = [
    open('2026-03-09'),
    open('2026-03-10'),
    open('2026-03-17'),
    open('2026-03-09', { starts_on: '2026-03-11' }),
    open(null, { assignee: 'ai' }),
    done('2026-03-09'),
    done('2026-03-08'),
    { status: 'done', assignee_user_id: 'ann' },
    open('2026-03-18', { assignee_user_id: 'bob' }),
  ]
  const people = ['cat', 'bob', 'Ann', 'Ben', 'me'].map((name) => ({
    id: name.toLowerCase(),
    name,
    is_me: name === 'me',
  }))
  const teams = [
    { name: 'Sales', lead_user_id: 'bob', backup_user_id: 'ann', member_ids: [] },
    { name: 'Fleet', lead_user_id: null, backup_user_id: null, member_ids: ['ann'] },
  ]
  const rows = teamLoad(tasks, people, teams, today, '2026-03-09')
  expect(rows.map(({ name }) => name)).toEqual(['me', 'Ann', 'bob', 'Ben', 'cat'])
  expect(rows[1]).toEqual({
    id: 'ann',
    name: 'Ann',
    is_me: false,
    open: 4,
    overdue: 1,
    dueWeek: 2,
    doneWeek: 1,
    teams: ['Sales', 'Fleet'],
  })
})

const late = done('2026-03-09', '2026-03-08')
const onTime = done('2026-03-10')
const overdue = open('2026-03-09')

test.each([
  ['on_time', 'nothing done lately', [done('2026-03-03', '2026-03-01')], '100%', 'good'],
  ['on_time', 'a task without a due day says nothing', [done('2026-03-09', null)], '100%', 'good'],
  ['on_time', '3 of 4', [onTime, onTime, onTime, late], '75%', 'watch'],
  ['on_time', '2 of 3', [onTime, onTime, late], '67%', 'bad'],
  ['overdue', 'three', [overdue, overdue, overdue, open(today)], '3', 'watch'],
  ['overdue', 'four', [overdue, overdue, overdue, overdue], '4', 'bad'],
  ['next30', 'by the due day alone', [open(today), open('2026-04-09', { starts_on: '2026-04-01' })], '2', 'good'],
  ['next30', 'not the day after, nor what is late', [open('2026-04-10'), overdue], '0', 'good'],
  ['stuck', 'one to be given to somebody else', [open(null, { escalation_state: 'reassign_proposed' })], '1', 'bad'],
])('%s: %s', (key, _, tasks, display, tone) => {
  expect(taskScorecard(tasks, today).find((row) => row.key === key)).toMatchObject({ display, tone })
})
