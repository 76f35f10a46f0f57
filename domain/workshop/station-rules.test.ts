import { expect, it } from 'vitest'
import { currentStage, isOverdue, percentSplit, stationAction } from './station-rules'

it.each([
  ['equal thirds', [1, 1, 1], [34, 33, 33]],
  ['two of three', [2, 1], [67, 33]],
  ['seven alike', [1, 1, 1, 1, 1, 1, 1], [15, 15, 14, 14, 14, 14, 14]],
  ['57 of 100, which is a hair less to the machine', [57, 43], [57, 43]],
  ['nothing of one', [1, 0], [100]],
  ['nothing at all', [0, 0], []],
  ['no items', [], []],
])('a shift is split into whole percents: %s', (_, weights, percents) => {
  const items = weights.map((weight, at) => ({ key: String(at), weight }))
  expect(percentSplit(items).map(({ percent }) => percent)).toEqual(percents)
})

it.each([
  ['2026-03-10', 'qa', false],
  ['2026-03-09', 'ready_to_dispatch', true],
  ['2026-03-09', 'dispatched', false],
  [null, 'qa', false],
])('due %s and %s: late is %s', (due_date, production_status, late) =>
  expect(isOverdue({ due_date, production_status }, '2026-03-10')).toBe(late),
)

it('a unit is at its first stage that is open', () => {
  const done = { stage: 'machining', state: 'done' }
  const open = { stage: 'finishing', state: 'blocked' }
  expect(currentStage({ stages: [done, { stage: 'assembly', state: 'skipped' }, open] })).toBe(open)
  expect([currentStage({ stages: [done] }), currentStage({})]).toEqual([null, null])
})

it('a station records by its operation, and a word that no operation is records nothing', () => {
  expect([stationAction('qa-pack'), stationAction('constructor'), stationAction(null)]).toEqual([
    'qa_passed',
    null,
    null,
  ])
})
