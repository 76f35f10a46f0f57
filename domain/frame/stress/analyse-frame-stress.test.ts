import { describe, expect, test } from 'vitest'
import { frameScene } from '@/domain/frame/design/result/frame-scene'
import type { HouseFrameDesign } from '@/domain/frame/records/house-frame-design'
import { analyseFrameStress } from '@/domain/frame/stress/analyse-frame-stress'
import { pool, ssDeflection, ssMoment } from '@/domain/frame/stress/member-stress'
import type { StressInput } from '@/domain/frame/stress/stress-scenarios'
import { steelHouse, timberHouse } from '@/tests/frames'

function look(house: HouseFrameDesign, input: StressInput = {}) {
  const scene = frameScene(house)
  const result = analyseFrameStress(house, scene, input)
  const find = (ref: string, label: string) => {
    const stress = result.members[scene.findIndex((item) => item.ref === ref && item.label === label)]
    if (!stress) throw new Error(`no ${label} in ${ref}`)
    return stress
  }
  return { scene, result, find }
}

test('a beam on two supports bends as in any handbook', () => {
  const inTheMiddle = [{ x: 2000, P: 1000 }]
  expect(ssMoment(4000, 2, [], 2000)).toBe((2 * 4000 ** 2) / 8)
  expect(ssMoment(4000, 0, inTheMiddle, 2000)).toBe((1000 * 4000) / 4)
  expect(ssMoment(4000, 0, inTheMiddle, 3000)).toBe((1000 * 4000) / 8)
  expect(ssDeflection(4000, 0, inTheMiddle, 1e10)).toBeCloseTo((1000 * 4000 ** 3) / (48 * 1e10), 9)
})

test('a station takes the worst near it, or else the nearest', () => {
  const samples = [{ t: 0, u: 1, s: 5 }, { t: 0.05, u: 0.5, s: 9 }, { t: 1, u: 0.2, s: 2 }] // biome-ignore format: a row
  expect(pool(samples)).toEqual({ u: [1, 0.5, 0.5, 0.5, 0.5, 0.2, 0.2, 0.2, 0.2], s: [9, 9, 9, 9, 9, 2, 2, 2, 2] })
  expect(pool([]).u).toEqual(new Array(9).fill(0))
})

test('every piece of a house has its figures, and the worst come first, each name once', () => {
  const house = steelHouse()
  const scene = [...frameScene(house), { ref: 'ground', label: 'Lawn' }]
  const { members, maxUtil, overCount, critical, assumptions } = analyseFrameStress(house, scene, { scenario: 'wind' })
  expect(members.map((member) => member !== null)).toEqual(scene.map(({ label }) => label !== 'Lawn'))
  const utils = critical.map((index) => members[index]?.util ?? 0)
  expect(utils).toHaveLength(12)
  expect(utils).toEqual([...utils].sort((one, other) => other - one))
  expect(maxUtil).toBeCloseTo(utils[0] ?? 0, 2)
  expect(new Set(critical.map((index) => `${scene[index]?.ref} ${scene[index]?.label}`)).size).toBe(12)
  expect(members.filter((member) => member && member.util > 1)).toHaveLength(overCount)
  expect(assumptions.at(-1)).toMatch(/^Racking: /)
})

test('both straps of a brace that is used up count, and are named once', () => {
  const house = steelHouse()
  house.panels = house.panels.map((panel) => ({ ...panel, parts: [] }))
  house.trusses.placements = []
  house.ceiling = []
  const { result, find } = look(house, { scenario: 'wind', dirDeg: 0, windSpeed: 60 })
  expect([result.overCount, result.critical.length]).toEqual([2, 1])
  const share = (6.8 * 60 ** 2) / 40 ** 2 / 6.5
  expect(find('w1', 'Strap brace (lgs-strap-30x08)')).toMatchObject({
    util: expect.closeTo(share, 9),
    note: 'racks 7.3 of 3.1 kN (lgs-strap-30x08), hold-down each end',
  })
  expect(find('w2', 'Strap brace (lgs-strap-30x08)').note).toMatch(/^not engaged/)
})

describe('members of a wall', () => {
  test('a stud is pressed by what stands on it and bent by the wind between its neighbours', () => {
    const { find } = look(timberHouse(), { scenario: 'wind', dirDeg: 0, windSpeed: 50 })
    const stud = find('L1.w2', 'Stud 4') // w2 is to the lee
    expect(stud.note).toMatch(/^compression 0\.\d kN \(truss T1, its own weight\); 1\.05 kPa face suction over 450 mm$/)
    expect(stud.M).toBeCloseTo((1.05 * 0.45 * 2.61 ** 2) / 8, 2)
    expect(stud.d[1]?.[0]).toBeGreaterThan(stud.d[2]?.[0] ?? 0) // sucked along the wind
  })

  test('a lintel carries the trusses over its door', () => {
    const house = timberHouse()
    house.trusses.placements = house.trusses.placements.slice(0, 1)
    for (const truss of house.trusses.placements) truss.origin = [1500 + 435, 0] // over the middle
    const { result, find } = look(house)
    const lintel = find('L1.w1', 'Lintel — opening 1')
    const kN = result.heel.maxDownKN
    expect(lintel.note).toBe(`915 span carrying ${kN} kN (truss T1, its own weight)`)
    expect(lintel.M).toBeCloseTo((kN * 0.915) / 4, 1)
    expect(find('L1.w1', 'Jack stud L — opening 1').N).toBeCloseTo(-kN / 2, 1)
  })

  test('a bottom plate is bent between its anchors by the studs that the wind lifts', () => {
    const house = steelHouse()
    const lifted = () => look(house, { scenario: 'wind' }).find('w1', 'Bottom plate').M
    const held = lifted()
    house.tieDown.anchors = []
    expect(held).toBeGreaterThan(0.1)
    expect(lifted()).toBeGreaterThan(2 * held)
  })

  test('linings are held by the studs all over and carry nothing', () => {
    const house = timberHouse()
    const [panel] = house.panels
    const size = { w: 6000, h: 2700, d: 13, pos: [0, 0, 0] as [number, number, number] }
    panel?.parts.push({ id: 'x', label: 'Lining B', role: 'lining', step: 5, group: 'lining', material: 'plasterboard-13', ...size }) // biome-ignore format: a part
    expect(look(house).find('G.w1', 'Lining B')).toMatchObject({ util: 0, N: 0, M: 0 })
  })
})

test('joists, beams and posts by hand', () => {
  const house = timberHouse()
  const beam = house.structure.beams[0]
  if (beam) beam.loadWidth = { roof: 2000, floor: 0 }
  const { find } = look(house)
  const joist = 1.2 * 5.94 * 0.00981 + (1.2 * 0.5 + 1.5 * 1.5) * 0.45
  expect(find('floor-joist', 'First floor floor joist')).toMatchObject({
    M: expect.closeTo((joist * 4 ** 2) / 8, 2),
    note: '4000 span; floor 2.85 kPa × 450 crs',
  })
  const onBeam = 1.2 * 4.7025 * 0.00981 + (1.2 * 0.4 + 1.5 * 0.25) * 2
  expect(find('post', 'G.Post p1')).toMatchObject({
    N: expect.closeTo((-onBeam * 1.8) / 2, 2),
    note: '1.6 kN from the beams on it, unbraced over 2510',
  })
})

test('a truss that is a mechanism says so at each of its members', () => {
  const house = timberHouse()
  const [type] = house.trusses.types
  if (type) type.members = type.members.filter(({ role }) => role !== 'bottom-chord')
  expect(look(house).find('T1', 'Web 1').note).toMatch(
    /^web: tension 0 kN — the truss model did not solve; treat as unchecked$/,
  )
})
