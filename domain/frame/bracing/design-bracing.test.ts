import { expect, test } from 'vitest'
import { bracingHeightFactor, maxBracedLineSpacing, solidStretches } from '@/domain/frame/bracing/bracing-lines'
import { type BracingInput, designBracing } from '@/domain/frame/bracing/design-bracing'
import type { FramePanel, PlanPoint } from '@/domain/frame/records/frame-records'
import { timberHouse } from '@/tests/frames'

const [sample] = timberHouse().panels as [FramePanel]

/** 2700 high and without openings, its inner face lined with plasterboard. */
const panel = (label: string, origin: PlanPoint, dir: PlanPoint, length: number, more: Partial<FramePanel> = {}) => ({
  ...sample,
  label,
  wallId: label,
  origin,
  dir,
  length,
  params: { ...sample.params, openings: [] },
  ...more,
})

const north = panel('north', [0, 0], [1, 0], 6000)
const east = panel('east', [6000, 0], [0, 1], 4000)
const south = panel('south', [6000, 4000], [-1, 0], 6000)
const west = panel('west', [0, 4000], [0, -1], 4000)

/** Only the wind along x pushes. */
const storey = (more: Partial<BracingInput> = {}): BracingInput => ({
  level: 0,
  panels: [north, east, south, west],
  memberT: () => 45,
  area: { x: 10, y: 0 },
  pressure: { x: 0.9, y: 0.9 },
  material: 'timber',
  ...more,
})

const inBrief = ({ elements }: ReturnType<typeof designBracing>, wind: 'x' | 'y' = 'x') =>
  elements
    .filter((element) => element.wind === wind)
    .map(({ panel, x0, x1, type, capacityKN }) => [panel, x0, x1, type, capacityKN])

test('a taller wall braces less', () => {
  const heights = [2400, 2700, 3300, 4000, 5400, 10_000]
  const factors = [1, 1, 0.8, 0.68, 0.5, 0.3]
  expect(heights.map(bracingHeightFactor)).toEqual(factors.map((factor) => expect.closeTo(factor, 9)))
})

test('how far braced lines may be apart', () => {
  const site = { quKPa: 1.23, depthMm: 10_000, pitchDeg: 20 }
  expect(maxBracedLineSpacing({ ...site, windClass: 'N4', lowerStorey: true }).mm).toBe(11_500)
  expect(maxBracedLineSpacing({ ...site, windClass: 'N2' }).mm).toBe(9000)
  expect(maxBracedLineSpacing({ ...site, windClass: 'N3' }).mm).toBe(9000)
  expect(maxBracedLineSpacing({ windClass: 'C3', quKPa: 3.7, depthMm: 10_040, pitchDeg: 40 })).toEqual({
    mm: 4200, // 1.56 × 10.04 / 3.7 = 4.233 m
    basis:
      'estimated from AS 1684 Tables 8.20/8.21 cells (10 m ceiling depth, 35°) — enter the table value to replace it',
  })
})

test('bracing keeps clear of the studs beside an opening', () => {
  const openings = [{ x: 1000, w: 900, h: 2100 }]
  const wall = panel('w', [0, 0], [1, 0], 4000, { params: { ...sample.params, openings } })
  expect(solidStretches(wall, 90)).toEqual([
    [0, 820],
    [2080, 4000],
  ])
  expect(solidStretches(north, 90)).toEqual([[0, 6000]])
})

test('the outermost walls are braced, after plasterboard has taken its half', () => {
  const design = designBracing(storey())
  expect(inBrief(design)).toEqual([
    ['north', 0, 3000, 'strap-x', 4.5],
    ['north', 3000, 6000, 'strap-x', 4.5],
    ['south', 0, 3000, 'strap-x', 4.5],
    ['south', 3000, 6000, 'strap-x', 4.5],
  ])
  expect(design.elements[0]).toMatchObject({ id: 'brace:1', wallId: 'north', kind: 'strap', wind: 'x', user: false })
  expect(design.directions[0]).toEqual({
    level: 0,
    wind: 'x',
    areaM2: 10,
    pressureKPa: 0.9,
    demandKN: 9,
    nominalKN: 4.5,
    structuralKN: 18,
    status: 'pass',
    maxGap: 4000,
    detail:
      'Wind along x: 10 m² × 0.9 kPa = 9 kN; nominal linings 4.5 kN (of 5.4, capped at half); ' +
      'structural 18 kN in 4 bracing walls across 2 lines; ' +
      'widest gap between braced lines 4000 (limit 9000, AS 1684.2 cl 8.3.6.7 (N1/N2)).',
  })
  expect(design.directions[1]).toMatchObject({ wind: 'y', demandKN: 0, status: 'pass', maxGap: 6000 })
  expect(design.warnings).toEqual([])
})

test('a steel strap holds what it can pull at its slope, and its wall is held down for that', () => {
  const design = designBracing(storey({ material: 'steel', area: { x: 4, y: 0 } }))
  // 5.1 kN × 3000 / √(3000² + 2700²), and × 2700 / 3000
  expect(design.elements[0]).toMatchObject({ type: 'lgs-strap-30x08', capacityKN: 3.8, holdDownKN: 3.4 })
  const short = panel('short', [0, 0], [1, 0], 1300)
  expect(designBracing(storey({ material: 'steel', panels: [short] })).elements).toEqual([])
})

test('the next stronger type is tried from the start, and no number is used twice in a house', () => {
  const counter = { nextBracing: 1 }
  const spec = { nominal: false }
  const ground = designBracing(storey({ counter, spec, area: { x: 30, y: 0 } })) // 27 kN: 18 of straps, 36 of plywood
  expect(inBrief(ground)).toEqual([
    ['north', 0, 6000, 'ply-3.4', 18],
    ['south', 0, 6000, 'ply-3.4', 18],
  ])
  expect(ground.elements[0]?.id).toBe('brace:5')
  const alone = designBracing(storey({ spec }))
  for (const upper of [storey({ counter, spec, level: 1 }), storey({ spec, level: 1 })]) {
    const below = upper.counter ? ground : alone
    const ids = [...below.elements, ...designBracing(upper).elements].map(({ id }) => id)
    expect(new Set(ids).size).toBe(ids.length)
  }

  const weak = designBracing(storey({ spec: { ...spec, order: ['timber-brace'] }, area: { x: 30, y: 0 } }))
  expect(weak.directions[0]?.status).toBe('fail')
  expect(weak.warnings).toEqual([
    'Level 0, wind along x: the walls parallel to the wind cannot supply 27 kN of bracing with the types allowed — add bracing walls (solid internal walls), use a stronger type, or have the engineer design it.',
  ])
})

test('sheets brace a steel frame only when they are named, and what is for timber never does', () => {
  const steel = storey({ material: 'steel', spec: { order: ['strap-x', 'ply-3.4'] } })
  expect(new Set(designBracing(steel).elements.map(({ type }) => type))).toEqual(new Set(['ply-3.4']))
})

test('walls inside the house close wide gaps, the one nearest to the middle first', () => {
  const inner = [1000, 2200, 3000].map((y) => panel(`in${y}`, [0, y], [1, 0], 2000, { external: false }))
  const panels = [north, ...inner, south]
  const design = designBracing(storey({ panels, spec: { order: ['ply-3.4'], maxLineSpacing: 2500 } }))
  expect(inBrief(design).map(([label]) => label)).toEqual(['north', 'south', 'in2200'])

  const open = designBracing(storey({ spec: { maxLineSpacing: 2500 } }))
  expect(open.directions[0]).toMatchObject({ status: 'fail', maxGap: 4000 })
  expect(open.warnings[0]).toBe(
    'Level 0, wind along x: braced wall lines are 4000 apart (limit 2500) — add a bracing wall between them.',
  )
})

test('what a person braced stays, and what is wrong with it is said', () => {
  const openings = [{ x: 1500, w: 900, h: 2100 }]
  const entrance = { ...north, params: { ...north.params, openings } }
  const design = designBracing(
    storey({
      panels: [entrance, east, south, west],
      byWall: {
        north: {
          type: 'ply-6.0',
          segments: [
            { x0: 3000, x1: 1000 },
            { x0: 5800, x1: 7000 },
            { x0: 0, x1: 900, type: 'glue' },
          ],
        },
        south: { type: 'ply-3.4' },
        east: { type: 'none' },
        west: { type: 'constructor' },
      },
    }),
  )
  expect(inBrief(design)).toEqual([
    ['north', 1000, 3000, 'ply-6.0', 10.4],
    ['south', 0, 6000, 'ply-3.4', 18],
  ])
  expect(design.elements.filter(({ user }) => user)).toHaveLength(2)
  expect(inBrief(design, 'y').map(([label]) => label)).toEqual(['west'])
  expect(design.warnings).toEqual([
    'Wall north: the bracing wall 5800–6000 is too short for Structural plywood, close-nailed, 13 kN ends (h) Method B (min 900).',
    "Wall north: unknown bracing type 'glue'.",
    "Wall west: unknown bracing type 'constructor'.",
  ])
})

test('a storey without walls along the wind', () => {
  const design = designBracing(storey({ panels: [east, west] }))
  expect(design.directions[0]).toMatchObject({ status: 'fail', structuralKN: 0, maxGap: 0 })
  expect(design.warnings[0]).toContain('cannot supply 9 kN of bracing')
})
