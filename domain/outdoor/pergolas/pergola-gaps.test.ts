import { expect, test } from 'vitest'
import { designPergola } from '@/domain/outdoor/pergolas/pergola-designer'
import { pergolaGaps } from '@/domain/outdoor/pergolas/pergola-gaps'
import type { PergolaBrief } from '@/domain/outdoor/pergolas/pergola-record'

const GABLE: PergolaBrief = { form: 'gable', length: 6000, projection: 4200, site: { windClass: 'N3' } }

test.each<[string, PergolaBrief, string[]]>([
  ['ends with its posts', { mount: 'freestanding', overhang: { front: 0 } }, []],
  ['runs on past both ends', { mount: 'freestanding', overhang: { front: 900 } }, ['P1', 'P3', 'P4', 'P6']],
  ['runs on past the end away from the house', { mount: 'wall', overhang: { front: 900 } }, ['P2', 'P4']],
  [
    'runs on past the only posts before a house',
    { mount: 'wall', projection: 2600, overhang: { front: 900 } },
    ['P1', 'P2'],
  ],
  ['runs on past its second posts, and the first hold more of it', { mount: 'wall', overhang: { front: 450 } }, []],
  [
    'presses more on a slab, whose bearing nobody knows',
    { form: 'flat', mount: 'wall', length: 4200, posts: 2, overhang: { sides: 300 }, site: { base: 'slab' } },
    [],
  ],
  ['is hipped, and counts its eaves', { form: 'hip', mount: 'freestanding', overhang: { sides: 600 } }, []],
])('a roof that %s', (_, brief, posts) => {
  const [gap = '', ...others] = pergolaGaps(designPergola({ ...GABLE, ...brief }))
  expect([...gap.matchAll(/(P\d+) \(/g)].map(([, post]) => post)).toEqual(posts)
  expect(others).toEqual([])
})

test.each([
  [2700, []],
  [2400, ['Headroom: the lowest beam leaves 1813 mm under it, 2000 needed']],
])('a flat roof that hangs on an eave %d mm high', (eaveHeight, gaps) => {
  const design = designPergola({ mount: 'fascia', length: 5000, projection: 3600, host: { eaveHeight } })
  expect(pergolaGaps(design)).toEqual(gaps.map((gap) => expect.stringContaining(gap)))
})
