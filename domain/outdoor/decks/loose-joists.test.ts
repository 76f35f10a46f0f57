import { expect, test } from 'vitest'
import type { ZoneBrief } from '@/domain/outdoor/decks/deck-brief'
import { designDeck } from '@/domain/outdoor/decks/design-deck'
import { looseJoists } from '@/domain/outdoor/decks/loose-joists'

test.each<[string, ZoneBrief, string[]]>([
  ['a plain deck', { width: 2400 }, []],
  ['a chamfer where a bearer in the middle holds them too', { width: 3600, chamfer: { x1z1: 900 } }, []],
  ['a chamfer past the end of the only bearer', { width: 2400, chamfer: { x1z1: 900 } }, ['2 joists']],
  ['an arc, which gets bearers of its own', { width: 2400, arc: { edge: 'front', rise: 600 } }, []],
  ['an opening with headers', { width: 3600, cutOuts: [{ x: 1000, z: 900, length: 900, width: 700 }] }, []],
  ['a strip too narrow for a bearer', { width: 1200, cutOuts: [{ x: 320, z: 700, length: 600, width: 500 }] }, ['3 joists']], // biome-ignore format: a row
])('joists on a single support: %s', (_, zone, loose) => {
  const design = designDeck({ height: 900, zones: [{ length: 4800, ...zone }] })
  expect(looseJoists(design).map((text) => /^Zone A: (\d+ joists?) /.exec(text)?.[1])).toEqual(loose)
})

test('battens beside an opening, of which one end hangs out', () => {
  // Pedestals stand at 60, 1020, 1980 and 2940
  const beside = (z: number) =>
    designDeck({
      foundation: 'pedestals',
      zones: [{ width: 3000, cutOuts: [{ x: 1000, z, length: 900, width: 500 }] }],
    })
  expect(looseJoists(beside(900))).toEqual([expect.stringMatching(/^Zone A: 2 battens /)])
  expect(looseJoists(beside(1200))).toEqual([])
})
