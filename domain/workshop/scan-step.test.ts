import { expect, test } from 'vitest'
import { scansToCome, stepOfScan } from './scan-step'

const stages = [
  { stage: 'machining', state: 'in_progress' },
  { stage: 'assembly', state: 'not_started' },
  { stage: 'finishing', state: 'done' },
  { stage: 'qa', state: 'blocked' },
]

test.each([
  ['a part is cut while machining runs', 'cut', false, null],
  ['the unit is at the saw', 'cut', true, null],
  ['the unit is machined', 'machined', true, 'machining done'],
  ['the first cabinet is put together', 'assembled', false, 'assembly start'],
  ['the unit is put together', 'assembled', true, 'assembly start, done'],
  ['it was sprayed before', 'sprayed', true, null],
  ['QA is held up', 'qa_passed', true, null],
  ['it was packed', 'packed', true, null],
])('%s', (_, action, isWholeUnit, expected) => {
  const step = stepOfScan(action, isWholeUnit, stages)
  expect(step && `${step.stage} ${step.actions.join(', ')}`).toBe(expected)
})

test.each([
  ['a part', ['cut', 'edged', 'machined'], false, ['cut'], 'edged machined'],
  ['a cabinet whose finishing is done', ['assembled', 'sprayed'], false, [], 'assembled'],
  ['the unit', ['machined', 'assembled', 'sprayed', 'packed'], true, ['machined'], 'machined assembled packed'],
  ['a packed unit', ['sprayed', 'packed'], true, ['packed'], ''],
] as const)('what is done isn’t offered on %s', (_, scans, isWholeUnit, recorded, expected) => {
  expect(scansToCome(scans, isWholeUnit, stages, recorded).join(' ')).toBe(expected)
})
