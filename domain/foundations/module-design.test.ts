import { describe, expect, test } from 'vitest'
import { designModules } from '@/domain/foundations/module-design'
import { handling, stressLimits } from '@/domain/foundations/module-handling'
import { edgeNote } from '@/domain/foundations/module-texts'
import { designHouseFrame } from '@/domain/frame/design/design-house-frame'
import { foundationLoads } from '@/domain/frame/footing-loads/foundation-loads'
import type { HouseFrameDesign } from '@/domain/frame/records/house-frame-design'
import type { PlanLevel, PlanModule, PlanPoint, PlanRect, PlanStructure } from '@/domain/plans/plan-record'
import { proposeModules } from '@/domain/plans/propose-modules'
import { sum } from '@/domain/shared/numbers'
import { moduleHouse, steelHouse } from '@/tests/frames'
import { linePlan } from '@/tests/plans'

const design = (house: HouseFrameDesign) => designModules(house, foundationLoads(house))

/** The house of two modules, 3000 × 4000 each, with something changed on its plan. */
function houseWith(structure: PlanStructure, foundation?: PlanLevel['foundation']): HouseFrameDesign {
  const house = moduleHouse()
  const plan = house.foundationInputs.groundPlan
  if (plan)
    Object.assign(plan, { structure: { ...plan.structure, ...structure }, level: { ...plan.level, foundation } })
  return house
}

const first = (structure: PlanStructure, foundation?: PlanLevel['foundation']) => {
  const [module] = design(houseWith(structure, foundation)).modules
  if (!module) throw new Error('no module was designed')
  return module
}

const left: PlanRect = { x0: 0, y0: 0, x1: 3000, y1: 4000 }
const withFloor = (floor: PlanModule['floor']): PlanStructure => ({ modules: [{ id: 'm1', rect: left, floor }] })
const posts = (...places: PlanPoint[]) =>
  places.map((p, index) => ({ id: `p${index + 1}`, p, role: 'support' as const }))

test('a house without modules has none', () => {
  expect(design(steelHouse())).toEqual({ modules: [], marriageLines: [], uncovered: [], warnings: [], assumptions: [] })
})

test('a module weighs its floor and its part of the house, and its supports carry all of it', () => {
  const house = moduleHouse()
  const loads = foundationLoads(house)
  const { modules, uncovered, warnings } = designModules(house, loads)
  const [one, other] = modules
  // 12 m² × 0.15 m × 25 kN/m³, and half of every wall load: the joint runs through the middle
  expect(one?.weight).toMatchObject({ floor: 45, fitout: 6, floorAbove: 0 })
  expect([one?.weight, uncovered]).toEqual([other?.weight, []])
  expect(sum(modules.map(({ weight }) => weight.walls + weight.roof))).toBeCloseTo(loads.totals.lineG, 0)
  for (const { supports, weight } of modules) {
    expect(Math.abs(sum(supports.map(({ G }) => G)) - weight.G)).toBeLessThan(0.4)
    expect(Math.abs(sum(supports.map(({ Q }) => Q)) - weight.Q)).toBeLessThan(0.4)
  }
  expect(one?.cog[0]).toBeLessThan(1500) // its outer wall pulls it over
  // Two of the four inserts may carry it all.
  const inserts = one?.castIns.filter(({ kind }) => kind === 'lift').map(({ kN }) => kN)
  expect(inserts).toEqual(Array(4).fill(one?.lift.perInsertFixedKN))
  expect(warnings.slice(-2)).toEqual([
    "Marriage line Module m1 | Module m2: panels w1 (joint on wall w1 at 3045), w3 (joint on wall w3 at 3045) run across it — add a panel joint there to the wall's joints (Selected → joints, keeping the others) so each module carries its own panel.",
    "Marriage line Module m1 | Module m2: walls w1, w3 cross it — each module's panel ends at the line, with a site joint (and a tie) across it.",
  ])
})

test('every load of a designed house stands on a module, and every hold-down is cast into one', () => {
  const plan = linePlan({
    n: [0, 0, 12_000, 0],
    e: [12_000, 0, 12_000, 8000],
    s: [12_000, 8000, 0, 8000],
    w: [0, 8000, 0, 0],
    middle: [0, 4000, 12_000, 4000],
    across: [5000, 0, 5000, 8000],
  })
  const house = designHouseFrame(
    { ...plan, structure: { modules: proposeModules(plan) } },
    { material: 'timber', site: { windClass: 'N3' } },
  )
  const loads = foundationLoads(house)
  const { modules, marriageLines, uncovered } = designModules(house, loads)
  const onModules = sum(modules.map(({ weight }) => weight.walls + weight.roof + weight.floorAbove))
  expect(Math.abs(onModules - loads.totals.lineG)).toBeLessThan(1)
  expect([modules.length, uncovered]).toEqual([2, []])
  expect(marriageLines).toMatchObject([{ lengthMm: 12_000, wallsOn: ['middle', 'middle:2'] }])
  const castIn = new Set(modules.flatMap(({ castIns }) => castIns.map(({ at }) => `${at}`)))
  const held = [...loads.holdDowns, ...loads.anchors]
  expect(held.length).toBeGreaterThan(20)
  expect(held.filter(({ at }) => !castIn.has(`${at}`))).toEqual([])
})

describe('supports', () => {
  test('drawn posts count up to 100 beside the floor', () => {
    const corners: PlanPoint[] = [
      [150, -100],
      [2850, 150],
      [150, 3850],
      [2850, 3850],
    ]
    const { supports, supportsProposed, flags } = first({ posts: posts(...corners, [1500, -101]) })
    expect(supports.map(({ id, at, declared }) => [id, at, declared])).toEqual(
      corners.map((at, index) => [`p${index + 1}`, at, true]),
    )
    expect([supportsProposed, flags.filter((text) => text.includes('declared'))]).toEqual([false, []])
  })

  test.each([
    [1, '1 support declared'],
    [3, '3 supports declared'],
  ])('%i are too few, and carry the module all the same', (count, text) => {
    const three: PlanPoint[] = [
      [150, 150],
      [2850, 150],
      [1500, 3850],
    ]
    const { supports, flags, weight } = first({ posts: posts(...three.slice(0, count)) })
    expect(flags).toContainEqual(`Module m1: ${text} — a module needs at least four.`)
    expect(sum(supports.map(({ G }) => G))).toBeCloseTo(weight.G, 0)
  })

  test('wind tips a module over the spread of its supports in the direction of the wind', () => {
    const house = houseWith({ posts: posts([150, 150], [2850, 150], [150, 3850], [2850, 3850]) })
    const upliftWith = (x: number, y: number) => {
      const loads = foundationLoads(house)
      const shear = [['x', x] as const, ['y', y] as const].map(([wind, demandKN]) => ({ wind, demandKN, walls: [] }))
      return designModules(house, { ...loads, shear }).modules[0]?.supports[0]?.uplift ?? 0
    }
    // Half of 100 kN at 1500 high, on the two supports of the first line
    const still = upliftWith(0, 0)
    expect(upliftWith(100, 0) - still).toBeCloseTo((50 * 1500) / 2700 / 2, 0)
    expect(upliftWith(0, 100) - still).toBeCloseTo((50 * 1500) / 3700 / 2, 0)
    expect(upliftWith(100, 100)).toBe(upliftWith(100, 0))
  })
})

test.each<[string, PlanLevel['foundation'], boolean]>([
  ['open when nobody says', { underfloorMm: 600 }, true],
  ['skirted', { underfloorMm: 600, enclosure: 'skirted' }, true],
  ['enclosed', { underfloorMm: 600, enclosure: 'enclosed' }, false],
  ['on the ground', {}, false],
])('wind under the floor: %s', (_, foundation, isLifted) => {
  const { assumptions, modules } = design(houseWith({}, foundation))
  expect((modules[0]?.uplift.underfloorKN ?? 0) > 0).toBe(isLifted)
  expect(assumptions[2]?.includes(', plus 0.7·qu under the raised floor (600 mm')).toBe(isLifted)
})

test('drilled anchors need their distance from the edge, cast ones do not', () => {
  const drilled = [44, 45, 89, 90].map((distance) => edgeNote(distance, 'post-installed').status)
  expect(drilled).toEqual(['fail', 'reduced', 'reduced', 'ok'])
  expect(edgeNote(10, 'cast-in').status).toBe('ok')
  // Half of a frame of 90, and the set-back
  const { edge, flags } = first(withFloor({ type: 'rc-solid', thickness: 200, frameSetbackMm: 40 }))
  expect([edge.distanceMm, flags]).toEqual([85, [`Module m1: ${edge.note}`]])
})

test('what holds the frame down is cast in up to 30 beside the floor, and farther out only at a corner', () => {
  const house = houseWith(withFloor({}))
  const loads = foundationLoads(house)
  const places: PlanPoint[] = [
    [-30, 2000],
    [-31, 2000],
    [-45, 0],
  ]
  const holdDowns = places.map((at) => ({ ...loads.holdDowns[0], at }) as (typeof loads.holdDowns)[0])
  const [module] = designModules(house, { ...loads, holdDowns, anchors: [] }).modules
  expect(module?.castIns.flatMap(({ kind, at }) => (kind === 'hold-down' ? [at] : []))).toEqual([places[0], places[2]])
})

test('only a solid slab is stressed, against what its concrete holds on the day of the lift', () => {
  const limits = stressLimits(25)
  expect(limits).toEqual({ noCrack: 2.1, crack: 3 })
  // 1000 × 100 mm: 1 kNm makes 0.6 MPa
  const status = (moment: number) => handling('', moment, 1000, 100, true, limits).status
  expect([3.5, 3.51, 5, 5.01].map(status)).toEqual(['ok', 'crack-risk', 'crack-risk', 'cracks'])

  const thin = first(withFloor({ type: 'rc-solid', thickness: 50 }))
  expect(thin.flags.filter((text) => text.includes('it cracks')).length).toBeGreaterThan(0)
  const { lift, transport, flags } = first(withFloor({ type: 'prestressed', thickness: 50 }))
  expect(new Set([...lift.cases, transport.case].map((one) => [one.status, one.stressMPa].join()))).toEqual(
    new Set(['maker,']),
  )
  expect(flags.filter((text) => text.includes('crack'))).toEqual([])
  expect(flags.at(-1)).toContain('can cut a tendon')
})

test('modules that nearly touch are joined, and one without an area is left out', () => {
  const beside = (rect: PlanRect) =>
    design(
      houseWith({
        modules: [
          { id: 'a', rect: left },
          { id: 'b', rect },
        ],
      }),
    )
  expect(beside({ x0: 3020, y0: 3699, x1: 6000, y1: 8000 }).marriageLines).toMatchObject([
    { id: 'a|b', from: [3000, 3699], to: [3000, 4000], lengthMm: 301 },
  ])
  expect(beside({ x0: 3021, y0: 0, x1: 6000, y1: 4000 }).marriageLines).toEqual([])
  expect(beside({ x0: 3000, y0: 3700, x1: 6000, y1: 8000 }).marriageLines).toEqual([])

  const { modules, warnings } = beside({ x0: 6000, y0: 4000, x1: 6000, y1: 0 })
  expect(modules.map(({ id }) => id)).toEqual(['a'])
  expect(warnings.slice(-2)).toEqual([
    'Wall w2 is outside every module — built on site, or a module is missing.',
    'Module b: has no area on the plan, so it is left out here — draw it again.',
  ])
})
