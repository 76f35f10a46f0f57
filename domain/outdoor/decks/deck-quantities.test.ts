import { describe, expect, test } from 'vitest'
import type { DeckBrief } from '@/domain/outdoor/decks/deck-brief'
import { addBoard, addEngineer, addFastener, type DeckDraft } from '@/domain/outdoor/decks/deck-draft'
import { findEdges } from '@/domain/outdoor/decks/deck-edges'
import { rectPolygon } from '@/domain/outdoor/decks/deck-geometry'
import { addBoardFixings, deckQuantities, exposedLength } from '@/domain/outdoor/decks/deck-quantities'
import type { DeckStair, DeckZone, LaidBoard } from '@/domain/outdoor/decks/deck-record'
import { unframedDeck } from '@/tests/decks'

const AREA = 12

/** Three boards on a 4000 × 3000 deck, one of them cut in two, and a stair of three treads. */
function boarded(brief: DeckBrief, board: Partial<LaidBoard> = {}, zone: Partial<DeckZone> = {}): DeckDraft {
  const draft = unframedDeck({ zones: [{ length: 4000, width: 3000 }], ...brief }, zone)
  const [only] = draft.zones as [DeckZone]
  for (const [index, cuts] of [[4000], [4000], [2500, 1500]].entries()) {
    addBoard(draft, only, {
      key: `A-C${index + 1}.1`,
      zone: 'A',
      role: 'field',
      outline: rectPolygon({ x0: 0, z0: 0, x1: 4000, z1: draft.board.width }),
      y: 600,
      length: 4000,
      dir: [1, 0],
      width: draft.board.width,
      crossings: 10,
      cuts,
      ...board,
    })
  }
  const stair = { key: 'S1', treads: 3, boardsPerTread: 2, width: 1000, stringers: 3, solidTread: false }
  draft.stairs.push(stair as DeckStair)
  findEdges(draft)
  return draft
}

const quantitiesOf = (draft: DeckDraft) => deckQuantities(draft, AREA, exposedLength(draft.edges))

describe('what to order', () => {
  test('random lengths, with fascia, skirting, oil and sealer', () => {
    expect(quantitiesOf(boarded({ skirting: 'battens' }))).toEqual({
      boardLm: 18,
      boardOrderedLm: 19.8,
      boardSticks: null,
      fasciaLm: 10.5,
      skirtingM2: 4.31, // 10 m, 600 less the boards' 19 and 150
      jointTapeLm: 0,
      oilLitres: 2.88,
      endSealLitres: 0.5,
    })
    expect(quantitiesOf(boarded({ pattern: 'herringbone' })).boardOrderedLm).toBe(23.76)
  })

  test('stock lengths are packed, with the gap at the ends', () => {
    const { boardSticks, boardOrderedLm, oilLitres, endSealLitres } = quantitiesOf(boarded({ board: 'modwood-88' }))
    const labels = boardSticks?.flatMap(({ cuts }) => cuts.map(({ label, lengthMm }) => `${label} ${lengthMm}`))
    expect(labels?.sort()).toEqual([
      'A-C1.1 4002',
      'A-C2.1 4002',
      'A-C3.1/1 2502',
      'A-C3.1/2 1502',
      ...[1, 2, 3, 4, 5, 6].map((tread) => `S1-T${tread} 1000`),
    ])
    expect(boardOrderedLm).toBe(22.03) // four of 5400, and 2 %
    expect([oilLitres, endSealLitres]).toEqual([0, 0])
  })

  test.each([
    [5400, 13, [5400]],
    [5700, 14, [4823, 877]], // 438.5 apart
    [7000, 17, [5250, 1750]], // 437.5 apart
    [11_500, 27, [5308, 5307, 885]], // 442.3 apart
  ])('steps of %d are joined over their %d stringers', (width, stringers, lengths) => {
    const draft = boarded({ board: 'modwood-88' })
    draft.stairs = [{ ...(draft.stairs[0] as DeckStair), treads: 1, boardsPerTread: 1, width, stringers }]
    const cuts = quantitiesOf(draft).boardSticks?.flatMap((stick) => stick.cuts) ?? []
    const treads = cuts.filter(({ label }) => label.startsWith('S1-T1'))
    expect(treads.map(({ lengthMm }) => lengthMm).sort((one, other) => other - one)).toEqual(lengths)
  })

  test('boards that an opening shapes', () => {
    const zone = { cutOuts: [] }
    const outline = rectPolygon({ x0: 0, z0: 0, x1: 3000, z1: 86 })
    expect(quantitiesOf(boarded({}, { shaped: 'notched', outline }, zone)).shapedCuts).toEqual({
      arc: 0,
      cutOut: 3,
      notched: 3,
      cutLm: 12,
      laidLm: 9,
      offcutLm: 3,
      offcutM2: 0.258,
    })
  })
})

test.each<[DeckBrief, string[]]>([
  [{}, ['66 10g×50 304 stainless decking screw']], // 30 crossings and a join, two each, 5 % more
  [{ site: { pool: true } }, ['66 10g×50 316 stainless decking screw']],
  [{ board: 'modwood-88' }, ['66 10g×50 colour-matched stainless decking screw']],
  [{ board: 'pine-90x22', fixing: 'face-nail' }, ['66 50×2.8 stainless ring-shank decking nail']],
  [
    { fixing: 'hidden-clip' },
    [
      '32 Spotted gum 86×19 hidden deck clip (one per board per joist)',
      '46 10g×50 stainless trim-head screw (ripped / edge boards)',
    ],
  ],
])('boards fixed as in %j', (brief, lines) => {
  const draft = boarded(brief)
  addBoardFixings(draft, exposedLength(draft.edges))
  expect(draft.fasteners.map(({ qty, spec }) => `${qty} ${spec}`)).toEqual(lines)
})

test('fixings round up at every adding; an engineer item stands once', () => {
  const draft = unframedDeck()
  addFastener(draft, 'Hanger', 'hanger', 2.2)
  addFastener(draft, 'Hanger', 'bolt', 0)
  addFastener(draft, 'Hanger', 'bolt', 0.5)
  addFastener(draft, 'Never', 'bolt', 0)
  expect(draft.fasteners).toEqual([{ spec: 'Hanger', kind: 'hanger', qty: 4 }])
  for (const sentence of ['one', 'two', 'one']) addEngineer(draft, sentence)
  expect(draft.engineer).toEqual(['one', 'two'])
})
