import { expect, test } from 'vitest'
import type { DeckDraft } from '@/domain/outdoor/decks/deck-draft'
import { findEdges } from '@/domain/outdoor/decks/deck-edges'
import { arcGeometry, arcZoneOutline } from '@/domain/outdoor/decks/deck-geometry'
import type { DeckCutOut } from '@/domain/outdoor/decks/deck-record'
import { unframedDeck } from '@/tests/decks'

/** "A front 3000 falls 600", with the lower zone of a step. */
const edgesOf = (draft: DeckDraft): string[] => {
  findEdges(draft)
  return draft.edges.map(
    ({ zone, edge, length, fall, lowerZone }) =>
      `${zone} ${edge} ${length} falls ${fall}${lowerZone ? ` to ${lowerZone}` : ''}`,
  )
}

const SQUARE = { length: 3000, width: 3000 }

test('the house side is no edge, but on an island', () => {
  const front = ['A right 3000 falls 600', 'A front 3000 falls 600', 'A left 3000 falls 600']
  expect(edgesOf(unframedDeck({ zones: [SQUARE] }))).toEqual(front)
  expect(edgesOf(unframedDeck({ zones: [SQUARE], mount: 'island' }))).toEqual(['A back 3000 falls 600', ...front])
})

test('the ground falls away under the front', () => {
  const site = { slopeAway: 100, slopeAlong: -50 }
  expect(edgesOf(unframedDeck({ zones: [SQUARE], site }))).toEqual([
    'A right 3000 falls 750',
    'A front 3000 falls 900',
    'A left 3000 falls 900',
  ])
})

test.each([
  [600, [], ['A right 1000 falls 600']],
  [580, [], ['A right 1000 falls 600']],
  [579, ['A right 2000 falls 21 to B'], ['A right 1000 falls 600']],
  [900, [], ['A right 1000 falls 600']],
])('beside a zone at %d', (level, steps, free) => {
  const beside = { x: 3000, length: 3000, width: 2000, level }
  const edges = edgesOf(unframedDeck({ zones: [SQUARE, beside] }))
  expect(edges.filter((edge) => edge.startsWith('A right'))).toEqual([...steps, ...free])
  expect(edges.filter((edge) => edge.startsWith('B left'))).toEqual(level === 900 ? ['B left 2000 falls 300 to A'] : [])
})

test('zones that share a key keep their own edges', () => {
  const draft = unframedDeck({ zones: [SQUARE, { ...SQUARE, key: 'A', x: 5000 }] })
  findEdges(draft)
  expect(draft.zones.map((zone) => draft.parts.get(zone)?.edges.map(({ a }) => a[0] >= 5000))).toEqual([
    [false, false, false],
    [true, true, true],
  ])
})

test('an opening inside has four edges, a notch takes a piece of the side', () => {
  const opening = (key: string, x0: number, z0: number): DeckCutOut => ({
    key,
    name: key,
    rect: { x0, z0, x1: x0 + 800, z1: z0 + 1000 },
    notch: false,
    area: 0.8,
    trimmers: 0,
    headers: 0,
  })
  const cutOuts = [opening('A-H1', 400, 1000), opening('A-H2', 2000, 2000)]
  const draft = unframedDeck({ zones: [SQUARE] }, { cutOuts })
  expect(edgesOf(draft)).toEqual([
    'A right 3000 falls 600',
    'A front 200 falls 600',
    'A front 2000 falls 600',
    'A left 3000 falls 600',
    'A cutout 800 falls 600',
    'A cutout 1000 falls 600',
    'A cutout 800 falls 600',
    'A cutout 1000 falls 600',
    'A cutout 800 falls 600',
    'A cutout 1000 falls 600',
    'A cutout 1000 falls 600',
  ])
  expect(draft.edges.filter(({ hole }) => hole === 'A-H2')).toHaveLength(3)
})

test('the facets of an arc say which edge they stand for', () => {
  const rect = { x: 0, z: 0, ...SQUARE }
  const arc = arcGeometry(rect, 'front', 600)
  if (!arc) throw new Error('no arc')
  const draft = unframedDeck({ zones: [SQUARE] }, { arc, outline: arcZoneOutline(rect, {}, arc) })
  findEdges(draft)
  const facets = draft.edges.filter(({ edge }) => edge === 'arc')
  expect(facets).toHaveLength(arc.facets)
  expect(facets.every(({ arcOf }) => arcOf === 'front')).toBe(true)
  expect(draft.edges.filter(({ edge }) => edge !== 'arc').map(({ edge }) => edge)).toEqual(['right', 'left'])
})
