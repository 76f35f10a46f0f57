import { expect, test } from 'vitest'
import { type DeckBoard, deckBoard } from '@/domain/outdoor/decks/deck-boards'
import { type DeckBuild, type DeckExposure, deckDurability } from '@/domain/outdoor/decks/deck-durability'

function board(key: string): DeckBoard {
  const found = deckBoard(key)
  if (!found) throw new Error(`No board ${key}`)
  return found
}

const build = (given: Partial<DeckBuild> = {}): DeckBuild => ({
  board: board('pine-70x22'),
  subframe: 'pine',
  minFrameClearance: 300,
  minBoardClearance: 450,
  hasTimberFrame: true,
  ...given,
})
const STEEL: Partial<DeckBuild> = { subframe: 'steel', hasTimberFrame: false }

const INLAND_FRAME = 'Hot-dip galvanised connectors and bolts (AS 3566 Class 3 screws)'
const MARINE_FRAME = 'Hot-dip galvanised (AS/NZS 4680) or stainless connectors and bolts'
const MARINE_DECK = '316 stainless decking screws / clips'

test('a pine deck at a site that nobody described', () => {
  expect(deckDurability({}, build())).toEqual({
    category: 'C2',
    assumed: true,
    deckFixings: 'Class 4 galvanised or 304 stainless decking screws',
    frameFixings: INLAND_FRAME,
    treatment: 'H3 treated framing (AS 1604) above ground',
    notes: [
      'Distance to surf not given — corrosivity C2 (inland) assumed; a coastal site needs 316 stainless fixings.',
      `Corrosivity C2 (AS 4312 by distance to breaking surf): decking Class 4 galvanised or 304 stainless decking screws; framing ${INLAND_FRAME}.`,
      'Posts on galvanised stirrups with 75 mm clear above the concrete or paving (termite inspection zone); never embedded.',
      'Boards 10 mm off the house wall, frame 25 mm off brick (40 mm for low decks) — AS 3660.1 inspection gap.',
      'Seal every cut end with end-grain sealer; oil all four faces before laying where the board allows.',
    ],
    bushfire: null,
    balFail: null,
    closedGaps: false,
  })
})

test.each<[DeckExposure, string, string, string | RegExp]>([
  [{ distanceToSurf: 150 }, 'C5', MARINE_DECK, /^Stainless 316 .+ NCC HP 12\.3\)$/],
  [{ distanceToSurf: 500 }, 'C4', MARINE_DECK, MARINE_FRAME],
  [{ distanceToSurf: 5000 }, 'C3', '304 stainless decking screws (316 near pools)', INLAND_FRAME],
  [{ distanceToSurf: 20_000, pool: true }, 'C2', MARINE_DECK, MARINE_FRAME],
])('a hardwood deck at %j: %s', (site, category, deckFixings, frameFixings) => {
  const advice = deckDurability({ site }, build({ board: board('spotted-gum-86') }))
  expect(advice).toMatchObject({ category, assumed: false, deckFixings })
  expect(advice.frameFixings).toMatch(frameFixings)
  expect(advice.notes[0]?.startsWith('Pool-side:')).toBe(!!site.pool)
})

test('a low deck: timber needs more than steel does', () => {
  const low = { board: board('merbau-90'), minFrameClearance: 119.6, minBoardClearance: 130 }
  const timber = deckDurability({}, build(low))
  expect(timber.treatment).toMatch(/^H4 treated framing/)
  expect(timber.notes.slice(2, 5)).toEqual([
    'Lowest framing 120 mm above ground: within 150 mm the frame is in-ground durability (H4 / class 1) — WS TDG 21 §2.2.4.',
    expect.stringMatching(/^Boards 130 mm above ground at the lowest point — under 400 mm needs extra ventilation/),
    'Merbau 90×19 asks for 150 mm under the boards (ventilation) — the deck gives 130 at its lowest point.',
  ])
  expect(timber.notes.at(-1)).toMatch(/^Merbau 90×19: Tannin bleeds .+ due diligence\.$/)

  const steel = deckDurability({}, build({ ...low, ...STEEL }))
  expect(steel.treatment).toBe('Galvanised steel (Z450 Boxspan / HDG SHS)')
  expect(steel.notes).toEqual([...timber.notes.slice(0, 2), ...timber.notes.slice(4)])
})

const COMBUSTIBLE = 'BAL-40: the subframe must be non-combustible — steel (Boxspan) or aluminium, not timber.'

test.each<[unknown, string, Partial<DeckBuild>, RegExp | null, string | RegExp | null, boolean]>([
  ['LOW', 'pine-90x22', {}, null, null, false],
  ['', 'pine-90x22', {}, null, null, false],
  ['BAL-19', 'pine-90x22', {}, /^BAL-19: any decking, but within 300 mm/, null, false],
  [
    'BAL-29',
    'pine-70x22',
    {},
    /^BAL-29: non-combustible decking/,
    /^Treated pine H3 70×22 is rated to BAL-19 — the site is BAL-29\. Choose a board rated to BAL-29 /,
    false,
  ],
  [
    'BAL-40',
    'decodeck-134',
    STEEL,
    /subframe\. DecoDeck aluminium 134×25: the board gaps are closed with the maker's cover strips to reach BAL-40\.$/,
    null,
    true,
  ],
  ['BAL-40', 'decodeck-134', {}, /to reach BAL-40\.$/, COMBUSTIBLE, true],
  ['BAL-40', 'hardiedeck-196', {}, /^BAL-40: .+ subframe\.$/, COMBUSTIBLE, false],
  ['BAL-FZ', 'hardiedeck-196', STEEL, /^BAL-FZ: AS 1530\.8\.2-tested/, null, false],
  ['BAL-99', 'pine-70x22', {}, /^BAL-FZ: AS 1530\.8\.2-tested/, null, false],
])('at %j a deck of %s, %j', (bal, key, given, rule, failure, closedGaps) => {
  const advice = deckDurability({ site: { bal } }, build({ ...given, board: board(key) }))
  expect(advice.bushfire).toEqual(rule && { bal, rule: expect.stringMatching(rule) })
  expect(advice.balFail).toEqual(failure instanceof RegExp ? expect.stringMatching(failure) : failure)
  expect(advice.closedGaps).toBe(closedGaps)
})
