import { expect, test } from 'vitest'
import { decodeEntities, decodeEntitiesIn, encodeMarkerAttr, MODEL_PROSE_KEYS } from '@/domain/shared/text-entities'

test.each([
  ['Fit &amp; finish', 'Fit & finish'],
  ['&amp;amp;amp;lt;', '<'],
  ['&amp;amp;amp;amp;amp;lt;', '&lt;'],
  ['&#38; &#x26; &#X26;', '& & &'],
  ['&#0; &#x110000; &#xD800; &#00000038;', '&#0; &#x110000; &#xD800; &#00000038;'],
  ['&AMP;', '&AMP;'],
  ['Doors &amp hardware', 'Doors & hardware'],
  ['5 &lt 6, 5 &lt6', '5 < 6, 5 &lt6'],
  ['/search?a=1&lt=2&amp2', '/search?a=1&lt=2&amp2'],
  ['ends in &gt', 'ends in >'],
  [null, ''],
  [undefined, ''],
  [5, '5'],
])('%s reads %s', (written, read) => {
  expect(decodeEntities(written)).toBe(read)
})

test('only prose is decoded in a record, at every depth', () => {
  const due = new Date(0)
  const plan = { title: 'A &amp; B', id: 'A &amp; B', steps: [{ name: '&lt;1 m', due, count: 2, notes: ['&amp;'] }] }
  expect(decodeEntitiesIn(plan, MODEL_PROSE_KEYS)).toEqual({
    title: 'A & B',
    id: 'A &amp; B',
    steps: [{ name: '<1 m', due, count: 2, notes: ['&amp;'] }],
  })
  expect(plan.title).toBe('A &amp; B')
})

test('an attribute is encoded once', () => {
  expect(encodeMarkerAttr(`2" <pipe> & O'Brien`)).toBe(`2&quot; &lt;pipe&gt; &amp; O'Brien`)
  expect(encodeMarkerAttr('2&quot; pipe')).toBe('2&quot; pipe')
})
