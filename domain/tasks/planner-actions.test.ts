import { describe, expect, test } from 'vitest'
import {
  cleanPlannerKey,
  type PlannerAction,
  type PlannerProposal,
  planPlannerActions,
  tasksTakenByPeople,
} from '@/domain/tasks/planner-actions'
import { type PlannerContext, type PlannerTask, renderPlannerContext } from '@/domain/tasks/planner-context'

const TODAY = '2026-03-10'
const JOB = { id: 'job', name: 'Harbour House' }

const open = (id: string, title: string, more: Partial<PlannerTask> = {}): PlannerTask => ({
  id,
  title,
  status: 'todo',
  priority: 'medium',
  category: 'general',
  due_date: null,
  planned_on: null,
  assignee: 'user',
  details: null,
  source_kind: null,
  source_id: null,
  by_person: false,
  ...more,
})

const context = (changes: Partial<PlannerContext> = {}): PlannerContext => ({
  project: JOB,
  today: TODAY,
  recentEvents: [],
  openTasks: [],
  recentlyClosed: [],
  team: [{ id: 'max', name: 'Max' }],
  ...changes,
})

const plan = (changes: Partial<PlannerContext>, proposal: PlannerProposal): PlannerAction[] =>
  planPlannerActions(context(changes), proposal)

const task = (title: string, more: object = {}) => ({ title, due_date: TODAY, reason: 'A gap', ...more })
const outcome = (action: PlannerAction | undefined) => (action?.kind === 'skip' ? action.why : action?.kind)
const FULL = 'the list is full enough — finish what is open first'

test.each([
  ['  Quotes: Electrical!! ', 'quotes-electrical'],
  ['A1', null],
  ['Café', 'caf'],
  [`${'a'.repeat(59)} b`, `${'a'.repeat(59)}-`],
  [undefined, null],
])('the key %j becomes %j', (given, key) => {
  expect(cleanPlannerKey(given)).toBe(key)
})

describe('a new task', () => {
  test('carries its fields and its source', () => {
    const given = task(' Order tiles ', {
      key: 'Orders: tiles',
      category: 'orders',
      priority: 'high',
      assignee_user_id: 'max',
      suggested_prompt: 'Order the tiles',
    })
    expect(plan({}, { creates: [given] })).toEqual([
      {
        kind: 'create',
        source: { kind: 'planner', id: 'job:orders-tiles' },
        fields: {
          project_id: 'job',
          title: 'Order tiles',
          status: 'todo',
          category: 'orders',
          priority: 'high',
          due_date: TODAY,
          assignee_user_id: 'max',
        },
        extra: { suggested_prompt: 'Order the tiles' },
        reason: 'A gap',
      },
    ])
  })

  test.each([
    [{ assignee: 'ai', assignee_user_id: 'max' }, { assignee: 'ai' }],
    [
      { assignee_user_id: 'stranger', category: 'gardening', priority: 'now' },
      { category: 'general', priority: 'medium' },
    ],
  ])('of %j gets %j', (given, fields) => {
    const [action] = plan({}, { creates: [task('Order tiles', given)] })
    expect(action).toMatchObject({ kind: 'create', fields })
    expect(action).not.toHaveProperty('fields.assignee_user_id')
  })

  const slab = open('t1', 'Pour the slab', { source_kind: 'planner', source_id: 'job:slab' })
  const gone = (source_id: string, closed_at?: string) => ({
    title: 'Fence',
    status: 'dismissed',
    source_kind: 'planner',
    source_id,
    closed_at,
  })
  test.each([
    ['a task needs a title', task(' ')],
    ['a task needs a title', task('Order tiles', { key: 'A1' })],
    ['already open as "Pour the slab"', task('Book a pump', { key: 'slab' })],
    ['dismissed lately — not raised again', task('Paint', { key: 'lately' })],
    ['dismissed lately — not raised again', task('Paint', { key: 'unknown' })],
    ['create', task('Paint', { key: 'long ago' })],
    ['an open task covers it: "Pour the slab"', task('Pour slab')],
    ['"Fence" was dismissed lately', task('The fence', { key: 'boundary' })],
    ['a task needs a real due date, today or later', task('Paint', { due_date: '2026-03-09' })],
    ['a task needs a real due date, today or later', task('Paint', { due_date: 'soon' })],
    ['a task needs a real due date, today or later', task('Paint', { due_date: '2099-06-31' })],
    ['a task needs a title', null],
  ])('%s: %j', (expected, given) => {
    const recentlyClosed = [
      gone('job:lately', '2026-02-08T00:00:00Z'),
      gone('job:long-ago', '2026-02-07T23:59:59Z'),
      gone('job:unknown'),
    ]
    const [action] = plan({ openTasks: [slab], recentlyClosed }, { creates: [given] })
    expect(outcome(action)).toBe(expected)
  })

  test('is not proposed twice, unless the first was refused', () => {
    const creates = [
      task('Order tiles', { due_date: '' }),
      task('Order tiles'),
      task('Order the tiles', { key: 'tiles' }),
    ]
    expect(plan({}, { creates }).map(outcome)).toEqual([
      'a task needs a real due date, today or later',
      'create',
      'proposed twice in this run',
    ])
  })

  test('finds room as long as the list is not full', () => {
    const creates = Array.from({ length: 9 }, (_, index) => task(`Level ${index} slab`))
    expect(plan({}, { creates }).map(outcome)).toEqual([...Array(8).fill('create'), FULL])

    const openTasks = Array.from({ length: 20 }, (_, index) =>
      open(`t${index}`, `Wall ${index}`, { source_kind: 'planner' }),
    )
    const closes = ['t0', 't1', 't1'].map((task_id) => ({ task_id, status: 'done' }))
    const outcomes = plan({ openTasks }, { creates, closes }).map(outcome)
    expect(outcomes).toEqual([...Array(3).fill('close'), 'create', 'create', ...Array(7).fill(FULL)])

    const anySource = Array.from({ length: 59 }, (_, index) => open(`t${index}`, `Wall ${index}`))
    expect(plan({ openTasks: anySource }, { creates }).map(outcome)).toEqual(['create', ...Array(8).fill(FULL)])
  })
})

describe('an open task', () => {
  const openTasks = [
    open('t1', 'Pour slab', { priority: 'high', details: 'Soon' }),
    open('t2', 'Call Ann', { by_person: true }),
  ]

  test('is changed in what may change, once', () => {
    const set = {
      status: 'done',
      priority: 'high',
      due_date: '2020-01-01',
      details: null,
      assignee_user_id: 'stranger',
    }
    const updates = [
      { task_id: 't1', set: { status: 'done', priority: 'high', title: ' ' } },
      { task_id: 't1', set, reason: ' Late ' },
      { task_id: 't1', set: { title: 'Pour it' } },
      { set },
    ]
    expect(plan({ openTasks }, { updates })).toEqual([
      { kind: 'skip', what: 'update "Pour slab"', why: 'nothing it may change' },
      {
        kind: 'update',
        taskId: 't1',
        title: 'Pour slab',
        fields: { details: null, due_date: '2020-01-01' },
        reason: 'Late',
      },
      { kind: 'skip', what: 'update "Pour slab"', why: 'already closed or noted in this run' },
      { kind: 'skip', what: 'update (no id)', why: 'not an open task on this job' },
    ])
  })

  test('that a person has taken on gets a note', () => {
    const closes = [
      { task_id: 't2', status: 'dismissed', reason: 'Ann called' },
      { task_id: 't2', status: 'done' },
      { task_id: 't1', status: 'todo' },
      { task_id: 't9', status: 'done' },
    ]
    const updates = [{ task_id: 't2', set: { title: 'x' }, reason: 'y' }]
    expect(plan({ openTasks }, { closes, updates })).toEqual([
      {
        kind: 'note',
        taskId: 't2',
        title: 'Call Ann',
        message: 'The task planner thinks this is no longer needed: Ann called',
      },
      { kind: 'skip', what: 'close "Pour slab"', why: 'status must be done or dismissed' },
      { kind: 'skip', what: 'close t9', why: 'not an open task on this job' },
      { kind: 'skip', what: 'update "Call Ann"', why: 'already closed or noted in this run' },
    ])
    expect(plan({ openTasks }, { updates })).toMatchObject([{ message: 'The task planner suggests: y' }])
  })
})

test('handing a task to the AI does not take it on, anything else does', () => {
  const row = (task_id: string, kind: string, message: string, meta: unknown = null, created_at = 'noon') => ({
    task_id,
    kind,
    message,
    meta,
    created_at,
  })
  const started = 'Status: todo → in progress'
  const rows = [
    row('old', 'assignee_changed', 'Handed to the AI'),
    row('old', 'status_changed', started),
    row('new', 'assignee_changed', '', { assignee: 'ai' }),
    row('new', 'status_changed', started, { to: 'in_progress', with: 'ai_handoff' }, 'later'),
    row('later', 'assignee_changed', 'Handed to the AI'),
    row('later', 'status_changed', started, null, 'a second later'),
    row('person', 'assignee_changed', 'Handed to the AI', { assignee: 'user' }),
    row('commented', 'comment', 'Done soon'),
  ]
  expect(tasksTakenByPeople(rows)).toEqual(new Set(['later', 'person', 'commented']))
})

test('what the planner reads', () => {
  const facts = {
    estimate_items: 3,
    documents: 2,
    has_scope_document: false,
    programme_tasks: 1,
    programme_overdue: [{ name: 'Slab', end_date: '2026-03-01' }],
    programme_next: [],
    work_orders: 2,
    work_orders_open: 1,
  }
  const dismissed = { title: 'Fence', status: 'dismissed', source_kind: 'planner', source_id: 'job:fence' }
  const openTasks = [
    open('t1', 'Pour slab', { due_date: TODAY, assignee: 'ai', details: 'Soon' }),
    open('t2', 'Call Ann', { by_person: true }),
  ]
  const recentEvents = [{ type: 'project.updated', at: '2026-03-09T10:00:00Z' }]
  expect(
    renderPlannerContext(
      context({ facts, openTasks, recentEvents, recentlyClosed: [dismissed], triggeredBy: 'a call' }),
    ),
  ).toBe(`JOB: Harbour House (status unknown). Today is 2026-03-10.
This run was started by a change: a call. Work out what it means for the list first.

FACTS:
- Estimate lines: 3
- Documents: 2 (no scope of works)
- Programme tasks: 1
- Overdue on the programme: Slab (due 2026-03-01)
- Work orders: 2 (1 open)

LATELY: project.updated (2026-03-09)

OPEN TASKS (2):
- [t1] Pour slab — todo, medium, general, due 2026-03-10, AI — Soon
- [t2] [person] Call Ann — todo, medium, general

CLOSED LATELY (do not raise a dismissed one again):
- Fence — dismissed [key fence]

TEAM:
- Max [max]`)
  expect(renderPlannerContext(context({ brief: 'STAGE: Closed.', team: [] }))).toBe(
    'JOB: Harbour House (status unknown). Today is 2026-03-10.\n\nBRIEF:\nSTAGE: Closed.\n\nOPEN TASKS (0):\n- none',
  )
})
