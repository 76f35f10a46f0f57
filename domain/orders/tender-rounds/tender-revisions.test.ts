import { expect, test } from 'vitest'
import {
  currentRevision,
  defaultRevisionNote,
  describeRevisionChanges,
  quoteRevisionStatus,
  summariseTenderRevision,
} from '@/domain/orders/tender-rounds/tender-revisions'

test.each([
  [{ revision: null, revisions: [] }, 1],
  [{ revision: 2, revisions: [null, { revision: 3 }, { revision: 'x' }] }, 3],
  [{ revision: 4, revisions: 'none' }, 4],
])('the revision in force of %j is %i', (send, revision) => {
  expect(currentRevision(send)).toBe(revision)
})

const REVISIONS = [
  { revision: 3, at: '2026-03-08T00:00:00Z' },
  { revision: 2, at: '2026-03-04T00:00:00Z' },
]

test.each([
  ['between two revisions', { revision: 3, revisions: REVISIONS }, '2026-03-05T00:00:00Z', [2, 3, true]],
  ['before the first', { revision: 3, revisions: REVISIONS }, '2026-03-01T00:00:00Z', [1, 3, true]],
  ['as the last was sent', { revision: 3, revisions: REVISIONS }, '2026-03-08T00:00:00Z', [3, 3, false]],
  ['before an undated one', { revision: 3, revised_at: '2026-03-08' }, '2026-03-05', [2, 3, true]],
  ['as an undated one was sent', { revision: 3, revised_at: '2026-03-08' }, '2026-03-08', [3, 3, false]],
  ['at no known time', { revision: 3, revisions: REVISIONS }, 'soon', null],
])('a price given %s', (_, send, pricedAt, expected) => {
  const status = quoteRevisionStatus(send, pricedAt)
  expect(status && [status.priced_on, status.current, status.stale]).toEqual(expected)
})

const PACKAGE = {
  scope: 'Rough-in\r\n\r\nFit  off\nTest',
  plan_set_id: 'plans-a',
  plan_set_label: 'Set A',
  attachments: [
    { document_id: 'plans-a', name: 'Set A' },
    { document_id: 'soil', name: ' Soil report ' },
  ],
  due_date: '2026-03-12',
}

test('nothing has changed when lines only moved, or no new date was given', () => {
  const { due_date: _, ...undated } = PACKAGE
  const same = summariseTenderRevision(PACKAGE, { ...undated, scope: 'Test\n Rough-in \nFit off', plan_set_label: 'A' })
  expect(same).toMatchObject({ any: false, scope_summary: null, plan_set: null, due_date: null })
  expect(describeRevisionChanges(same)).toEqual([])
  expect(defaultRevisionNote(same)).toBe(
    'We are re-issuing the tender for this package. Please review the scope and attachments and confirm your price still stands, or send a revised quote.',
  )
})

test('what changed is told as lines and as a note', () => {
  const changes = summariseTenderRevision(PACKAGE, {
    scope: `Rough-in\nRough-in\nTest${'\nPoint'.repeat(24)}`,
    plan_set_id: 'plans-b',
    plan_set_label: 'Set B',
    attachments: [{ document_id: 'plans-b' }, { document_id: 'survey', name: ' ' }],
    due_date: null,
  })
  expect(changes.scope_lines_added).toHaveLength(20)
  expect(describeRevisionChanges(changes)).toEqual([
    'Drawings: now Set B (was Set A)',
    'Scope of works: 25 lines added, 1 removed',
    'Attachments added: survey',
    'Attachments removed: Soil report',
    'Quotes due: now open (was 2026-03-12)',
  ])
  expect(defaultRevisionNote(changes, 'Plumbing')).toBe(
    'We have updated the drawings, the scope of works, the attachments and the quotes-due date for the Plumbing package. Please price from this revision — if you have already quoted, confirm your price still stands or send a revised quote.',
  )
})

test('drawings that come or go', () => {
  const without = { ...PACKAGE, plan_set_id: null, plan_set_label: null }
  expect(describeRevisionChanges(summariseTenderRevision(PACKAGE, without))).toEqual(['Drawings: Set A removed'])
  const added = summariseTenderRevision(without, { ...PACKAGE, plan_set_label: null })
  expect(describeRevisionChanges(added)).toEqual(['Drawings: now plans-a'])
  expect(defaultRevisionNote(added)).toMatch(/^We have updated the drawings for this package\./)
})
