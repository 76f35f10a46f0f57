import { describe, expect, test } from 'vitest'
import type { DeckBrief } from '@/domain/outdoor/decks/deck-brief'
import type { BearerLine, DeckZone } from '@/domain/outdoor/decks/deck-record'
import { completeDeck, designDeck } from '@/domain/outdoor/decks/design-deck'
import { deckMember, unframedDeck } from '@/tests/decks'

const lines = [60, 1500, 2900].map(
  (u): BearerLine => ({ u, posts: [100, 1500, 2900], spans: [1400, 1400], flw: 1400, continuous: false }),
)
const standing = (height: number, zone: Partial<DeckZone> = {}, brief: DeckBrief = {}) =>
  completeDeck(unframedDeck({ height, mount: 'freestanding', ...brief }, { bearerLines: lines, ...zone }))

test('tall posts are braced both ways', () => {
  const { bracing, pieces, fasteners } = standing(1824) // posts of 1400
  expect(bracing).toMatchObject({ kind: 'braces', braces: 10 })
  const braces = pieces.filter(({ kind }) => kind === 'brace')
  expect(braces.map(({ key }) => key)).toEqual([1, 2, 3, 4, 5, 6].map((number) => `A-BR${number}`))
  expect(braces[1]).toMatchObject({ a: [2900, 225, 60], b: [1500, 1265, 60] })
  expect(fasteners.find(({ spec }) => spec.startsWith('M12 cup-head bolt'))?.qty).toBe(20)
  expect(standing(1774).bracing.kind).toBe('none')
})

test('a brace also runs to the bearer end that rests on the wall; a line without posts has none', () => {
  const onWall = lines.map((line) => ({ ...line, posts: [100, 2900], spans: [2800], wall: [100] }))
  const { pieces } = standing(1824, { bearerLines: onWall })
  expect(pieces.find(({ key }) => key === 'A-BR1')).toMatchObject({ a: [100, 225, 60], b: [2900, 1265, 60] })
  expect(pieces.find(({ key }) => key === 'A-BR2')).toMatchObject({ a: [2900, 225, 60], b: [100, 1265, 60] })
  const broken = standing(1824, { bearerLines: [...lines, { ...(lines[0] as BearerLine), posts: [], ranges: [] }] })
  expect(broken.pieces.filter(({ kind }) => kind === 'brace')).toHaveLength(6)
})

test.each([
  [1200, 4],
  [900, 0],
])('a deck of 4500 on the house at %d has %d straps', (height, straps) => {
  const host = { wall: 'timber-frame' }
  expect(designDeck({ height, width: 4500, host }).bracing.straps).toBe(straps)
})

describe('connectors', () => {
  const steel = { joistSection: deckMember('bx-b150-16') }
  test.each<[string, DeckBrief, Partial<DeckZone>, string[]]>([
    [
      'timber',
      {},
      {},
      [
        '6 Triple grip (multigrip) with 35×3.15 galvanised nails',
        '9 Galvanised post stirrup 90 (cast in, 75 clear)',
        '18 M12 galvanised bolt with nut and washers (post to bearer)',
      ],
    ],
    ['flush timber', {}, { flush: true }, ['12 Joist hanger 45×140 (flush framing)']],
    [
      'steel',
      { subframe: 'steel' },
      steel,
      [
        '6 Boxspan joist-to-bearer bracket with 12-14×20 hex tek screws',
        '9 SHS post cap and base plate with 4 × M12 chemical anchors',
      ],
    ],
    [
      'adjustable stumps',
      { foundation: 'adjustable' },
      {},
      ['9 Adjustable stump head and cast-in base (Uni-Pier type)'],
    ],
    ['low posts', { height: 500 }, {}, ['9 Galvanised bearer saddle cast into the pier (45 wide, 75 clear)']],
    ['blocks', { foundation: 'blocks' }, { blocks: true }, ['9 Precast concrete deck block 400×400']],
  ])('of %s', (_, brief, zone, expected) => {
    const bought = standing(900, zone, brief).fasteners.map(({ qty, spec }) => `${qty} ${spec}`)
    expect(bought).toEqual(expect.arrayContaining(expected))
  })
})
