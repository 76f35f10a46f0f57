import { expect, test } from 'vitest'
import type { PlannerAction } from '@/domain/tasks/planner-actions'
import type { PlannerContext } from '@/domain/tasks/planner-context'
import {
  applyPlannerReview,
  plannerRecommendations,
  renderPlannerReview,
  renderPlannerRevision,
  reviewablePlannerActions,
} from '@/domain/tasks/planner-review'

const CONTEXT: PlannerContext = {
  project: { id: 'job', name: 'Harbour House', status: 'active' },
  today: '2026-03-10',
  brief: 'STAGE: On site.',
  recentEvents: [],
  openTasks: [],
  recentlyClosed: [],
  team: [],
}
const HEAD =
  'JOB: Harbour House (status active). Today is 2026-03-10.\n\nBRIEF:\nSTAGE: On site.\n\nOPEN TASKS (0):\n- none\n'

const create: PlannerAction = {
  kind: 'create',
  source: { kind: 'planner', id: 'job:tiles' },
  fields: {
    project_id: 'job',
    title: 'Order tiles',
    status: 'todo',
    details: 'Six weeks away',
    category: 'orders',
    priority: 'high',
    due_date: '2026-03-12',
    assignee: 'ai',
  },
  extra: {},
  reason: 'Long lead',
}
const skipped: PlannerAction = { kind: 'skip', what: 'create "Fence"', why: 'proposed twice in this run' }
const actions: PlannerAction[] = [
  { kind: 'close', taskId: 't1', title: 'Pour slab', status: 'done', reason: '' },
  skipped,
  { kind: 'update', taskId: 't2', title: 'Paint', fields: { priority: 'high' }, reason: 'Late' },
  { kind: 'note', taskId: 't3', title: 'Call Ann', message: 'The task planner suggests: ring' },
  create,
]
const CHANGES = `#1 CLOSE [t1] "Pour slab" as done. Reason: (none given)
#2 CHANGE [t2] "Paint" → {"priority":"high"}. Reason: Late
#3 NOTE on a person's task [t3] "Call Ann": The task planner suggests: ring
#4 CREATE "Order tiles" — high, orders, due 2026-03-12, for the PM Agent — Six weeks away. Reason: Long lead`

test('the reviewer reads the numbered changes', () => {
  const changes = reviewablePlannerActions(actions)
  const list = `PROPOSED CHANGES (4) — keep or reject each, by its number:\n${CHANGES}`
  expect(renderPlannerReview(CONTEXT, changes)).toBe(`${HEAD}\n${list}`)
  expect(renderPlannerReview(CONTEXT, changes, { final: true })).toBe(
    `${HEAD}
FINAL REVIEW — this is the planner’s revised plan, after your recommendations. Keep or reject each change; recommendations are not taken this time.

${list}`,
  )
})

const CLOSING = `
Answer with propose_task_plan again: your WHOLE revised plan. Write out in full every change you still want, including the ones the reviewer kept — only what you write now is applied.
Take a recommendation when the facts support it; decline it when they do not, and say which you declined, and why, in the summary.
A change the reviewer rejected stays out unless a recommendation brings it back. Your revised plan gets a final review.`

test('the planner reads what became of its first plan', () => {
  const review = {
    verdicts: [
      { change: 1, keep: true, why: ' Poured ' },
      { change: '2', keep: 'true' },
      { change: 4, keep: false, why: 'Ordered' },
    ],
    recommendations: [
      { kind: 'change', change: 0, task_id: 't2', what: ' Sooner ', why: 'Rain' },
      { kind: 'close', change: '', task_id: 't3', what: 'Dismiss it' },
    ],
  }
  expect(renderPlannerRevision(CONTEXT, actions, review)).toBe(`${HEAD}
YOUR FIRST PLAN, AS THE GUARDRAILS LEFT IT:
${CHANGES}

REFUSED BY THE GUARDRAILS (the code, not the reviewer — these rules do not bend):
- create "Fence" — proposed twice in this run

THE REVIEWER’S VERDICTS:
#1 kept — Poured
#2 rejected
#3 no verdict
#4 rejected — Ordered

THE REVIEWER’S RECOMMENDATIONS:
- change #0: Sooner — Rain
- close [t3]: Dismiss it
${CLOSING}`)
  expect(renderPlannerRevision(CONTEXT, [skipped], {})).toContain(
    'LEFT IT:\n- no changes\n\nREFUSED BY THE GUARDRAILS (the code, not the reviewer — these rules do not bend):\n- create',
  )
})

test('ten recommendations at most, of a known kind and with a text', () => {
  const good = Array.from({ length: 12 }, (_, index) => ({ kind: 'add', what: ` Task ${index}` }))
  const recommendations = [{ kind: 'remove', what: 'x' }, { kind: 'add', what: ' ' }, null, ...good]
  expect(plannerRecommendations({ recommendations })).toEqual(good.slice(0, 10))
  expect(plannerRecommendations({})).toEqual([])
})

test('only what the final review keeps is left', () => {
  const verdicts = [
    { change: 0, keep: true },
    { change: 1, keep: true },
    { change: 2, keep: false, why: 'No fact says so' },
    { change: 2, keep: true },
    { change: 4, keep: 'true' },
  ]
  expect(applyPlannerReview(actions, { verdicts })).toEqual([
    actions[0],
    skipped,
    { kind: 'skip', what: 'update "Paint"', why: 'rejected by the review: No fact says so' },
    { kind: 'skip', what: 'note on "Call Ann"', why: 'the review gave no verdict on it, so it was not applied' },
    { kind: 'skip', what: 'create "Order tiles"', why: 'rejected by the review: no reason given' },
  ])
  expect(applyPlannerReview(actions, {}).map(({ kind }) => kind)).toEqual(Array(5).fill('skip'))
})
