import { expect, test } from 'vitest'
import { balRank, DECK_BOARDS, DEFAULT_BOARD, deckBoard } from '@/domain/outdoor/decks/deck-boards'

const keysWhere = (fits: (board: (typeof DECK_BOARDS)[number]) => unknown) =>
  DECK_BOARDS.filter(fits).map((board) => board.key)

test('every board has a name and a key of its own, and stock lengths from short to long', () => {
  expect(DECK_BOARDS).toHaveLength(38)
  expect(new Set(DECK_BOARDS.flatMap(({ key, label }) => [key, label.toLowerCase()])).size).toBe(76)
  for (const { stock } of DECK_BOARDS) expect(stock).toEqual([...stock].sort((one, other) => one - other))
})

test('a hardwood board is built from its species and size', () => {
  expect(deckBoard('merbau-90')).toEqual({
    key: 'merbau-90',
    label: 'Merbau 90×19',
    kind: 'hardwood',
    width: 90,
    thickness: 19,
    gap: 5,
    maxSpan: 500,
    maxSpanDiagonal: 350,
    maxSpanStair: 400,
    stock: [1800, 2100, 2400, 2700, 3000, 3300, 3600, 3900, 4200, 4500, 4800, 5100, 5400],
    random: true,
    fixings: ['face-screw', 'face-nail', 'hidden-clip'],
    buttJoin: 'single',
    kgPerM: 1.47,
    bal: 'BAL-29',
    balNote:
      'Tannin bleeds for 6–12 weeks — protect paving and render below; imported, ' +
      'Illegal Logging Prohibition Act due diligence',
    durability: 1,
    clearance: 150,
    oiled: true,
    material: 'deck-hardwood-red',
    bookAs: 'Merbau decking 90x19',
    source: 'WoodSolutions species page; TQ TDS 4 Table 5 (19 mm HW 500 crs); WS TDG 21 gaps',
  })
})

test.each([
  ['spotted-gum-86', { gap: 4, kgPerM: 1.62 }],
  ['silvertop-ash-86', { gap: 5 }],
  ['grey-ironbark-86', { gap: 4, kgPerM: 1.81 }],
  ['jarrah-135', { gap: 5, kgPerM: 2.1 }],
  ['spotted-gum-140x25', { maxSpan: 650, maxSpanDiagonal: 450, bookAs: 'Spotted gum decking 140x25' }],
])('%s has %j', (key, fields) => {
  expect(deckBoard(key)).toMatchObject(fields)
})

test('only some boards are sold by the metre, refuse joins, or close their gaps', () => {
  expect(keysWhere((board) => board.random)).toEqual(keysWhere((board) => board.kind === 'hardwood'))
  expect(keysWhere((board) => board.buttJoin === 'none')).toEqual(['ekodeck-designer', 'ekodeck-classic'])
  expect(keysWhere((board) => board.buttJoin === 'joiner')).toEqual(['decodeck-134', 'decodeck-94'])
  expect(keysWhere((board) => board.balClosed)).toEqual(['decodeck-134', 'decodeck-94'])
})

test.each([
  [' Spotted-Gum-86 ', DEFAULT_BOARD],
  ['spotted gum 86×19', DEFAULT_BOARD],
  ['spotted gum 86x19', undefined],
  ['', undefined],
  [undefined, undefined],
  [86, undefined],
  ['constructor', undefined],
])('%j names the board %s', (text, key) => {
  expect(deckBoard(text)?.key).toBe(key)
})

test.each([
  ['BAL-FZ', 5],
  ['BAL-12.5', 1],
  ['LOW', 0],
  [undefined, 0],
  ['BAL-99', 0],
])('the bushfire level %s ranks %i', (level, rank) => {
  expect(balRank(level)).toBe(rank)
})
