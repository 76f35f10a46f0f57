import { describe, expect, test } from 'vitest'
import type { DeckBrief } from '@/domain/outdoor/decks/deck-brief'
import { framedDeck } from '@/tests/decks'

const framed = (brief: DeckBrief) => {
  const draft = framedDeck({ host: { wall: 'timber-frame' }, height: 900, ...brief })
  return { ...draft, lines: draft.fasteners.map(({ qty, spec }) => `${qty} ${spec}`), zone: draft.zones[0] }
}

describe('the plate on the wall', () => {
  test.each([
    ['timber-frame', 4800, 11, '22 No.14 partial-thread'],
    ['timber-frame', 600, 2, '4 No.14 partial-thread'],
    ['double-brick', 4800, 16, '16 M12 chemical anchor'],
    ['steel-frame', 4800, 16, '32 M12 8.8/S bolt'],
  ])('on %s, %d long, has %d fixing points', (wall, length, fixings, line) => {
    const { zone, lines } = framed({ host: { wall }, length })
    expect(zone?.ledger).toMatchObject({ length, fixings, dts: true })
    expect(lines[0]?.startsWith(line)).toBe(true)
  })

  test('tops out with the joists, behind the deck’s edge', () => {
    const { pieces, zone, lines } = framed({})
    expect(pieces).toMatchObject([{ key: 'A-L1', a: [0, 811, -22.5], b: [4800, 811, -22.5], length: 4800 }])
    expect(zone?.ledger).toMatchObject({ hangers: 12, flashingLm: 5.1, section: { key: 'tp-mgp10-140x45' } })
    expect(lines).toContain('12 Joist hanger 45×120')
  })

  test.each<[DeckBrief, string]>([
    [{ host: { wall: 'slab-edge' } }, 'fixed to a slab edge'],
    [
      { height: 3200, width: 3500, sections: { joist: 'tp-mgp10-240x45' }, use: 'commercial' },
      'deck 3200 > 3 m above its footings; load 4 kPa > 2',
    ],
  ])('%j: beyond the code’s own detail', (brief, reasons) => {
    const { zone, engineer } = framed(brief)
    expect(zone?.ledger?.dts).toBe(false)
    expect(engineer).toContain(
      `Zone A: the ledger is outside the NCC HP 12.3 deemed-to-satisfy limits (${reasons}) — the engineer details the attachment.`,
    )
  })

  test('an opening at the wall splits it, and its joists hang elsewhere', () => {
    const { pieces, zone } = framed({
      zones: [{ length: 4800, width: 3600, cutOuts: [{ x: 1800, z: 0, length: 900, width: 900 }] }],
    })
    expect(pieces.map(({ key, length }) => `${key} ${length}`)).toEqual(['A-L1 1800', 'A-L1b 2100'])
    expect(zone?.ledger?.length).toBe(3900)
    const cutJoists = zone?.joistLines.filter((v) => v > 1800 && v < 2700) ?? []
    expect(cutJoists.length).toBeGreaterThan(0)
    expect(zone?.ledger?.hangers).toBe((zone?.joistLines.length ?? 0) - cutJoists.length)
  })
})

test('a corner wrap carries the bearers’ ends', () => {
  const { zone, pieces, lines, engineer, g } = framed({
    host: { wall: 'timber-frame', cornerWall: { side: 'right', wall: 'double-brick' } },
  })
  const [first, second] = zone?.bearerLines ?? []
  expect([first?.wall, second?.wall]).toEqual([[4800], [4800]])
  const span = first?.spans.at(-1) ?? 0
  const area = ((span / 2000) * (first?.flw ?? 0)) / 1000
  const bearings = zone?.ledger2?.bearings ?? []
  expect(bearings).toMatchObject([{ bearer: 'A-B1', at: [4800, first?.u], span: Math.round(span) }, { bearer: 'A-B2' }])
  expect(bearings[0]?.serviceKN).toBeCloseTo(area * (g + 0.15 + 1.5), 2)
  const heaviest = Math.max(...bearings.map(({ serviceKN }) => serviceKN))
  expect(zone?.ledger2).toMatchObject({ wall: 'double-brick', length: 3600, fixings: 16, hangers: 0, dts: false })
  expect(zone?.ledger2?.notes[0]).toMatch(`Carries 2 bearer ends at up to ${heaviest} kN each`)
  expect(pieces.at(-1)).toMatchObject({ key: 'A-L2', a: [4822.5, expect.any(Number), 0], length: 3600 })
  expect(lines.at(-1)).toMatch(/^2 Bearer hanger .* \(bearer end to the corner-wrap waling plate\)$/)
  expect(engineer).toEqual([expect.stringMatching(/on the right wall carries 2 bearer ends/)])
})
