import { expect, test } from 'vitest'
import type { DeckBrief } from '@/domain/outdoor/decks/deck-brief'
import { layZoneMembers } from '@/domain/outdoor/decks/deck-members'
import type { DeckPiece, DeckZone } from '@/domain/outdoor/decks/deck-record'
import { designDeck } from '@/domain/outdoor/decks/design-deck'
import { deckMember, unframedDeck } from '@/tests/decks'

/** "A-J1 Edge joist" of the members of some kinds. */
const named = (pieces: readonly DeckPiece[], ...kinds: DeckPiece['kind'][]): string[] =>
  pieces.filter(({ kind }) => kinds.includes(kind)).map(({ key, label }) => `${key} ${label}`)

function membersOf(brief: DeckBrief, zone: Partial<DeckZone>) {
  const draft = unframedDeck(brief, zone)
  for (const one of draft.zones) layZoneMembers(draft, one)
  return draft
}

test.each([
  [3000, []],
  [3200, [1600]],
  [4500, [1500, 3000]],
])('a joist span of %d is blocked at %j', (span, rows) => {
  const { pieces } = membersOf({ width: 5000 }, { supports: [0, span], joistSpans: [span] })
  expect(pieces.filter(({ kind }) => kind === 'blocking').map(({ a }) => a[2])).toEqual(rows)
})

test('a deep timber joist is blocked over every support, a steel one never', () => {
  const deep = /is deeper than 4 × its width/
  const notesOf = (key: string) => membersOf({}, { joistSection: deckMember(key) }).notes.join()
  expect(notesOf('tp-mgp10-240x45')).toMatch(deep)
  expect(notesOf('tp-mgp10-140x45')).not.toMatch(deep)
  expect(notesOf('bx-b250-20')).not.toMatch(deep)
})

test('joists are doubled under a picture frame and under the joints of pattern bands', () => {
  const lines = (brief: DeckBrief) =>
    designDeck({ length: 5000, mount: 'island', ...brief }).zones.map(({ joistSection: { b }, doubleLines }) =>
      doubleLines.map((v) => (v < 100 ? v - 1.5 * b : v > 4900 ? 5000 - v - 1.5 * b : v)),
    )
  expect(lines({ pictureFrame: true })).toEqual([[5, 5]])
  expect(lines({ pattern: 'herringbone' })).toEqual([[1200, 2400, 3600]]) // at 4800 a band of 200 is left over
})

test('around an opening: trimmers, tails on headers, and the checks of both', () => {
  const tree = { x: 2000, z: 1500, length: 900, width: 800, name: 'Tree' }
  const zones = [{ length: 5000, width: 3900, cutOuts: [tree] }]
  const { pieces, zones: designed, checks, fasteners } = designDeck({ zones, mount: 'freestanding', height: 900 })
  expect(designed[0]?.cutOuts).toMatchObject([{ key: 'A-H1', trimmers: 2, headers: 2 }])
  const joists = named(pieces, 'joist').map((name) => name.replace(/^\S+ /, ''))
  expect(joists.filter((label) => label === 'Trimmer joist (doubled, at the opening)')).toHaveLength(4)
  const tails = joists.filter((label) => label === 'Tail joist (on the header)').length
  expect(tails).toBeGreaterThan(0)
  expect(named(pieces, 'rim').slice(-2)).toEqual(
    [1, 2].map((number) => `A-H1-HD${number} Header (at the opening, between the trimmers)`),
  )
  expect(fasteners.find(({ spec }) => spec.endsWith('(tail joist to the header)'))?.qty).toBe(tails)
  expect(fasteners.find(({ spec }) => spec.endsWith('(header to the trimmer)'))?.qty).toBe(4)
  expect(checks.filter(({ id }) => id.startsWith('A-H1-'))).toMatchObject([
    { id: 'A-H1-trimmer', subject: expect.stringMatching(/^Zone A trimmers at tree \(doubled /) },
    { id: 'A-H1-header', subject: expect.stringMatching(/^Zone A header at tree \(/) },
  ])
})

test('an opening at the edge of the zone has a trimmer on its inner side and no headers', () => {
  const zones = [{ length: 5000, width: 3900, cutOuts: [{ x: 0, z: 1500, length: 900, width: 800 }] }]
  expect(designDeck({ zones }).zones[0]?.cutOuts).toMatchObject([{ notch: true, trimmers: 1, headers: 0 }])
})

test('rims close the ends of the joists, but at the wall and at an arc', () => {
  const rims = (brief: DeckBrief) =>
    named(designDeck({ height: 900, ...brief }).pieces, 'rim').map((name) => name.split(' ')[0])
  expect(rims({ mount: 'freestanding' })).toEqual(['A-R2', 'A-R1'])
  expect(rims({ mount: 'ledger' })).toEqual(['A-R2'])
  const arc = { edge: 'front', rise: 500, facets: 6 }
  const curved = { mount: 'ledger', height: 900, zones: [{ length: 4800, width: 3600, arc }] }
  expect(rims(curved)).toEqual([1, 2, 3, 4, 5, 6].map((facet) => `A-RA${facet}`))
  const angles = designDeck(curved).fasteners.find(({ spec }) => spec.startsWith('Galvanised angle bracket'))
  expect(angles?.qty).toBe(5)
})
