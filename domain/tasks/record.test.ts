import { expect, test } from 'vitest'
import { isTaskCategory, taskArea, taskAreaOrder } from '@/domain/tasks/areas'
import { isIsoDate, isTaskOpen, taskPriorityRank, taskScope, UUID_RE } from '@/domain/tasks/record'
import { DEFAULT_TASK_SETTINGS, taskSettingsFrom } from '@/domain/tasks/settings'

test('a task belongs to its job, else to its lead, else to the firm', () => {
  expect(taskScope({ project_id: 'p', lead_id: 'l' })).toBe('job')
  expect(taskScope({ project_id: '', lead_id: 'l' })).toBe('lead')
  expect(taskScope({})).toBe('company')
})

test('words, days and ids are matched exactly', () => {
  expect(['urgent', 'low', 'Urgent', undefined].map(taskPriorityRank)).toEqual([0, 3, 9, 9])
  expect(['waiting', 'done', undefined].map(isTaskOpen)).toEqual([true, false, false])
  expect(['2025-02-30', '2025-1-5', '2025-01-05T00:00', null].map(isIsoDate)).toEqual([true, false, false, false])
  expect(UUID_RE.test('0A1B2C3D-0000-9000-0000-00000000000F')).toBe(true)
  expect(UUID_RE.test('0a1b2c3d-0000-9000-0000-00000000000f\n')).toBe(false)
})

test.each([
  [{ escalation_days: '45' }, { escalation_days: 30 }],
  [{ escalation_days: 0 }, { escalation_days: 1 }],
  [{ escalation_days: 2.5 }, { escalation_days: 3 }],
  [{ escalation_days: 'soon', capacity: '', lead_after_days: null }, {}],
  [{ chase_enabled: 'true', auto_assign: 0, visibility: 'Teams' }, {}],
  [
    { chase_enabled: true, auto_assign: false, visibility: 'teams' },
    { chase_enabled: true, auto_assign: false, visibility: 'teams' },
  ],
  ['nonsense', {}],
])('settings stored as %j', (raw, different) => {
  expect(taskSettingsFrom(raw)).toEqual({ ...DEFAULT_TASK_SETTINGS, ...different })
})

test('an area that is not known counts as general', () => {
  expect(taskArea('orders').page).toBe('work_orders')
  expect(['Orders', null, 'constructor'].map((category) => taskArea(category).key)).toEqual(Array(3).fill('general'))
  expect(['build', 'site'].map(isTaskCategory)).toEqual([true, false])
  expect(['estimate', 'money', 'site'].map(taskAreaOrder)).toEqual([0, 11, 15])
})
