import { expect, test } from 'vitest'
import { planTaskPatch } from '@/domain/tasks/change-task'
import { planTaskCreate } from '@/domain/tasks/create-task'
import { successorTaskRow } from '@/domain/tasks/next-task'
import { TASK_AI_NEEDS_JOB, TASK_EVIDENCE_GATE_LOCKED, TASK_EVIDENCE_REQUIRED } from '@/domain/tasks/task-fields'

const id = (number: number) => `00000000-0000-4000-8000-${String(number).padStart(11, '0')}a`
const context = { userId: id(1), nowIso: '2025-03-10T00:00:00.000Z', today: '2025-03-10', canChangeEvidenceGate: false }
const task = {
  id: id(9),
  organisation_id: id(8),
  title: 'Book crane',
  status: 'todo',
  priority: 'medium',
  project_id: id(2),
  assignee: 'user',
  assignee_user_id: id(3),
  watcher_user_ids: [id(3)],
}
const said = (current: object, fields: object) =>
  planTaskPatch({ ...task, ...current }, fields, context).activity.map(({ message }) => message)

test.each([
  [{ title: '&nbsp;' }, 'A task needs a title'],
  [{ status: 'open' }, 'status must be one of todo, in_progress, waiting, blocked, done, dismissed'],
  [{ priority: null }, 'priority must be one of urgent, high, medium, low'],
  [{ due_date: '2025-1-5' }, 'due_date must be a YYYY-MM-DD date'],
  [{ starts_on: '2025-02-30' }, 'starts_on must be a YYYY-MM-DD date'],
  [{ planned_on: '0000-01-01' }, 'planned_on must be a YYYY-MM-DD date'],
  [{ team_id: 'site' }, 'team_id is not valid'],
  [{ parent_task_id: task.id.toUpperCase() }, 'A task cannot be its own sub-task'],
  [{ project_id: null, assignee: 'ai' }, TASK_AI_NEEDS_JOB],
  [{ assignee_user_id: 'me' }, 'assignee_user_id is not valid'],
  [{ checklist: 'one' }, 'checklist must be a list'],
  [{ recurrence: { every: 'day' } }, 'recurrence is not valid'],
  [{ requires_evidence: true }, TASK_EVIDENCE_GATE_LOCKED],
  [{ plan_id: 7 }, 'plan_id is not valid'],
  [{ depends_on_task_ids: id(4) }, 'depends_on_task_ids must be a list of task ids'],
  [{ depends_on_task_ids: [task.id] }, 'A step cannot depend on itself'],
  [{ kind: 'note' }, "kind must be 'task' or 'decision'"],
  [{ assignee: 'robot', id: id(7), organisation_id: id(7) }, 'Nothing to change'],
])('the change %j is refused', (fields, error) => {
  const status = error === TASK_EVIDENCE_GATE_LOCKED ? 403 : 400
  const nothing = { updates: {}, check: {}, activity: [], spawn: null, reassignedTo: null }
  expect(planTaskPatch(task, fields, context)).toEqual({ ...nothing, error, status })
})

test('texts are decoded, trimmed and cut, never through a character', () => {
  const plan = planTaskPatch(task, { title: ' Fit &amp; finish ', details: ' a ' }, context)
  expect(plan.updates).toEqual({ title: 'Fit & finish', details: ' a ' })
  expect(plan.activity).toEqual([
    { kind: 'updated', message: 'Renamed', meta: { field: 'title' } },
    { kind: 'updated', message: 'Details changed', meta: { field: 'details' } },
  ])
  expect(planTaskPatch(task, { title: 'x'.repeat(301) }, context).updates.title).toHaveLength(300)
  expect(planTaskPatch(task, { title: `${'x'.repeat(299)}🏠` }, context).updates.title).toBe('x'.repeat(299))
})

test('the assistant takes tasks of jobs, and others where the firm says so', () => {
  const company = { ...task, project_id: null }
  const handed = planTaskPatch(company, { project_id: id(2), assignee: 'ai', status: 'in_progress' }, context)
  expect(handed.updates).toMatchObject({ assignee: 'ai', assignee_user_id: null })
  expect(handed.activity).toEqual([
    {
      kind: 'status_changed',
      message: 'Status: todo → in progress',
      meta: { from: 'todo', to: 'in_progress', with: 'ai_handoff' },
    },
    { kind: 'assignee_changed', message: 'Handed to the AI', meta: { assignee: 'ai', assignee_user_id: null } },
  ])
  const allowed = { ...context, aiRunsWithoutJob: true }
  expect(planTaskPatch(company, { assignee: 'ai' }, allowed).error).toBeUndefined()
  expect(planTaskPatch({ ...company, lead_id: id(5) }, { assignee: 'ai' }, allowed).error).toBe(TASK_AI_NEEDS_JOB)
})

test('a task that needs evidence closes with it', () => {
  const gated = { ...task, requires_evidence: true }
  expect(planTaskPatch(gated, { status: 'done' }, context).error).toBe(TASK_EVIDENCE_REQUIRED)
  const closed = planTaskPatch(gated, { status: 'done', attachment_document_ids: [id(6)] }, context)
  expect(closed.updates).toMatchObject({ completed_at: context.nowIso, completed_by: id(1) })
  expect(closed.check).toEqual({ documents: [id(6)] })
})

test('opening a task again takes its completion back', () => {
  const done = { ...task, status: 'done', completed_at: 'then', completed_by: id(1) }
  expect(planTaskPatch(done, { status: 'todo' }, context).updates).toEqual({
    status: 'todo',
    completed_at: null,
    completed_by: null,
  })
  expect(planTaskPatch(done, { status: 'dismissed' }, context).updates).toEqual({ status: 'dismissed' })
})

test('only a move ends the chase', () => {
  const chased = { ...task, escalation_state: 'chased' }
  expect(planTaskPatch(chased, { title: 'Crane' }, context).updates).toEqual({ title: 'Crane' })
  expect(planTaskPatch(chased, { due_date: '2025-04-01' }, context).updates).toMatchObject({ escalation_state: 'none' })
})

test('the history names each change', () => {
  const recurrence = { every: 'week', interval: 1, basis: 'calendar' }
  expect(said({ recurrence }, { recurrence })).toEqual(['Repeats every week'])
  expect(said({ recurrence }, { recurrence: null })).toEqual(['No longer repeats'])
  expect(
    said({ due_date: '2025-03-05' }, { due_date: '', team_id: id(4), priority: 'high', kind: 'decision' }),
  ).toEqual(['Due: 5 Mar → no date', 'Moved team', 'Priority: medium → high', 'Marked as a decision'])
  expect(said({ plan_id: id(4), depends_on_task_ids: [id(5)] }, { plan_id: null })).toEqual([
    'Taken out of its plan',
    'No longer waits on another step',
  ])
  expect(said({}, { assignee: 'user' })).toEqual(['Left unassigned'])
  const same = planTaskPatch(task, { assignee_user_id: id(3) }, context)
  expect([same.activity, same.reassignedTo]).toEqual([[], null])
  expect(planTaskPatch(task, { assignee_user_id: id(4) }, context).reassignedTo).toBe(id(4))
})

test('a ticked item keeps who ticked it, and the history names it', () => {
  const item = (name: string, done = false) => ({
    id: name,
    text: name,
    done,
    done_by: done ? id(3) : null,
    done_at: done ? 'then' : null,
  })
  const checklist = [item('a', true), item('b'), item('c')]
  const tick = (...ticked: string[]) => checklist.map(({ id, text }) => ({ id, text, done: ticked.includes(id) }))
  expect(planTaskPatch({ ...task, checklist }, { checklist: tick('a', 'b') }, context).updates.checklist).toEqual([
    item('a', true),
    { ...item('b'), done: true, done_by: id(1), done_at: context.nowIso },
    item('c'),
  ])
  expect(said({ checklist }, { checklist: tick('a', 'b') })).toEqual(['Ticked “b”'])
  expect(said({ checklist }, { checklist: tick() })).toEqual(['Unticked “a”'])
  expect(said({ checklist }, { checklist: tick('b') })).toEqual(['Steps changed'])
  expect(said({ checklist }, { checklist: tick('a').reverse() })).toEqual([])
  expect(said({ checklist }, { checklist: [...tick('a').slice(1), 'a'] })).toEqual(['Steps changed'])
})

test('a checklist takes texts, and gives them ids', () => {
  const checklist = ['abc', ' ', { text: 'abc', done: 1 }, 7, ...Array(50).fill('x')]
  const items = planTaskCreate({ title: 'x', checklist }, context).row.checklist as { id: string; done: boolean }[]
  expect(items.slice(0, 2).map((item) => [item.id, item.done])).toEqual([
    ['c0-3-2p', false],
    ['c2-3-2p', false],
  ])
  expect(items).toHaveLength(48)
})

test('lists of ids: each once, none malformed, and only new people to check', () => {
  const watchers = planTaskPatch(task, { watcher_user_ids: [id(4), 'x', id(4)], add_watcher_ids: [id(3)] }, context)
  expect([watchers.updates.watcher_user_ids, watchers.check]).toEqual([[id(4), id(3)], { watchers: [id(4)] }])
  const again = planTaskPatch(task, { add_watcher_ids: [id(3)] }, context)
  expect([again.updates.watcher_user_ids, again.check]).toEqual([[id(3)], {}])
  expect(planTaskPatch(task, { remove_watcher_ids: [id(3)] }, context).updates.watcher_user_ids).toEqual([])
  const steps = [1, 2, 3, 4, 5, 6, 7, 8].map((number) => id(number))
  expect(planTaskPatch(task, { depends_on_task_ids: steps }, context).updates.depends_on_task_ids).toEqual(
    steps.slice(0, 6),
  )
  const leaving = planTaskPatch(task, { plan_id: null, depends_on_task_ids: [id(4)] }, context)
  expect(leaving.updates).toEqual({ plan_id: null, depends_on_task_ids: [id(4)] })
})

test('a new task', () => {
  expect(planTaskCreate({ title: 'Crane', project_id: id(2) }, context)).toEqual({
    row: {
      title: 'Crane',
      project_id: id(2),
      status: 'todo',
      priority: 'medium',
      category: 'general',
      checklist: [],
      watcher_user_ids: [],
      attachment_document_ids: [],
      requires_evidence: false,
    },
    check: { project: id(2) },
  })
  expect(planTaskCreate({ title: 'Crane' }, context).row.category).toBe('admin')
  expect(planTaskCreate({}, context)).toEqual({ row: {}, check: {}, error: 'A task needs a title', status: 400 })
  expect(planTaskCreate({ title: 'Crane', status: 'done' }, context).error).toContain('A new task starts open')
})

test('a new task that repeats on listed dates is due on the first of them', () => {
  const dates = [
    { month: 7, day: 1 },
    { month: 1, day: 1 },
  ]
  const row = (fields: object) => planTaskCreate({ title: 'Levy', ...fields }, context).row
  expect(row({ recurrence: { every: 'dates', dates, lead_days: 10 } })).toMatchObject({
    due_date: '2025-07-01',
    starts_on: '2025-06-21',
  })
  expect(row({ recurrence: { every: 'dates', dates, lead_days: 10 }, starts_on: '2025-05-01' }).starts_on).toBe(
    '2025-05-01',
  )
  expect(row({ recurrence: { every: 'week' } })).not.toHaveProperty('due_date')
})

test('a repeating task is followed by a fresh one, as private as it was', () => {
  const repeating = {
    ...task,
    due_date: '2025-01-31',
    recurrence: { every: 'month', interval: 1, basis: 'calendar' },
    checklist: [{ id: 'a', text: 'a', done: true, done_by: id(1), done_at: 'then' }],
    attachment_document_ids: [id(6)],
    private_to_user_id: id(3),
    private_source_email_id: id(7),
  }
  const { spawn } = planTaskPatch(repeating, { status: 'done' }, context)
  expect(spawn).toEqual({ due_date: '2025-02-28', starts_on: null })
  const next = successorTaskRow(repeating, { due_date: '2025-02-28', starts_on: null })
  expect(next).toMatchObject({
    title: 'Book crane',
    status: 'todo',
    due_date: '2025-02-28',
    assignee_user_id: id(3),
    checklist: [{ id: 'a', text: 'a', done: false }],
    recurrence_of: task.id,
    source: 'recurrence',
    private_to_user_id: id(3),
    private_source_email_id: id(7),
  })
  expect(next).not.toHaveProperty('attachment_document_ids')
})
