import { describe, expect, test } from 'vitest'
import type { DeckBrief, StairBrief } from '@/domain/outdoor/decks/deck-brief'
import { designDeck } from '@/domain/outdoor/decks/design-deck'

const stairOf = (brief: DeckBrief, stair: StairBrief = {}) => {
  const { stairs, warnings } = designDeck({ stairs: [stair], ...brief })
  return { stair: stairs[0], said: warnings.filter((text) => text.startsWith('Stair')) }
}

describe('steps', () => {
  test.each([
    [700, { risers: 4, riser: 175, going: 266, boardsPerTread: 3, run: 798, stringers: 4, stringerLength: 1574 }],
    [560, { risers: 4, riser: 140, going: 350, boardsPerTread: 0, solidTread: true, stringers: 3 }],
    [150, { risers: 1, treads: 0, run: 0 }],
    [1000, { handrail: true, balustradeLm: 0 }],
  ])('down from %d', (height, steps) => {
    expect(stairOf({ height }).stair).toMatchObject(steps)
  })

  test('its rules', () => {
    expect(stairOf({ height: 700 }).stair?.checks).toEqual([
      { rule: 'Riser', ok: true, measured: '175 mm', target: '115–190 (HP 11.2.2)' },
      { rule: 'Going', ok: true, measured: '266 mm', target: '240–355' },
      { rule: '2R + G', ok: true, measured: '616 mm', target: '550–700' },
      { rule: 'Risers per flight', ok: true, measured: '4', target: '2–18 (a landing beyond)' },
    ])
  })

  test('one riser is told, and less than one is no stair', () => {
    expect(stairOf({ height: 150 }).said).toEqual([
      'Stair 1: a single 150 riser — make the change of level obvious (contrast nosing or a light).',
    ])
    expect(stairOf({ height: 100 })).toEqual({
      stair: undefined,
      said: ['Stair 1: only 100 mm to the ground — no stair needed (a single riser under 115 is a trip).'],
    })
  })

  test.each<[string, DeckBrief, string[]]>([
    ['576 high', { height: 576 }, []],
    ['580 high', { height: 580 }, ['leave a 126 opening — a 125 mm sphere passes; .*: stair S1, stair S2']],
    ['with one step', { height: 180 }, []],
    ['with solid treads', { height: 330, board: 'millboard-176' }, []],
    ['with solid treads far apart', { height: 340, board: 'millboard-176' }, ['leave a 130 opening']],
  ])('a ball that gets through open risers is told once: a deck %s', (_, brief, told) => {
    const { warnings } = designDeck({ ...brief, stairs: [{}, { edge: 'left' }] })
    const said = warnings.filter((text) => text.startsWith('Open risers'))
    expect(said).toEqual(told.map((text) => expect.stringMatching(text)))
  })

  test('on a slope a stair is as high as the ground where it ends', () => {
    const site = { slopeAway: 100 }
    expect(stairOf({ height: 300, site }).stair).toMatchObject({ rise: 766, risers: 5, run: 1064 })
    expect(stairOf({ height: 300, site }, { groundDrop: 60 }).stair).toMatchObject({ rise: 360, risers: 2 })
  })

  test('it lands on a lower zone', () => {
    const zones = [
      { length: 3000, level: 900 },
      { z: 3000, length: 3000, level: 360 },
    ]
    expect(stairOf({ zones }).stair).toMatchObject({ zone: 'A', rise: 540, risers: 3 })
  })
})

describe('edge', () => {
  const arc = { edge: 'front', rise: 500 }
  test.each<[DeckBrief, StairBrief, string, string[]]>([
    [{}, { edge: 'left' }, 'left', []],
    [{}, { edge: 'constructor' }, 'front', []],
    [{}, { edge: 'back' }, 'front', ['Stair 1: the back of zone A is the house — moved to the front.']],
    [{ mount: 'island' }, { edge: 'back' }, 'back', []],
    [
      { zones: [{ length: 4000, arc }] },
      {},
      'left',
      ['Stair 1: the front of zone A is an arc — a stair leaves a straight edge — moved to the left.'],
    ],
    [
      { host: { wall: 'timber-frame', cornerWall: { side: 'left' } } },
      { edge: 'left' },
      'front',
      ['Stair 1: the left of zone A is the corner-wrap wall — moved to the front.'],
    ],
  ])('%j with %j leaves at the %s', (brief, request, edge, said) => {
    const found = stairOf(brief, request)
    expect(found.stair?.edge).toBe(edge)
    expect(found.said).toEqual(said)
  })

  test.each<[StairBrief, number, number]>([
    [{}, 1900, 2900],
    [{ offset: 9000 }, 3800, 4800],
    [{ width: 100, offset: -5 }, 0, 600],
    [{ kind: 'box' }, 0, 4800],
  ])('%j lies from %d to %d', (request, from, to) => {
    expect(stairOf({}, request).stair).toMatchObject({ p0: [from, 3600], p1: [to, 3600] })
  })
})

test('too many risers in a flight fail, but with a landing', () => {
  const { checks, pieces, fasteners } = designDeck({ height: 3400, stairs: [{}, { kind: 'landing' }] })
  expect(checks.filter(({ role }) => role === 'stringer')).toEqual([
    expect.objectContaining({
      id: 'S1-Risers per flight',
      subject: 'Stair S1 risers per flight',
      section: 'tp-mgp10-290x45',
      status: 'fail',
      ratio: 1.5,
      governing: '19 vs 2–18 (a landing beyond)',
    }),
  ])
  expect(pieces.filter(({ kind }) => kind === 'stringer')).toHaveLength(8)
  expect(fasteners.find(({ spec }) => spec.startsWith('Galvanised stringer bracket'))?.qty).toBe(8)
})

test('metal decks have no timber stringers', () => {
  const { stairs, pieces, checks } = designDeck({ height: 3400, subframe: 'steel', stairs: [{}] })
  expect(stairs[0]?.stringerSection).toBeNull()
  expect(pieces.filter(({ kind }) => kind === 'stringer')).toEqual([])
  expect(checks.at(-1)).toMatchObject({ section: 'steel', sectionLabel: 'steel stringer' })
})

test('six stairs at most, and one that is not needed keeps its number', () => {
  const requests = Array.from({ length: 7 }, (_, index) => (index === 1 ? { groundDrop: -590 } : {}))
  expect(designDeck({ stairs: requests }).stairs.map(({ key }) => key)).toEqual(['S1', 'S3', 'S4', 'S5', 'S6'])
})
