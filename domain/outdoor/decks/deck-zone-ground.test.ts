import { describe, expect, test } from 'vitest'
import type { CutOutBrief, DeckBrief, ZoneBrief } from '@/domain/outdoor/decks/deck-brief'
import { framedDeck } from '@/tests/decks'

const TIMBER_WALL = { wall: 'timber-frame' }
const framed = (zone: ZoneBrief, brief: DeckBrief = {}) => {
  const draft = framedDeck({ host: TIMBER_WALL, ...brief, zones: [{ length: 5000, width: 4000, ...zone }] })
  return { ...draft, zone: draft.zones[0] }
}

describe('an arc', () => {
  test.each<[ZoneBrief, DeckBrief, RegExp | null, number | undefined]>([
    [{ arc: { edge: 'front', rise: 15 } }, {}, /arc rise under 20 mm/, undefined],
    [{ length: 3000, width: 1500, arc: { edge: 'front', rise: 2000 } }, {}, /rise is clamped to 1200 /, 1200],
    [{ arc: { edge: 'back', rise: 500 } }, {}, /back edge is the house/, undefined],
    [{ arc: { edge: 'back', rise: 500 } }, { mount: 'island' }, null, 500],
    [{ arc: { edge: 'top', rise: 500 } }, {}, /arc edge 'top' is not/, undefined],
    [{ arc: { edge: 'left', rise: 500 }, chamfer: { x0z1: 300 } }, {}, /chamfer on a corner of the arc edge/, 500],
  ])('%j %j', (zone, brief, warning, rise) => {
    const { warnings, zone: made } = framed(zone, brief)
    expect(warnings).toEqual(warning ? [expect.stringMatching(warning)] : [])
    expect(made?.arc?.rise).toBe(rise)
  })
})

test.each([
  [300, 0],
  [301, 1],
])('a chamfer of %d beside an arc that leaves 300 of the side', (x0z0, folded) => {
  const { uncovered } = framed({ width: 1800, chamfer: { x0z0 }, arc: { edge: 'front', rise: 1500 } })
  const items = uncovered.filter((text) => text.includes('a chamfer reaches past the end of the arc'))
  expect(items).toHaveLength(folded)
})

describe('openings', () => {
  const hole = (x: number, z: number, length = 800, width = 800): CutOutBrief => ({ x, z, length, width })

  test.each<[string, CutOutBrief[], string[], RegExp | null]>([
    ['inside the zone', [hole(2000, 1500)], ['2000,1500 2800,2300'], null],
    ['small', [hole(2000, 1500, 150)], [], /Cut-out 1 is under 200 × 200/],
    ['without a size', [{ name: ' Tree ', x: 1 }], [], /Tree has no position or size/],
    ['250 from the edge', [hole(250, 1500)], ['0,1500 1050,2300'], /Cut-out 1 comes within 300 .* \(a notch\)/],
    ['300 from the edge', [hole(300, 1500)], ['300,1500 1100,2300'], null],
    ['over the edge', [hole(-400, 1500)], ['0,1500 400,2300'], null],
    ['as large as the zone', [hole(0, 0, 9000, 9000)], [], /takes the whole zone/],
    ['too near the other', [hole(1000, 1000), hole(2399, 2399)], ['1000,1000 1800,1800'], /within 600 of another/],
    ['far enough in x', [hole(1000, 1000), hole(2400, 1500)], ['1000,1000 1800,1800', '2400,1500 3200,2300'], null],
  ])('%s', (_, cutOuts, rects, message) => {
    const { zone, warnings, notes } = framed({ cutOuts })
    const found = zone?.cutOuts?.map(({ rect: { x0, z0, x1, z1 } }) => `${x0},${z0} ${x1},${z1}`) ?? []
    expect(found).toEqual(rects)
    const messages = [...warnings, ...notes].filter((text) => !text.includes('low deck') && !text.includes('stepped'))
    expect(messages).toEqual(message ? [expect.stringMatching(message)] : [])
  })

  test('the fifth is passed over; keys count what was accepted, names what was asked', () => {
    const row = [hole(600, 1500, 100), ...[600, 2100, 3600].map((x) => hole(x, 1500)), hole(600, 3000)]
    const { zone, warnings } = framed({ length: 6000, width: 4500, cutOuts: row })
    expect(zone?.cutOuts?.map(({ key, name }) => `${key} ${name}`)).toEqual([
      'A-H1 Cut-out 2',
      'A-H2 Cut-out 3',
      'A-H3 Cut-out 4',
    ])
    expect(warnings).toHaveLength(1)
    expect(zone?.area).toBe(25.08)
  })
})

describe('load', () => {
  test.each<[number, DeckBrief, number]>([
    [999.6, {}, 1.5],
    [1000, {}, 2],
    [600, { use: 'commercial' }, 4],
    [600, { options: { spa: { massKg: 2100 } } }, 4.7],
    [600, { options: { spa: { massKg: 100 } } }, 1.5],
  ])('%d high, %j', (level, brief, liveKPa) => {
    const { zone, engineer } = framed({ level }, brief)
    expect(zone?.liveKPa).toBe(liveKPa)
    expect(zone?.heightMax).toBe(Math.round(level))
    const isSpecial = !!brief.use || !!brief.options
    expect(engineer.some((text) => /commercial deck|a spa/.test(text))).toBe(isSpecial)
  })
})

describe('the house', () => {
  test.each<[DeckBrief, string, RegExp | null]>([
    [{}, 'ledger', null],
    [{ host: {} }, 'ledger', /House wall construction not given/],
    [{ host: { wall: 'brick-veneer' } }, 'posts', /a brick veneer wall cannot carry a ledger/],
    [{ direction: 'away' }, 'posts', /joists are parallel to the wall/],
    [{ mount: 'freestanding' }, 'posts', null],
    [{ mount: 'island' }, 'none', null],
  ])('%j: %s', (brief, houseSupport, warning) => {
    const { zone, warnings } = framed({ level: 900 }, brief)
    expect(zone?.houseSupport).toBe(houseSupport)
    expect(zone?.supports[0]).toBe({ ledger: 0, posts: 300, none: 60 }[houseSupport])
    expect(warnings).toEqual(warning ? [expect.stringMatching(warning)] : [])
  })

  test('only the outermost zone on a side wraps round the corner', () => {
    const zones = [
      { length: 2000, width: 3000, level: 900 },
      { x: 2000, length: 2000, width: 3000, level: 900 },
    ]
    const { zones: made } = framedDeck({ zones, host: { ...TIMBER_WALL, cornerWall: { side: 'right' } } })
    expect(made.map(({ ledger2 }) => ledger2?.side)).toEqual([undefined, 'right'])
  })

  test.each<[ZoneBrief, string | null, RegExp]>([
    [{ direction: 'away' }, null, /bearers run parallel to the left wall/],
    [{}, 'slab-edge', /a slab edge left wall cannot carry a waling plate/],
    [{ arc: { edge: 'left', rise: 500 } }, null, /left edge is an arc/],
    [{ chamfer: { x0z0: 300 } }, null, /house corner is chamfered/],
  ])('%j and a corner wall of %s: no wrap', (zone, wall, warning) => {
    const made = framed({ level: 900, ...zone }, { host: { ...TIMBER_WALL, cornerWall: { side: 'left', wall } } })
    expect(made.zone?.ledger2).toBeUndefined()
    expect(made.warnings.at(-1)).toMatch(warning)
  })
})
