/*
 * Checks the planning of drawing changes, which returns either a patch for the row or a refusal
 * and writes nothing itself. The clock comes in through a fixed context, and a patch is spread
 * over the drawing to read its history as it would be after the write.
 */
import { expect, test } from 'vitest'
import {
  drawingRevisionHistory,
  planDrawingRevision,
  planDrawingStatus,
  suggestNextRevision,
} from './drawing-revisions'

// Digits keep their width, so 09 becomes 10, and 99 grows to 100. In AZ the Z wraps to A and
// carries, giving BA. Mixed case comes back in lower case, and more than two letters count as a
// word with no successor.
test.each([
  ['', 'Rev A'],
  ['Rev 3', 'Rev 4'],
  ['P09', 'P10'],
  ['C99', 'C100'],
  ['Rev B2', 'Rev B3'],
  ['Rev A', 'Rev B'],
  ['Rev Z', 'Rev AA'],
  ['Rev AZ', 'Rev BA'],
  ['ZZ', 'AAA'],
  ['rev b', 'rev c'],
  ['Rev Ab', 'Rev ac'],
  ['Revision', ''],
  ['—', ''],
])('after %j comes %j', (label, next) => expect(suggestNextRevision(label)).toBe(next))

const context = { nowIso: '2026-03-10T00:00:00.000Z', todayIso: '2026-03-10' }
const drawing = {
  id: 'd1',
  status: 'for_construction',
  current_revision: 'Rev C',
  issue_date: '2026-01-05',
  file_url: 'c.pdf',
  previous_revisions: [{ revision: 'Rev B', url: 'b.pdf' }, 'broken'],
}

test('a new revision puts the current one among those before it', () => {
  const planned = planDrawingRevision(drawing, { revision: ' Rev  D ', file: { path: 'd.pdf' } }, context)
  if (!planned.ok) throw new Error(planned.error)
  expect(planned.patch).toMatchObject({ current_revision: 'Rev D', issue_date: '2026-03-10', file_url: 'd.pdf' })
  // Revisions are stored oldest first and read newest first. The entry "broken" is no record and
  // is dropped.
  expect(drawingRevisionHistory({ ...drawing, ...planned.patch })).toMatchObject([
    { revision: 'Rev D', current: true },
    {
      revision: 'Rev C',
      url: 'c.pdf',
      was_status: 'for_construction',
      superseded_by_revision: 'Rev D',
      current: false,
    },
    { revision: 'Rev B', url: 'b.pdf', current: false },
  ])
  // A drawing with no revision, file or issue date has nothing to supersede, so the list stays
  // empty.
  const first = planDrawingRevision({ id: 'd2' }, { revision: 'A'.repeat(50) }, context)
  expect(first).toMatchObject({ patch: { current_revision: 'A'.repeat(40), previous_revisions: [] } })
})

// Labels are compared without regard to case or repeated spaces, so "rev  b" collides with the
// earlier Rev B. Bad input gives 400, a clash with the drawing's state 409.
test.each([
  [{}, { revision: ' ' }, 400, 'Give the new revision a label, e.g. Rev B.'],
  [
    { status: 'superseded' },
    { revision: 'Rev D' },
    409,
    'This drawing is superseded. Restore it before issuing a new revision.',
  ],
  [{}, { revision: 'rev  b' }, 409, 'rev b is already on this drawing. Use the next revision label.'],
  [
    {},
    { revision: 'Rev D', status: 'superseded' },
    400,
    'A new revision is issued for construction, for approval, as built or for information.',
  ],
])('on a drawing with %j, %j is refused', (now, input, status, error) => {
  expect(planDrawingRevision({ ...drawing, ...now }, input, context)).toEqual({ ok: false, status, error })
})

test('a drawing is superseded by another one, and restored', () => {
  const by = (superseded_by_id: string, status = 'superseded') =>
    planDrawingStatus(drawing, { status, superseded_by_id }, context)
  expect(by('d2')).toMatchObject({ patch: { status: 'superseded', superseded_by_id: 'd2' } })
  // Any status but superseded clears the link to the replacing drawing, even when the input names
  // one.
  expect(by('d2', 'as_built')).toMatchObject({ patch: { status: 'as_built', superseded_by_id: null } })
  expect(by('d1')).toMatchObject({ status: 400, error: 'A drawing cannot supersede itself.' })
  expect(by('', 'lost')).toMatchObject({ status: 400, error: 'Unknown drawing status.' })
})
