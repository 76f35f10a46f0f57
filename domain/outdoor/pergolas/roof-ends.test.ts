import { expect, test } from 'vitest'
import { designPergola } from '@/domain/outdoor/pergolas/pergola-designer'
import type { PergolaBrief } from '@/domain/outdoor/pergolas/pergola-record'

const GABLE: PergolaBrief = { form: 'gable', length: 6000, projection: 4200, site: { windClass: 'N3' } }

test.each<[string, PergolaBrief, string[]]>([
  ['ends with its posts', { mount: 'freestanding', overhang: { front: 0 } }, []],
  [
    'runs on past both ends',
    { mount: 'freestanding', overhang: { front: 900 } },
    ['P1, P3, P4, P6 (11.31 kN up, 7.90 allowed)'],
  ],
  [
    'runs on past the end away from the house',
    { mount: 'wall', overhang: { front: 900 } },
    ['P2, P4 (11.27 kN up, 7.90 allowed)'],
  ],
  [
    'runs on past the only posts before a house',
    { mount: 'wall', projection: 2600, overhang: { front: 900 } },
    ['P1, P2 (12.32 kN up, 7.90 allowed)'],
  ],
  ['runs on a little past both ends', { mount: 'freestanding', overhang: { front: 300 } }, []],
  [
    'presses more on a slab, whose bearing nobody knows',
    { form: 'flat', mount: 'wall', length: 4200, posts: 2, overhang: { sides: 300 }, site: { base: 'slab' } },
    [],
  ],
  ['is hipped, and counts its eaves', { form: 'hip', mount: 'freestanding', overhang: { sides: 600 } }, []],
])('footings under a roof that %s', (_, brief, posts) => {
  const told = designPergola({ ...GABLE, ...brief }).engineer.filter((text) => text.startsWith('The roof reaches'))
  expect(told).toEqual(posts.map((names) => expect.stringContaining(`: ${names}.`)))
})
