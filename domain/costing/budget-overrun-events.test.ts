import { expect, test } from 'vitest'
import { budgetOverrunEvents, wellOverMark } from '@/domain/costing/budget-overrun-events'

test.each([
  ['just passes its budget', 20_000, 19_000, 21_500, ['overrun']],
  ['is well over later', 20_000, 21_500, 22_500, ['well_over']],
  ['jumps well over', 20_000, 19_000, 23_000, ['overrun', 'well_over']],
  ['reaches the mark to the cent', 100.1, 100.1, 1100.1, ['overrun', 'well_over']],
  ['was over before', 20_000, 20_500, 20_600, []],
  ['has no budget', 0, 0, 50_000, []],
  ['is a credit', -3000, -3000, 50_000, []],
])('a line that %s', (_, estimated, previousActual, actual, expected) => {
  const line = { id: 'line', project_id: 'job', trade: 'Framing' }
  const events = budgetOverrunEvents('line', { line, estimated, previousActual, actual })
  expect(events.map((event) => event.type)).toEqual(expected.map((name) => `project.budget.${name}`))
  expect(events.map((event) => event.idempotencyKey)).toEqual(expected.map((name) => `budget_${name}:line`))
})

test('says by how much', () => {
  const line = { id: 'line', project_id: 'job' }
  const [event] = budgetOverrunEvents('line', { line, estimated: 20_000, previousActual: 0, actual: 21_500 })
  expect(event?.payload).toEqual({
    project_id: 'job',
    budget_line_id: 'line',
    trade: null,
    estimated_cost: 20_000,
    actual_cost: 21_500,
    overrun: 1500,
  })
})

test.each([
  [5000, 1000],
  [50_000, 5000],
  [-3000, 1000],
])('a budget of %d is well over by %d', (budget, mark) => expect(wellOverMark(budget)).toBe(mark))
