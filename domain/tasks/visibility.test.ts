import { expect, test } from 'vitest'
import {
  canChangeEvidenceGate,
  isMine,
  isUpForGrabs,
  resolveAssignee,
  taskVisibleTo,
  viewerTeamIds,
} from '@/domain/tasks/visibility'

const TEAMS = [
  { id: 'site', name: 'Site', lead_user_id: 'lea', backup_user_id: 'bob', member_ids: ['mia'] },
  { id: 'office', name: 'Office', lead_user_id: 'bob', backup_user_id: null, member_ids: [] },
]

test('a person belongs to the teams that they lead, back up or work in', () => {
  expect(viewerTeamIds('bob', TEAMS)).toEqual(['site', 'office'])
  expect(viewerTeamIds('mia', TEAMS)).toEqual(['site'])
  expect(viewerTeamIds(null, TEAMS)).toEqual([])
})

test.each([
  ['a stranger', 'sam', false],
  ['a member of the team', 'mia', true],
  ['the owner', 'olga', true],
  ['the creator', 'carl', true],
  ['a watcher', 'wes', true],
  ['nobody', null, false],
])('a task kept within its team is seen by %s: %s %s', (_who, userId, seen) => {
  const task = { team_id: 'site', assignee_user_id: 'olga', created_by: 'carl', watcher_user_ids: ['wes'] }
  const viewer = { isAdmin: false, userId, teamIds: viewerTeamIds(userId, TEAMS) }
  expect(taskVisibleTo(task, viewer, 'teams')).toBe(seen)
  expect(taskVisibleTo(task, viewer, 'org')).toBe(true)
  expect(taskVisibleTo(task, { ...viewer, isAdmin: true }, 'teams')).toBe(true)
  expect(taskVisibleTo({ ...task, team_id: null }, viewer, 'teams')).toBe(true)
})

test('the owner alone may not switch the evidence gate', () => {
  const task = { team_id: 'site', created_by: 'carl', assignee_user_id: 'olga' }
  const may = (userId: string | null, isAdmin = false) => canChangeEvidenceGate(task, userId, isAdmin, TEAMS)
  expect([may('olga'), may('mia'), may(null)]).toEqual([false, false, false])
  expect([may('bob'), may('lea'), may('carl'), may(null, true)]).toEqual([true, true, true, true])
  expect(canChangeEvidenceGate({ team_id: null }, 'bob', false, TEAMS)).toBe(false)
})

test.each([
  [{ assignee: 'ai', assignee_user_id: 'sam' }, { scope: 'job' }, 'ai', null],
  [{ assignee_user_id: 'sam' }, { scope: 'job', headPmUserId: 'hal' }, 'named', 'sam'],
  [{ unassigned: true }, { scope: 'job', headPmUserId: 'hal' }, 'unassigned', null],
  [{ unassigned: true }, { scope: 'job', teamId: 'site' }, 'team_pool', null],
  [{}, { scope: 'lead', entityOwnerId: 'eve', headPmUserId: 'hal' }, 'entity_owner', 'eve'],
  [{}, { scope: 'job', teamId: 'site', headPmUserId: 'hal' }, 'head_pm', 'hal'],
  [{}, { scope: 'company', teamId: 'site', headPmUserId: 'hal' }, 'team_pool', null],
  [{}, { scope: 'company' }, 'unassigned', null],
] as const)('%j in %j goes by "%s" to %s', (request, context, reason, owner) => {
  const assignee = reason === 'ai' ? 'ai' : 'user'
  expect(resolveAssignee(request, context)).toEqual({ assignee, assignee_user_id: owner, reason })
})

test('mine, and up for grabs', () => {
  expect(isMine({ assignee: 'user', assignee_user_id: 'sam' }, 'sam')).toBe(true)
  expect(isMine({ assignee: 'ai', assignee_user_id: 'sam' }, 'sam')).toBe(false)
  expect(isMine({ assignee_user_id: null }, null)).toBe(false)
  expect(isUpForGrabs({ team_id: 'site', project_id: 'p' }, ['site'])).toBe(true)
  expect(isUpForGrabs({ team_id: 'site', project_id: 'p' }, ['office'], ['p'])).toBe(true)
  expect(isUpForGrabs({ team_id: null, project_id: null }, ['office'], ['p'])).toBe(false)
  expect(isUpForGrabs({ team_id: 'site', assignee_user_id: 'sam' }, ['site'])).toBe(false)
})
