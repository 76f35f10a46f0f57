import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { dueLine, newDefect, photoPhase } from './defects-model'

beforeEach(() => {
  vi.useFakeTimers({ toFake: ['Date'], now: new Date('2026-03-10T10:00:00+10:00') })
})
afterEach(() => {
  vi.useRealTimers()
})

test.each([
  ['open', '2026-03-09', { text: 'fix by 9 Mar · 1d late', late: true }],
  ['rectified', '2026-03-10', { text: 'fix by 10 Mar', late: false }],
  ['assigned', null, null],
  ['verified', '2026-03-01', null],
])('a defect that is %s and due on %s', (status, rectification_due_date, line) => {
  expect(dueLine({ status, rectification_due_date })).toEqual(line)
})

test('only what was filled in is sent', () => {
  const form = { description: ' Chipped edge ', location: ' ', trade: ' Joinery ', severity: null }
  expect(newDefect(form)).toEqual({ description: 'Chipped edge', trade: 'Joinery' })
})

test('photos show the damage until it is mended', () => {
  const phases = ['open', 'assigned', 'rectified', 'verified', 'closed', 'unknown'].map((status) =>
    photoPhase({ status }),
  )
  expect(phases).toEqual(['before', 'before', 'after', 'after', 'after', 'after'])
})
