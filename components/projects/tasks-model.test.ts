import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { PhoneTask } from '@/client/tasks-api'
import { dueText, emptyText, taskHref, taskLine, taskSections } from './tasks-model'

beforeEach(() => void vi.useFakeTimers({ toFake: ['Date'], now: new Date('2026-03-10T10:00:00+10:00') }))
afterEach(() => void vi.useRealTimers())

const task = (values: Partial<PhoneTask>): PhoneTask =>
  ({
    id: values.due_date ?? 'none',
    status: 'todo',
    due_date: null,
    project_id: null,
    lead_id: null,
    ...values,
  }) as PhoneTask

test.each([
  ['2026-03-07', 'overdue', '3d late'],
  ['2026-03-10', 'this week', 'today'],
  ['2026-03-17', 'this week', '17 Mar'],
  ['2026-03-18', 'later / no date', '18 Mar'],
  [null, 'later / no date', undefined],
])('a task due %s stands under "%s"', (due_date, title, text) => {
  expect(taskSections([task({ due_date })], 'all')[0]?.title).toBe(title)
  expect(dueText(due_date)?.text).toBe(text)
})

test('a row says where the task lives only on the board of all jobs', () => {
  const blocked = task({ status: 'in_progress', project_id: 'p', project: { id: 'p', name: 'Hill St', status: null } })
  expect([taskLine(blocked, false), taskLine(blocked, true)]).toEqual(['Hill St · in progress', 'in progress'])
  expect(taskLine(task({ lead_id: 'l', lead: null }), false)).toBe('Lead')
})

test.each([
  [{ project_id: 'p/1', lead_id: 'l' }, '/project/p%2F1', '/leads/l'],
  [{ project_id: 'p', lead_id: null }, '/project/p', null],
  [{ project_id: null, lead_id: null }, null, null],
])('a tap on a task of %o', (place, onOwnBoard, onBoardOfJob) =>
  expect([taskHref(place, false), taskHref(place, true)]).toEqual([onOwnBoard, onBoardOfJob]),
)

test('an empty board says why', () => {
  const none = { tasks: [], more: false }
  expect(emptyText({ ...none, tasks: [task({})] }, 'mine').title).toBe('Nothing here')
  expect([emptyText(none, 'mine').title, emptyText(none, 'all').title]).toEqual([
    'Nothing assigned to you',
    'Nothing open',
  ])
})
