import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { type RfiDueLine, rfiDueLine } from './rfi-due-line'
import {
  allowedRfiActions,
  nextRfiNumber,
  planRfiTransition,
  rfiDueState,
  rfiOutcomeHref,
  rfiResponseThread,
  variationPrefillFromRfi,
} from './rfi-rules'

beforeEach(() => void vi.useFakeTimers({ toFake: ['Date'], now: new Date('2026-03-10T10:00:00+10:00') }))
afterEach(() => void vi.useRealTimers())

test.each([
  ['open', ['respond', 'close', 'void']],
  [' Responded ', ['respond', 'close', 'void', 'reopen']],
  ['closed', ['reopen']],
  ['void', ['reopen']],
  ['pending', ['respond', 'close', 'void']],
])('an RFI that is %s can %j', (status, actions) => expect(allowedRfiActions(status)).toEqual(actions))

const context = { nowIso: '2026-03-10T00:00:00.000Z', todayIso: '2026-03-10', userId: 'olive' }
const plan = (input: object, rfi: object = { status: 'open', rfi_number: 'RFI-004' }) =>
  planRfiTransition(rfi, input, context)

test.each([
  [{ action: 'cancel' }, { status: 'void' }, 400, 'Unknown action. Use one of: respond, close, void, reopen.'],
  [{ action: 'reopen' }, { rfi_number: 'RFI-004' }, 409, 'RFI-004 is already open.'],
  [{ action: 'respond' }, { status: 'void' }, 409, 'This RFI is withdrawn — reopen it first.'],
  [{ action: 'void' }, { status: 'closed' }, 409, 'This RFI is closed — reopen it first.'],
  [{ action: 'respond', response: ' ' }, {}, 400, 'Write the response before saving it.'],
  [{ action: 'respond', response: 'a'.repeat(20_001) }, {}, 400, 'That response is too long (20,000 characters max).'],
  [
    { action: 'close', outcome: 'toString' },
    {},
    400,
    'Pick what the answer means: no change, a variation, or a drawing revision.',
  ],
])('%j on %j is refused', (input, rfi, status, error) => {
  expect(plan(input, rfi)).toEqual({ ok: false, status, error })
})

test('an answer is recorded on the RFI and as a row, a day that is none as today', () => {
  const response = 'a'.repeat(20_000)
  const answer = { response, responded_by: 'b'.repeat(200), responded_date: '2026-03-10' }
  const input = { response: ` ${response} `, responded_by: 'b'.repeat(300), responded_date: '13/02/2026', note: 'No' }
  expect(plan({ action: 'respond', ...input })).toEqual({
    ok: true,
    action: 'respond',
    from: 'open',
    to: 'responded',
    patch: { status: 'responded', ...answer, updated_at: context.nowIso },
    response: answer,
  })
})

test('closing says what the answer means, and reopening takes it back', () => {
  expect(plan({ action: 'close', outcome: 'variation', note: ' ' })).toMatchObject({
    patch: { status: 'closed', closed_by: 'olive', close_outcome: 'variation', close_note: null },
    response: null,
  })
  expect(plan({ action: 'reopen', note: 'c'.repeat(25_000) }, { status: 'closed' })).toMatchObject({
    patch: {
      status: 'open',
      closed_at: null,
      closed_by: null,
      close_outcome: null,
      close_note: 'c'.repeat(20_000),
      reopened_at: context.nowIso,
    },
  })
})

test.each([
  [['A', 'B'], 'B ', ['A', 'B']],
  [['A', ' '], 'C', ['A', 'C (on the RFI)']],
  [[], 'C', ['C (on the RFI)']],
  [['A'], null, ['A']],
])('answers %j and %j on the RFI itself are a thread of %j', (answers, response, thread) => {
  const entries = rfiResponseThread(
    answers.map((text, at) => ({ id: String(at), response: text })),
    { response },
  )
  expect(entries.map((entry) => entry.response + (entry.legacy ? ' (on the RFI)' : ''))).toEqual(thread)
})

test.each([
  [[], 'RFI-001'],
  [['RFI-009', null, 'Site 12 '], 'RFI-013'],
  [['RFI-999'], 'RFI-1000'],
  [['RFI-A'], 'RFI-001'],
  [null, 'RFI-001'],
])('after %j comes %s', (numbers, next) => expect(nextRfiNumber(numbers)).toBe(next))

const raised = { status: 'open', raised_date: '2025-03-01', response_required_by: null }

test.each([
  ['2025-03-08', { overdue: false, dueSoon: true, daysLeft: 3 }],
  ['2025-03-11', { overdue: false, dueSoon: true, daysLeft: 0 }],
  ['2025-03-12', { overdue: true, dueSoon: false, daysOverdue: 1, daysLeft: null }],
])('without a day for the answer it is due ten days after it was raised: %s', (today, state) => {
  expect(rfiDueState(raised, today)).toMatchObject({ dueIso: '2025-03-11', fromFallback: true, ...state })
  expect(rfiDueState({ ...raised, status: 'responded' }, today)).toMatchObject({
    dueIso: '2025-03-11',
    overdue: false,
    dueSoon: false,
  })
})

const day = (date: string) => `2026-03-${date}`

test.each<[object, RfiDueLine | null]>([
  [{ response_required_by: day('13') }, { text: 'due 13 Mar · in 3d', color: 'warningFg' }],
  [{ response_required_by: day('14') }, { text: 'due 14 Mar', color: 'textFaint' }],
  [{ response_required_by: day('10') }, { text: 'due 10 Mar · today', color: 'warningFg' }],
  [{ response_required_by: day('08') }, { text: '2d overdue', color: 'dangerFg' }],
  [{ raised_date: '2026-02-28' }, expect.objectContaining({ text: expect.stringContaining('(10 days from raised)') })],
  [{}, null],
  [{ status: 'responded' }, { text: 'answered', color: 'textFaint' }],
  [
    { status: 'closed', close_outcome: 'no_change' },
    { text: 'No change needed', color: 'textFaint' },
  ],
  [
    { status: 'closed', close_outcome: 'constructor' },
    { text: 'closed', color: 'textFaint' },
  ],
  [{ status: 'void' }, { text: 'withdrawn', color: 'textFaint' }],
])('on 10 March %j reads %j', (rfi, line) => {
  expect(rfiDueLine({ status: 'open', ...rfi } as never, day('10'))).toEqual(line)
})

test('a close leads on to the variation or the drawing that it asks for', () => {
  const rfi = { id: 'r 1', linked_drawing_id: '', linked_drawing_ids: ['d/1'] }
  expect(['no_change', 'variation', 'drawing_revision'].map((outcome) => rfiOutcomeHref('job', rfi, outcome))).toEqual([
    null,
    '/projects/job/variations?from_rfi=r%201',
    '/projects/job/drawings?drawing=d%2F1&revise=1',
  ])
  expect(variationPrefillFromRfi({ id: 'r1', subject: 'Beam', description: 'Which?', response: '200UB' })).toEqual({
    title: 'From Beam',
    description: 'Question: Which?\n\nAnswer: 200UB',
    linked_rfi_id: 'r1',
    reason: 'drawing_discrepancy',
  })
  expect(variationPrefillFromRfi({ id: 'r1' })).toMatchObject({ title: 'From RFI', description: '' })
})
