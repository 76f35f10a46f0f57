import { expect, test } from 'vitest'
import { DEFAULT_SHEET_STYLE, pageFor } from '@/domain/drawing/sheet-style'
import { type StripIdentity, stripIdentity } from '@/domain/drawing/strip-identity'

const EMPTY: StripIdentity = { fields: [], meta: [], subject: 'Vanity', project: 'Rosewood', revisions: [] }
const REVISIONS = ['A', 'B', 'C'].map((rev) => ({ rev, date: `1${rev}`, note: `Note ${rev}`, source: 'RFI 4' }))

/** Texts from the top of the strip downward. */
const textsOf = (input: StripIdentity) =>
  stripIdentity(input)
    .svg.flatMap((part) => {
      const match = /^<text x="([^"]+)" y="([^"]+)".*>([^<]*)<\/text>$/.exec(part)
      return match ? [{ x: Number(match[1]), y: Number(match[2]), text: match[3] }] : []
    })
    .sort((a, b) => a.y - b.y || a.x - b.x)
    .map(({ text }) => text)

test('a strip without revisions is a first issue', () => {
  expect(textsOf(EMPTY)).toEqual(['REVISIONS', '–  first issue', 'PROJECT', 'Rosewood', 'UNIT / PLAN', 'Vanity'])
})

test('the last two revisions are shown, the newest lowest, and the others counted', () => {
  expect(textsOf({ ...EMPTY, revisions: REVISIONS }).slice(0, 7)).toEqual([
    'REVISIONS  (+1 EARLIER)',
    'B',
    '1B',
    'Note B (RFI 4)',
    'C',
    '1C',
    'Note C (RFI 4)',
  ])
})

test('everything in a full strip stands in its order, and what is left begins above it', () => {
  const full: StripIdentity = {
    ...EMPTY,
    page: pageFor({ ...DEFAULT_SHEET_STYLE, practiceName: ' Marsh Joinery ', practiceLine: 'Lic. 7' }),
    signOff: 'Approved',
    fields: [
      { label: 'Drawing', value: 'JU-004-03-and-some-more-text', red: true },
      { label: 'Scale', value: '1:20' },
      { label: 'Sheet', value: '3 of 9' },
    ],
    meta: [
      [
        { label: 'Drawn', value: 'AM' },
        { label: 'Checked', value: ' ' },
      ],
    ],
    revisions: [{ rev: 'A', date: '3 Mar', note: 'A long note that needs more than a single line of the strip' }],
    wrapRevisionNotes: true,
  }
  // biome-ignore format: a table reads better in lines of several words.
  expect(textsOf(full).slice(3)).toEqual([
    'A long note that needs more than a single line of the', 'strip',
    'PROJECT', 'Rosewood', 'UNIT / PLAN', 'Vanity',
    'DRAWN', 'AM', 'CHECKED',
    'DRAWING', 'SCALE', 'JU-004-03-and-some-m…', '1:20', 'SHEET', '3 of 9',
    'APPROVED', 'SIGNED', 'PRINT', 'DATE',
    'MARSH JOINERY', 'Lic. 7',
  ])
  expect(stripIdentity(full).top).toBeLessThan(stripIdentity(EMPTY).top)
})
