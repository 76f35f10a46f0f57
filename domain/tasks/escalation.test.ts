import { expect, test } from 'vitest'
import { taskChaseMessage, taskEscalationResets, taskEscalationStep } from '@/domain/tasks/escalation'
import { taskSettingsFrom } from '@/domain/tasks/settings'

const context = {
  settings: taskSettingsFrom({ chase_enabled: true, chase_job_tasks: true }),
  today: '2025-03-10',
  timeZone: 'Australia/Brisbane',
  headPmUserId: 'hal',
  team: { lead_user_id: 'lea', backup_user_id: 'bob' },
}
const late = { status: 'todo', assignee: 'user', assignee_user_id: 'olga', due_date: '2025-03-07' }
// Late in the evening of 8 March in London, it is the 9th in Brisbane.
const chased = { ...late, escalation_state: 'chased', escalated_at: '2025-03-08T22:00:00Z' }
const step = (name: string, to: string, reason: string) => ({ step: name, to, reason })

test.each([
  ['a day late', { ...late, due_date: '2025-03-09' }, null],
  ['two days late', { ...late, due_date: '2025-03-08' }, step('chase', 'olga', '2 days overdue')],
  ['chased yesterday', chased, step('backup', 'bob', '3 days overdue, owner asked 1d ago')],
  ['chased today', { ...chased, escalated_at: '2025-03-09T14:00:00Z' }, null],
  [
    'the backup is the owner',
    { ...chased, assignee_user_id: 'bob' },
    step('propose_reassign', 'lea', '3 days overdue, owner asked 1d ago'),
  ],
  ['the backup was asked yesterday', { ...chased, escalation_state: 'backup' }, null],
  [
    'the backup was asked two days ago',
    { ...chased, escalation_state: 'backup', escalated_at: '2025-03-07T22:00:00Z' },
    step('propose_reassign', 'lea', '3 days overdue, backup asked 2d ago'),
  ],
  ['the ladder is at its end', { ...chased, escalation_state: 'reassign_proposed' }, null],
  ['with the assistant', { ...late, assignee: 'ai' }, step('propose_reassign', 'lea', '3 days overdue, no owner')],
  [
    'a job, chased',
    { ...chased, project_id: 'p' },
    step('propose_reassign', 'hal', '3 days overdue, owner asked 1d ago'),
  ],
  ['a lead', { ...late, lead_id: 'l' }, null],
  ['not yet open', { ...late, status: 'waiting', starts_on: '2025-03-11' }, null],
  ['done', { ...late, status: 'done' }, null],
])('%s', (_case, task, due) => {
  expect(taskEscalationStep(task, context)).toEqual(due)
})

test('a firm chooses whether and when it chases', () => {
  const after = (settings: object, task: object = late) =>
    taskEscalationStep(task, { ...context, settings: taskSettingsFrom(settings) })
  expect(after({})).toBeNull()
  expect(after({ chase_enabled: true }, { ...late, project_id: 'p' })).toBeNull()
  const soon = after({ chase_enabled: true, escalation_days: 1 }, { ...late, due_date: '2025-03-09' })
  expect(soon?.reason).toBe('1 day overdue')
  const sameLead = { ...context, team: { lead_user_id: 'olga', backup_user_id: null } }
  expect(taskEscalationStep(chased, sameLead)).toBeNull()
})

test('what the person who is asked reads', () => {
  const task = { title: 'Book crane', due_date: '2025-03-07' }
  const says = (name: string, owner?: string) => taskChaseMessage({ step: name, reason: '3 days overdue' }, task, owner)
  expect(says('chase')).toBe(
    '"Book crane" was due 7 Mar (3 days overdue). When will you get to it? Pick a new date, or mark it waiting and say on what.',
  )
  expect(says('backup')).toBe(
    'You\'re the backup for "Book crane" — the owner hasn\'t moved it (3 days overdue). Can you take it, or nudge them?',
  )
  expect(says('propose_reassign')).toBe('"Book crane" is stuck (3 days overdue). Reassign it? Open it to choose who.')
  expect(says('propose_reassign', 'Olga')).toContain('Reassign it from Olga? Open')
  expect(says('shout')).toBeNull()
})

test('a task that somebody moves is chased from the start again', () => {
  expect(taskEscalationResets({ status: 'in_progress' }, late)).toBe(true)
  expect(taskEscalationResets({ due_date: late.due_date }, late)).toBe(false)
  expect(taskEscalationResets({ due_date: null })).toBe(true)
  expect(taskEscalationResets({}, late)).toBe(false)
  expect(taskEscalationResets({ title: 'New title', priority: 'high' }, late)).toBe(false)
})
