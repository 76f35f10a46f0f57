import { expect, test } from 'vitest'
import {
  planCounts,
  planProgress,
  planStepStatuses,
  planSummary,
  stepHint,
  tarnelCan,
  validatePlanStep,
  waitText,
} from '@/domain/tasks/steps'

const step = (id: string, waitsFor: string[] = [], more: object = {}) => ({
  id,
  plan_id: 'plan',
  depends_on_task_ids: waitsFor,
  status: 'todo',
  title: `Step ${id} — soon`,
  ...more,
})
const states = (...steps: ReturnType<typeof step>[]) => [...planStepStatuses(steps).values()]
const problems = (...given: Parameters<typeof validatePlanStep>) =>
  validatePlanStep(...given).map(({ problem }) => problem)

test('a step is blocked while one before it is open', () => {
  expect(states(step('a'), step('b', ['a']), step('c', ['b']))).toEqual(['ready', 'blocked', 'blocked'])
  expect(states(step('a', [], { status: 'done' }), step('b', ['a']), step('c', ['b']))).toEqual([
    'done',
    'ready',
    'blocked',
  ])
  expect(states(step('b', ['elsewhere'], { assignee: 'ai' }))).toEqual(['working'])
})

const LOOP = 'That dependency would make the steps wait on each other in a loop'
const FULL = 'A plan holds at most 6 open steps — close one, or start another plan'

test('steps never wait in a circle, nor for another plan', () => {
  expect(problems(step('a', ['c']), [step('b', ['a']), step('c', ['b'])])).toEqual([LOOP])
  expect(problems(step('a', ['a']), [step('b')])).toEqual([
    'A step cannot depend on itself',
    'Step a is not in this plan',
    LOOP,
  ])
  expect(problems(step('a', ['b']), [step('b', [], { plan_id: 'other' })])).toEqual(['Step b is not in this plan'])
  expect(problems(step('a', ['b'], { plan_id: null }), [])).toEqual([
    'A task outside a plan cannot depend on other tasks — make a plan for the steps',
  ])
  expect(problems(step('a', [], { plan_id: null }), [])).toEqual([])
})

test('a plan holds six open steps', () => {
  const six = ['a', 'b', 'c', 'd', 'e', 'f'].map((id) => step(id))
  expect(problems(step('g'), six)).toEqual([FULL])
  expect(problems(step('g', [], { status: 'done' }), six)).toEqual([])
  expect(problems(step('g'), [...six.slice(1), step('a', [], { status: 'dismissed' })])).toEqual([])
})

const SITE = 'Needs someone on site'
const SIGN = 'Approving, paying and signing need a person'

test.each([
  [{ title: 'Email the client the revised quote', category: 'estimate' }, null],
  [{ title: 'Install the downpipes', category: 'general' }, SITE],
  [{ title: 'Check the installation', category: 'general' }, null],
  [{ title: 'Plan the fit-off', category: 'general' }, SITE],
  [{ title: 'Paint the fence', category: 'build' }, SITE],
  [{ title: 'Order paint', category: 'build' }, null],
  [{ title: 'Orders of paint', category: 'build' }, SITE],
  [{ title: 'Approve the variation', category: 'variations' }, SIGN],
  [{ title: 'Get our engineer to sign the form', category: 'general' }, SIGN],
  [{ title: 'Signwriters', category: 'general' }, null],
  [{ title: 'Send the remittance', category: 'money', amount: 1500 }, 'Payments over $1,000 need a person'],
  [{ title: 'Send the remittance', category: 'money', amount: 1000 }, null],
  [{ title: 'Email them', kind: 'decision', lead_id: 'l' }, 'A decision needs a person'],
  [{ title: 'Email them', lead_id: 'l' }, "A lead's outreach is sent by a person"],
  [{ title: 'Email them', requires_evidence: true }, 'Needs a file only a person can produce'],
])('the assistant and %j', (task, reason) => {
  expect(tarnelCan(task)).toEqual({ can: reason === null, reason })
})

test('the limit for payments is the firm’s own', () => {
  expect(tarnelCan({ title: 'Send the remittance', category: 'money', amount: 1500 }, { paymentLimit: 2000 }).can).toBe(
    true,
  )
})

test('counts and texts of a plan', () => {
  const steps = [
    step('a', [], { assignee_user_id: 'me' }),
    step('b', ['a'], { assignee_user_id: 'me' }),
    step('c', [], { assignee: 'ai' }),
    step('d', [], { assignee_user_id: null }),
    step('e', [], { status: 'dismissed' }),
    step('f', ['a'], { plan_id: null }),
  ]
  expect(planCounts(steps, 'me')).toEqual({ me: 1, tarnel: 1, team: 2, waiting: 1 })
  expect(planSummary({ me: 2, tarnel: 0, team: 5, waiting: 1 })).toBe('2 ready for you · 1 waiting on an earlier step')
  expect(planProgress([{ status: 'done' }, { status: 'dismissed' }, { status: 'todo' }]).label).toBe('2 of 3 done')
  expect(planProgress([]).label).toBe('no steps')
})

test('a step says what it opens or waits for', () => {
  const steps = [step('a', [], { kind: 'decision' }), step('b', ['a'])] as const
  expect(stepHint(steps[0], steps)).toBe('Decision · Unblocks: Step b')
  expect(stepHint(steps[1], steps, { created_by: { name: 'Olga' } })).toBe('Olga')
  expect(stepHint(steps[1], steps)).toBe('Due soon')
  const names = { isMe: (one: { id: string }) => one.id === 'b', ownerName: () => 'Olga' }
  expect(waitText(steps[0], steps, names)).toBeNull()
  expect(waitText(steps[1], steps, names)).toBe(
    'Starts when Olga finishes "Step a — soon". Nobody needs to remember; it will appear on your list then.',
  )
})
