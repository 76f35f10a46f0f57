import { expect, test } from 'vitest'
import type { DeckBrief } from '@/domain/outdoor/decks/deck-brief'
import { depthInside } from '@/domain/outdoor/decks/deck-geometry'
import { framedDeck } from '@/tests/decks'

const onPedestals = (brief: DeckBrief) =>
  framedDeck({ foundation: 'pedestals', mount: 'freestanding', length: 4000, width: 3000, height: 300, ...brief })

test('battens on pedestals, none further apart than the batten allows', () => {
  const { zones, pieces, footings, checks, engineer } = onPedestals({})
  expect(zones[0]).toMatchObject({ pedestal: true, buildUp: 109, bearerSection: null, houseSupport: 'none' })
  expect(footings.slice(0, 4).map(({ at }) => at[2])).toEqual([60, 1020, 1980, 2940])
  expect(footings).toHaveLength(4 * pieces.length)
  expect(footings[0]).toMatchObject({
    key: 'A-PD1',
    post: 'A-PD1',
    depth: 191,
    service: 0.79,
    status: 'pass',
    detail: ['Adjustable pedestal 191 high, 0.79 kN of 9.8 kN (Buzon DPH data sheet (Viking Roofspec, Jul 2026))'],
  })
  expect(checks).toMatchObject([{ id: 'A-batten', span: 960, ratio: 0.96, status: 'pass', pinned: false }])
  expect(engineer).toHaveLength(1)
})

test.each<[DeckBrief, string, boolean]>([
  [{ subframe: 'aluminium' }, 'alu-80x50', false],
  [{ subframe: 'hardwood' }, 'tp-h4-90x45', false],
  [{ sections: { joist: 'tp-h4-70x45' } }, 'tp-h4-70x45', true],
  [{ sections: { joist: 'tp-mgp10-190x45' } }, 'tp-h4-90x45', true],
])('%j stands on %s', (brief, section, pinned) => {
  expect(onPedestals(brief).checks).toMatchObject([{ section, pinned }])
})

test('the band of heights that a pedestal reaches', () => {
  // 19 of boards and 90 of batten
  expect(onPedestals({ height: 109 + 10 }).warnings).toEqual([expect.stringMatching(/between 17 and 1000 mm/)])
  expect(onPedestals({ height: 109 + 17 }).warnings).toEqual([])
})

test('keys run on over zones; nothing stands in an opening', () => {
  const hole = { x: 5500, z: 800, length: 1000, width: 700 }
  const { footings, pieces } = onPedestals({
    zones: [
      { length: 4000, width: 3000 },
      { x: 4000, length: 4000, width: 3000, cutOuts: [hole] },
    ],
  })
  const second = footings.findIndex(({ zone }) => zone === 'B')
  expect(footings[second]?.key).toBe(`B-PD${second + 1}`)
  expect(footings.some(({ at: [x, , z] }) => x > 5500 && x < 6500 && z > 800 && z < 1500)).toBe(false)
  expect(pieces.filter(({ zone, b }) => zone === 'B' && b[2] === 800)).not.toHaveLength(0)
})

test('where an arc cuts a batten short, a pedestal still stands near its end', () => {
  const { zones, footings, pieces } = onPedestals({
    zones: [{ length: 4000, width: 3000, arc: { edge: 'front', rise: 1500 } }],
  })
  for (const { at } of footings) expect(depthInside(zones[0]?.outline ?? [], [at[0], at[2]])).toBeGreaterThan(0)
  for (const { b } of pieces) {
    const under = footings.filter(({ at }) => Math.abs(at[0] - b[0]) < 1).map(({ at }) => at[2])
    expect(b[2] - Math.max(...under)).toBeLessThan(270)
    expect(under).toEqual(expect.arrayContaining([60, 1020, 1980, 2940].filter((z) => z <= b[2])))
  }
})
