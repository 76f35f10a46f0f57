import { expect, test } from 'vitest'
import {
  computeItemTransitions,
  planWeekPlanCleanup,
  resolveWeekPlanItems,
  validateWeekPlan,
  type WeekPlanItem,
  type WeekPlanTask,
  weekPlanTaskSource,
} from '@/domain/programme/week-plan'

test('a drafted plan is told all its problems', () => {
  const item = { title: 'Order steel', day: '2026-03-09', assignee: 'ai', depends_on: [] as number[] }
  expect(validateWeekPlan({ week_start: 'Monday', reasoning: ' ', day_goals: [], items: [item] })).toEqual([
    'week_start must be YYYY-MM-DD',
    'reasoning is required — the paragraph is the point',
    'day_goals required',
    'item "Order steel" day 2026-03-09 has no matching day_goal',
  ])
  const plan = {
    week_start: '2026-03-09',
    reasoning: 'Steel first.',
    day_goals: [
      { date: '2026-03-09', goal: 'Steel' },
      { date: '10 March', goal: '' },
    ],
  }
  expect(
    validateWeekPlan({
      ...plan,
      items: [
        { ...item, depends_on: [0, 2, 1.5, 1] },
        { ...item, title: '', assignee: 'kim' },
      ],
    }),
  ).toEqual([
    'day_goal date "10 March" must be YYYY-MM-DD',
    'day_goal 10 March missing goal',
    'item "Order steel" depends on itself',
    'item "Order steel" depends_on index 2 out of range',
    'item "Order steel" depends_on index 1.5 out of range',
    'item 1 missing title',
    "item \"\" assignee must be 'ai' or 'user'",
  ])
})

test('items stand for open tasks by name or by title', () => {
  const tasks = [
    { id: 'steel', title: 'order  steel.' },
    { id: 'slab', title: 'Pour slab' },
  ]
  const items = [
    { title: 'Order steel!' },
    { title: 'Steel', task_id: ' steel ' },
    { title: 'Pour slab', task_id: 'closed' },
    { title: 'Paint' },
    { task_id: 'gone' },
  ]
  expect(resolveWeekPlanItems(items, tasks)).toEqual({
    targets: [
      { taskId: 'steel', reason: 'same_title' },
      { taskId: 'steel', reason: 'named' },
      { taskId: null, reason: 'new' },
      { taskId: null, reason: 'new' },
      { taskId: null, reason: 'new' },
    ],
    errors: [
      'items 0 and 1 are the same task — plan it once',
      'item "Pour slab" task_id closed is not an open task on this job — list_project_tasks shows them',
      'item "" task_id gone is not an open task on this job — list_project_tasks shows them',
    ],
  })
})

test('items follow their tasks and become ready', () => {
  const items = [
    { id: 'C', status: 'pending' as const, depends_on_item_ids: ['B'] },
    { id: 'B', status: 'pending' as const, depends_on_item_ids: ['A', 'gone'] },
    { id: 'A', status: 'ready' as const, project_task_id: 'a' },
    { id: 'D', status: 'done' as const, project_task_id: 'a' },
  ]
  expect(computeItemTransitions(items, new Map([['a', 'dismissed']]))).toEqual([
    { id: 'B', from: 'pending', to: 'ready', becameReady: true },
    { id: 'A', from: 'ready', to: 'skipped', becameReady: false },
  ])
})

test('a cleanup dismisses only what the plan made and nobody touched', () => {
  const plan = { id: 'plan', created_at: '2026-03-08T08:00:00Z' }
  const day = '2026-03-09'
  const source = weekPlanTaskSource('plan', 'x')
  const minted: Omit<WeekPlanTask, 'id'> = {
    title: 'Steel',
    status: 'todo',
    due_date: day,
    planned_on: day,
    source_kind: source.kind,
    source_id: source.id,
  }
  const cases: [string, Partial<WeekPlanTask>, Partial<WeekPlanItem>?][] = [
    ['as made', {}],
    ['made before sources were kept', { source_kind: null, created_at: '2026-03-08T08:00:01Z' }],
    ['of another plan', { source_id: 'plan2:x' }],
    ['older than the plan', { source_kind: null, created_at: '2026-03-07T08:00:00Z' }],
    ['reassigned', { assignee_user_id: 'kim' }],
    ['with a checklist', { checklist: [{ text: 'Call' }] }],
    ['moved', { due_date: '2026-03-12', planned_on: '2026-03-12' }],
    ['edited in the plan', {}, { human_edited: true }],
    ['acted on', {}],
    ['kept', {}],
    ['done', { status: 'done' }],
  ]
  const tasks = new Map(cases.map(([id, change]) => [id, { id, ...minted, ...change }]))
  const items = cases.map(
    ([id, , change]): WeekPlanItem => ({
      id: `item ${id}`,
      status: 'ready',
      project_task_id: id,
      title: 'Steel ',
      day,
      assignee: 'user',
      ...change,
    }),
  )
  expect(
    planWeekPlanCleanup({
      items: [...items, ...items],
      tasks,
      plan,
      keepTaskIds: new Set(['kept']),
      personActedTaskIds: new Set(['acted on']),
    }),
  ).toEqual({
    dismiss: ['as made', 'made before sources were kept'],
    unschedule: [
      'of another plan',
      'older than the plan',
      'reassigned',
      'with a checklist',
      'edited in the plan',
      'acted on',
    ],
  })
})
