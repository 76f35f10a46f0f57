import { expect, test } from 'vitest'
import { designPergola } from '@/domain/outdoor/pergolas/pergola-designer'
import { pergolaGaps } from '@/domain/outdoor/pergolas/pergola-gaps'

test.each([
  [2700, []],
  [2400, ['Headroom: the lowest beam leaves 1813 mm under it, 2000 needed']],
])('a flat roof that hangs on an eave %d mm high', (eaveHeight, gaps) => {
  const design = designPergola({ mount: 'fascia', length: 5000, projection: 3600, host: { eaveHeight } })
  expect(pergolaGaps(design)).toEqual(gaps.map((gap) => expect.stringContaining(gap)))
})
