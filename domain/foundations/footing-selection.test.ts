import { describe, expect, test } from 'vitest'
import {
  constructionType,
  type FootingSelection,
  reentrantCorners,
  selectFooting,
} from '@/domain/foundations/footing-selection'
import { HP_STIFFENED_RAFT, HP_STRIP_FOOTINGS } from '@/domain/foundations/footing-tables'
import { designFoundation } from '@/domain/foundations/foundation-design'
import { type GroundRecord, resolveGround } from '@/domain/foundations/ground'
import { designModules } from '@/domain/foundations/module-design'
import { type FoundationWallLoad, foundationLoads } from '@/domain/frame/footing-loads/foundation-loads'
import type { HouseFrameDesign } from '@/domain/frame/records/house-frame-design'
import { resolveSiteWind } from '@/domain/frame/wind/resolve-site-wind'
import type { PlanLevel, PlanPhase, PlanPoint, WallStructure } from '@/domain/plans/plan-record'
import { moduleHouse, steelHouse } from '@/tests/frames'
import { drawnPlan } from '@/tests/plans'

const REPORT: GroundRecord = { basis: 'geotech', confirmedBy: 'Ana' }

interface Case {
  house?: HouseFrameDesign
  level?: Partial<PlanLevel>
  ground?: GroundRecord
  /** Corners of the external walls. */
  outline?: PlanPoint[]
}

const wallsAround = (outline: readonly PlanPoint[], wall: FoundationWallLoad): FoundationWallLoad[] =>
  outline.map((a, index) => {
    const b = outline[(index + 1) % outline.length] ?? a
    return { ...wall, a, b, lengthM: Math.hypot(b[0] - a[0], b[1] - a[1]) / 1000 }
  })

function select({ house = steelHouse(), level, ground, outline }: Case): FootingSelection {
  const plan = house.foundationInputs.groundPlan
  if (plan) Object.assign(plan.level, level)
  const loads = foundationLoads(house)
  const [wall] = loads.walls
  if (outline && wall) {
    loads.walls = wallsAround(outline, wall)
    loads.area = null
  }
  return selectFooting({
    house,
    loads,
    ground: resolveGround({ ...REPORT, ...ground }),
    modules: designModules(house, loads),
  })
}

const box = (w: number, d: number): PlanPoint[] => [
  [0, 0],
  [w, 0],
  [w, d],
  [0, d],
]
const L: PlanPoint[] = [
  [0, 0],
  [12_000, 0],
  [12_000, 5000],
  [6000, 5000],
  [6000, 10_000],
  [0, 10_000],
]
const U: PlanPoint[] = [
  ...box(12_000, 10_000).slice(0, 3),
  [8000, 10_000],
  [8000, 5000],
  [4000, 5000],
  [4000, 10_000],
  [0, 10_000],
]

const amounts = ({ quantities }: FootingSelection) => Object.fromEntries(quantities.map(({ key, qty }) => [key, qty]))

describe('slabs', () => {
  test('a clad house of 12 × 10 m on class M is a standard design', () => {
    const footing = select({ ground: { siteClass: 'M' }, outline: box(12_000, 10_000) })
    expect(footing).toMatchObject({
      route: 'hp-4.2',
      system: 'stiffened-raft',
      construction: 'CF',
      reasons: [],
      source: 'ABCB Housing Provisions 2022, Table 4.2.14c',
      raft: { D: 300, reo: '3-L11TM', mesh: 'SL72', internalLinesX: [6000], internalLinesY: [5000] },
    })
    expect(footing).not.toHaveProperty('strip')
    // 120 m² × 0.1, and 44 + 22 m of beam 0.3 × 0.2 below it
    expect(amounts(footing)).toEqual({
      'concrete.n20': 16.76,
      'reo.mesh.sl72': 10,
      'reo.beam.l11tm': 72.6,
      'reo.bar-chairs': 188,
      'membrane.vapour-barrier': 172,
      'excavation.beams': 3.96,
      'concrete.pump': 1,
    })
  })

  test('internal beams make equal bays no longer than the spacing', () => {
    expect(select({ ground: { siteClass: 'M' }, outline: box(12_001, 5000) }).raft).toMatchObject({
      internalLinesX: [4000, 8001],
      internalLinesY: [],
    })
    const { raft, notes } = select({ ground: { siteClass: 'S' }, outline: box(12_000, 10_000) })
    expect([raft?.internalLinesX, notes[0]]).toEqual([
      [],
      'Class S: internal beam spacing per ABCB Housing Provisions 2022, Table 4.2.14b; the edge beam is 300 × 300.',
    ])
  })

  test.each<[string, Case, string | null, number]>([
    ['18 m long', { outline: box(18_000, 8000) }, null, 7],
    ['longer', { outline: box(18_250, 8000) }, 'The slab is 18.3 m long', 7],
    ['an L', { outline: L }, null, 8],
    ['a U', { outline: U }, '2 re-entrant corners', 8],
    ['a waffle raft', { level: { foundation: { system: 'waffle-raft' } } }, 'A waffle raft has no', 7],
    ['piers under a slab', { level: { foundation: { system: 'piers' } } }, 'This footing system has no', 7],
    ['class H1', { ground: { siteClass: 'H1' } }, 'Class H1 is outside', 0],
    ['no class', { ground: { siteClass: undefined } }, 'No site class', 0],
  ])('%s', (_, { ground, ...more }, reason, quantities) => {
    const footing = select({ ...more, ground: { siteClass: 'M', ...ground } })
    expect(footing.reasons).toEqual(reason ? [expect.stringContaining(reason)] : [])
    expect([footing.route, footing.quantities.length]).toEqual([reason ? 'engineer' : 'hp-4.2', quantities])
  })

  test('re-entrant corners are those of the outer walls', () => {
    const [wall] = foundationLoads(steelHouse()).walls
    if (!wall) throw new Error('no wall')
    const corners = [box(9000, 6000), L, U].map((outline) => {
      const inner = { ...wall, external: false, a: [6000, 0] as PlanPoint, b: [6000, 5000] as PlanPoint }
      return reentrantCorners({ walls: [inner, ...wallsAround(outline, { ...wall, external: true })] })
    })
    expect(corners).toEqual([0, 1, 2])
  })

  test('strips under the bearing walls', () => {
    const footing = select({
      level: { foundation: { system: 'strip' } },
      ground: { siteClass: 'S' },
      outline: box(12_000, 8000),
    })
    expect(footing).toMatchObject({ route: 'hp-4.2', strip: { D: 400, B: 300 }, notes: [] })
    expect(amounts(footing)).toEqual({ 'concrete.n20': 5.28, 'reo.beam.3-l8tm': 88, 'excavation.footings': 5.7 })
  })

  test('no standard footing gets smaller on worse ground', () => {
    for (const rows of [HP_STIFFENED_RAFT, HP_STRIP_FOOTINGS]) {
      for (const type of ['CF', 'AMV', 'MV', 'AFM', 'FM']) {
        const depths = rows.filter((row) => row.type === type).map(({ D }) => D)
        expect(depths).toEqual([...depths].sort((one, other) => one - other))
      }
    }
  })

  test('the walls tell how a house is built', () => {
    const built = (structure: WallStructure) =>
      constructionType(drawnPlan({ a: [0, 0], b: [9000, 0] }, { w: ['a', 'b', { structure }], plain: ['b', 'a'] }))
    const walls: WallStructure[] = [
      {},
      { cladding: 'brick' },
      { construction: 'brick-veneer' },
      { construction: 'block' },
    ]
    expect(walls.map(built)).toEqual(['CF', 'MV', 'MV', 'FM'])
  })

  test('a brick wall that comes down has no say in the footings', () => {
    const beside = (phase: PlanPhase) => {
      const house = steelHouse()
      const plan = house.foundationInputs.groundPlan
      plan?.nodes.push({ id: 'far', p: [6000, 25_000] })
      plan?.walls.push({ id: 'old', a: 'n3', b: 'far', t: 230, type: 'existing', phase, structure: { construction: 'cavity-brick', external: true } }) // biome-ignore format: a row
      return designFoundation(house)
    }
    const { loads, footing } = designFoundation(steelHouse())
    expect(beside('demolish')).toMatchObject({ loads, footing })
    expect(beside('existing').footing.construction).toBe('FM')
  })
})

describe('footings on points', () => {
  const raised: Partial<PlanLevel> = { subfloor: 'bearers-on-stumps' }
  const onPosts = (...kN: number[]) => {
    const house = steelHouse()
    house.foundationInputs.posts = kN.map((load, index) => ({
      id: `p${index}`,
      label: `Post ${index}`,
      level: 0,
      at: [index * 1000, 0],
      kN: load,
      role: 'subfloor',
    }))
    return house
  }

  test('a pad is as large as its load and the ground ask', () => {
    const pads = (bearingKPa: number) =>
      select({ house: onPosts(10, 20, 25, 90), level: raised, ground: { siteClass: 'A', bearingKPa } })
    expect(pads(100).points?.map(({ padMm }) => padMm)).toEqual([400, 450, 500, 950])
    expect(pads(50).points?.map(({ padMm }) => padMm)).toEqual([450, 650, 750, 1350])
    const unknown = pads(0)
    expect(unknown.points?.map(({ padMm }) => padMm)).toEqual([null, null, null, null])
    expect(unknown.notes).toEqual([expect.stringContaining('No allowable bearing recorded')])
  })

  test('stumps off the cyclones, piers in them', () => {
    const house = onPosts(20, 20)
    expect(select({ house, level: raised })).toMatchObject({ route: 'points', system: 'pads-and-stumps' })
    house.wind = resolveSiteWind({ windClass: 'C2' })
    const cyclonic = select({ house, level: raised })
    expect([cyclonic.system, cyclonic.reasons[0]]).toEqual(['piers', expect.stringMatching(/^Cyclonic site \(C2\)/)])
    expect(amounts(cyclonic)).toEqual({
      'foundation.piers': 2,
      'concrete.n20': 0.52,
      'reo.pier-cage': 2,
      'foundation.support-connection': 2,
    })
  })

  test('a post on the joint of two modules gets one footing for both', () => {
    const house = moduleHouse()
    const places: PlanPoint[] = [
      [150, 150],
      [3000, 150],
      [5850, 150],
      [150, 3850],
      [3000, 3850],
      [5850, 3850],
    ]
    const plan = house.foundationInputs.groundPlan
    if (plan?.structure) plan.structure.posts = places.map((p, index) => ({ id: `p${index}`, p, role: 'support' }))
    house.wind.qu = 8 // so that the modules are lifted
    if (plan) plan.level.foundation = { underfloorMm: 600 }

    const { modules } = designModules(house, foundationLoads(house))
    const shared = modules.flatMap(({ supports }) => supports.filter(({ id }) => id === 'p1'))
    const footing = select({ house, ground: { siteClass: 'A', bearingKPa: 100 } })
    const point = footing.points?.find(({ id }) => id === 'p1')
    const [one, other] = shared
    expect(shared).toHaveLength(2)
    expect(one?.uplift).toBeGreaterThan(0)
    expect(point?.serviceKN).toBeCloseTo((one?.sls ?? 0) + (other?.sls ?? 0), 9)
    expect(point?.upliftKN).toBeCloseTo((one?.uplift ?? 0) + (other?.uplift ?? 0), 9)
    for (const { padMm, serviceKN } of footing.points ?? []) {
      expect(((padMm ?? 0) / 1000) ** 2 * 100).toBeGreaterThanOrEqual(serviceKN)
    }
    expect(amounts(footing)).toMatchObject({
      'foundation.pads': 6,
      'foundation.stumps': 6,
      'foundation.support-connection': 8,
      'precast.module-floor': 2,
      'precast.module-floor-area': 24,
      'precast.lift-inserts': 8,
    })
  })

  test('modules that nobody drew are listed with nothing', () => {
    const footing = select({ level: { subfloor: 'precast-module' } })
    expect(amounts(footing)).toMatchObject({ 'foundation.pads': 0, 'precast.module-floor': 0, 'transport.module': 0 })
    expect(amounts(footing)).not.toHaveProperty('precast.cast-in')
  })
})
