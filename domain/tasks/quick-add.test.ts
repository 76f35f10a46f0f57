import { describe, expect, test } from 'vitest'
import { findTaskByRef, parseTaskQuickAdd } from '@/domain/tasks/quick-add'

/** A Friday. */
const today = '2026-03-06'
const teams = [
  { id: 'fleet', name: 'Workshop & Fleet' },
  { id: 'accounts', name: 'Accounts' },
]
const people = [
  { id: 'bobby', name: 'Bobby Stone', is_me: false },
  { id: 'bob', name: 'Bob Hill', is_me: false },
  { id: 'ann', name: 'Ann Lee', is_me: true },
]
const parse = (text: string) => parseTaskQuickAdd(text, { teams, people, today })

test('a line with everything in it', () => {
  expect(parse('#accounts @me pay super !! every quarter due friday')).toEqual({
    title: 'Pay super',
    team_id: 'accounts',
    assignee_user_id: 'ann',
    assignee: 'user',
    due_date: '2026-03-13',
    priority: 'urgent',
    recurrence: { every: 'quarter', interval: 1, basis: 'calendar' },
    unmatched: [],
  })
})

describe('teams and people', () => {
  test.each([
    ['#flee wash ute', { title: 'Wash ute', team_id: 'fleet' }],
    ['#accounts #Workshop-Fleet wash ute', { title: 'Wash ute', team_id: 'fleet' }],
    ['#nosuchteam @nobody tidy yard', { title: 'Tidy yard', team_id: null, unmatched: ['#nosuchteam', '@nobody'] }],
    ['#& @. tidy yard', { team_id: null, assignee_user_id: null, unmatched: ['#&', '@.'] }],
    ['@bob fix gate', { title: 'Fix gate', assignee_user_id: 'bob' }],
    ['@stone fix gate', { assignee_user_id: 'bobby' }],
    ['@ai @bob write the scope', { title: 'Write the scope', assignee: 'ai', assignee_user_id: null }],
    ['mail bob@hill.test', { title: 'Mail bob@hill.test', assignee_user_id: null, unmatched: [] }],
  ])('%s', (text, task) => {
    expect(parse(text)).toMatchObject(task)
  })

  test('"me" without a person of that mark is nobody, and no mistake', () => {
    const task = parseTaskQuickAdd('@me sweep', { teams, people: people.slice(0, 2), today })
    expect(task).toMatchObject({ title: 'Sweep', assignee_user_id: null, unmatched: [] })
  })
})

test.each([
  ['fix tap', 'medium', 'Fix tap'],
  ['fix tap !', 'high', 'Fix tap'],
  ['!LOW fix tap !Urgent', 'urgent', 'Fix tap'],
  ['!! fix tap !low', 'low', 'Fix tap'],
  ['fix tap !!!', 'medium', 'Fix tap !!!'],
  ['fix tap!', 'medium', 'Fix tap!'],
])('the priority of "%s" is %s', (text, priority, title) => {
  expect(parse(text)).toMatchObject({ priority, title })
})

test.each([
  ['every 2 weeks after done check pump', { every: 'week', interval: 2, basis: 'completion' }, 'Check pump'],
  ['every month report', { every: 'month', interval: 1, basis: 'calendar' }, 'Report'],
  ['every weekday sweep', null, 'Every weekday sweep'],
  ['sweep every weekday every week', { every: 'week', interval: 1, basis: 'calendar' }, 'Sweep every weekday'],
])('the repeat of "%s"', (text, recurrence, title) => {
  expect(parse(text)).toMatchObject({ recurrence, title, due_date: null })
})

test.each([
  ['call bob tomorrow !!', '2026-03-07', 'Call bob'],
  ['pay invoice due 2026-05-01', '2026-05-01', 'Pay invoice due'],
  ['pay Due  Today', today, 'Pay'],
  ['pay due in 3 days', '2026-03-09', 'Pay due'],
  ['pay in 2 weeks', '2026-03-20', 'Pay'],
  ['pay in 99999999999999 days', null, 'Pay in 99999999999999 days'],
  ['pay next week', '2026-03-09', 'Pay'],
  ['pay due on saturday', '2026-03-07', 'Pay'],
  ['pay fri', '2026-03-13', 'Pay'],
  ['ring supplier friday 2026-04-02', '2026-04-02', 'Ring supplier friday'],
  ['monthly report', '2026-03-09', 'Report'],
  ['survey 30 feb', '2027-02-28', 'Survey'],
  ['survey 31 april', '2026-04-30', 'Survey'],
  ['survey due 5 January', '2027-01-05', 'Survey'],
  ['survey 6 mar', today, 'Survey'],
  ['call bob', null, 'Call bob'],
])('the day of "%s" is %s', (text, day, title) => {
  expect(parse(text)).toMatchObject({ due_date: day, title })
})

test('nothing but tags leaves an empty title', () => {
  expect(parse('#accounts today').title).toBe('')
})

describe('finding a task by a few words', () => {
  const quote = { id: 'q', title: 'Fence quote' }
  const posts = { id: 'p', title: 'Fence posts' }
  const tasks = [quote, posts, { id: 'r', title: 'Roof' }]

  test.each([
    ['fence quote', quote, []],
    ['the fence one', null, [quote, posts]],
    [' p ', posts, []],
    ['the one', null, []],
    ['gutter', null, []],
    [' ', null, []],
    [7, null, []],
  ])('%j', (ref, task, candidates) => {
    expect(findTaskByRef(tasks, ref)).toEqual({ task, candidates })
  })

  test('at most six candidates', () => {
    const many = Array.from({ length: 9 }, (_, number) => ({ id: String(number), title: `Fence ${number}` }))
    expect(findTaskByRef(many, 'fence').candidates).toEqual(many.slice(0, 6))
  })
})
