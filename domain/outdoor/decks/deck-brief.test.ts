import { describe, expect, test } from 'vitest'
import { type DeckBrief, type DeckTerms, normaliseZones, settleDeck } from '@/domain/outdoor/decks/deck-brief'
import { readDeckBrief } from '@/domain/outdoor/decks/read-deck-brief'

const settle = (brief: DeckBrief | Record<string, unknown>): DeckTerms => settleDeck(readDeckBrief(brief))

test('an empty brief', () => {
  const deck = settle({})
  expect(deck).toMatchObject({
    board: { key: 'spotted-gum-86' },
    fixing: 'face-screw',
    foundation: 'stumps',
    subframe: 'pine',
    mount: 'ledger',
    use: 'residential',
    finish: 'oil',
    coats: 2,
    joistSpacing: 450,
    g: 0.197,
    site: { siteClass: 'S', siteAssumed: true, windClass: 'N2', windAssumed: true, soil: 'clay' },
    settledZones: [{ key: 'A', name: 'Deck', x: 0, z: 0, length: 4800, width: 3600, level: 600 }],
    engineer: [],
    warnings: [],
    notes: [],
  })
})

test('whatever is stored gives a deck', () => {
  const odd = { zones: 'A', site: 7, host: [], options: null, sections: 'x', stairs: [null, 3], board: 5, coats: '3' }
  expect(settle(odd)).toMatchObject({ ...settle({}), brief: { stairs: [] } })
  const odder = settle({ zones: [null, { key: 7, length: 'long', arc: true, cutOuts: [{ x: Number.NaN }, 1] }] })
  expect(odder.settledZones).toMatchObject([{ key: 'A', name: 'Deck', length: 3000, cutOuts: [{ x: null }] }])
  expect(odder.settledZones[0]).not.toHaveProperty('arc')
  expect(settle({ options: { spa: true }, maxPostSpacing: 0 })).toMatchObject({
    use: 'spa',
    brief: { options: { spa: { massKg: null } }, maxPostSpacing: null },
  })
})

test('a text where a number belongs counts as absent, also straight from a stored brief', () => {
  const stored = {
    height: '300',
    host: { thresholdHeight: '500' },
    zones: [{ x: '900', length: '2000', level: 'high' }],
  }
  const warnings: string[] = []
  const zones = normaliseZones(stored as unknown as DeckBrief, warnings)
  expect(zones).toMatchObject([{ x: 0, z: 0, length: 3000, width: 3000, level: 600 }])
  expect(warnings).toEqual([])
})

describe('what it says of words that it replaces', () => {
  test.each<[DeckBrief, Partial<DeckTerms>, string[]]>([
    [{ board: ' SPOTTED gum 135×19 ' }, { pitch: 140 }, []],
    [{ board: 'teak' }, { pitch: 90 }, ["Unknown board 'teak' — Spotted gum 86×19 used."]],
    [
      { subframe: 'aluminium' },
      { subframe: 'steel' },
      ['An aluminium subframe here is a pedestal / batten system — Boxspan steel is used for a framed deck on posts.'],
    ],
    [{ subframe: 'aluminium', foundation: 'pedestals' }, { subframe: 'aluminium' }, []],
    [
      { board: 'modwood-xtg', fixing: 'face-nail', finish: 'oil' },
      { fixing: 'hidden-clip', finish: 'none' },
      ['ModWood XTG 137×23 (capped) is not fixed by face-nail — hidden-clip used.'],
    ],
    [{ mount: 'constructor', coats: 2.5, skirting: 'lace' }, { mount: 'ledger', coats: 3, skirting: 'none' }, []],
  ])('%j', (brief, terms, warnings) => {
    expect(settle(brief)).toMatchObject({ ...terms, warnings })
  })

  test('an unknown site class is replaced silently, and is no assumption', () => {
    const { site } = settle({ site: { siteClass: 'X', windClass: 'N9', slopeAway: 5000 } })
    expect(site).toMatchObject({ siteClass: 'S', siteAssumed: false, windClass: 'N2', windAssumed: false })
    expect(site.slopeAway).toBe(600)
  })
})

test('a limit on the posts that was given in metres is told, and not used', () => {
  const { brief, warnings } = settle({ maxPostSpacing: 1.8 })
  expect([brief.maxPostSpacing, warnings]).toEqual([null, [expect.stringMatching(/^Posts cannot stand 1\.8 mm apart/)]])
  expect(settle({ maxPostSpacing: 500 })).toMatchObject({ brief: { maxPostSpacing: 500 }, warnings: [] })
})

describe('joist spacing', () => {
  const bounce = (spacing: number, board: string, limit: string) =>
    `Joists at ${spacing} exceed ${board}'s ${limit} — the boards will bounce and the warranty is void.`
  const printed = (spacing: number) => `Boxspan tables are printed at 400 / 450 / 600 — joists at ${spacing}.`
  const GUM = 'Spotted gum 86×19'

  test.each<[DeckBrief, number, string[], string[]]>([
    [{ pattern: 'herringbone' }, 300, [], []],
    [{ pattern: 'herringbone', joistSpacing: 450 }, 450, [bounce(450, GUM, '300 limit laid herringbone')], []],
    [{ pattern: 'diagonal' }, 350, [], []],
    [{ use: 'commercial' }, 400, [], []],
    [{ subframe: 'steel', board: 'modwood-marina' }, 600, [], []],
    [{ subframe: 'steel', pattern: 'diagonal' }, 400, [bounce(400, GUM, '350 limit laid diagonal')], []],
    [
      { subframe: 'steel', board: 'modwood-88', joistSpacing: 500 },
      450,
      [bounce(500, 'ModWood 88×23', '450 limit')],
      [printed(450)],
    ],
    [{ subframe: 'steel', joistSpacing: 300 }, 400, [], [printed(400)]],
    [{ joistSpacing: 50 }, 200, [], []],
  ])('%j', (brief, joistSpacing, warnings, notes) => {
    expect(settle(brief)).toMatchObject({ joistSpacing, warnings, notes })
  })
})

describe('zones', () => {
  test('at most eight, within reach of the origin', () => {
    const { settledZones, warnings } = settle({
      zones: Array.from({ length: 9 }, (_, index) => ({
        x: index * 1300,
        length: 1300,
        ...(index === 1 && { key: 'spa-1' }),
      })),
    })
    expect(settledZones.map(({ key, name }) => `${key} ${name}`)).toEqual([
      'A Zone A',
      'spa-1 Zone B',
      'C Zone C',
      'D Zone D',
      'E Zone E',
      'F Zone F',
      'G Zone G',
      'H Zone H',
    ])
    expect(warnings).toEqual(['More than 8 zones — the first 8 are designed.'])
    const far = settle({ zones: [{ x: 11_000, width: 2000, key: 'much too long' }] })
    expect(far.settledZones).toMatchObject([{ key: 'A', x: 10_900, length: 600, width: 2000 }])
    expect(far.warnings).toEqual([
      'Zone A clamped to 600 × 2000 — zones stay within 11500 mm of the origin and 600 mm minimum.',
    ])
  })

  test('zones may touch, not overlap', () => {
    const beside = (x: number) => settle({ zones: [{ length: 2000 }, { x, z: 2500, length: 2000 }] }).warnings
    expect(beside(2000)).toEqual([])
    expect(beside(1000)).toEqual([
      'Zones A and B overlap by 0.5 m² — each zone is framed and boarded in full, so the overlap is counted twice. Move or resize them so they only touch.',
    ])
  })

  test.each<[DeckBrief, number]>([
    [{ height: 850, host: { thresholdHeight: 400 } }, 850],
    [{ host: { thresholdHeight: 400 } }, 370],
    [{ host: { thresholdHeight: 60, stepDown: 100 } }, 50],
    [{ height: 10 }, 30],
  ])('%j lies at %d', (brief, level) => {
    expect(settle(brief).settledZones).toMatchObject([{ level }])
  })
})
