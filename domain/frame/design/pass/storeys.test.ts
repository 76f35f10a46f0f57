import { describe, expect, test } from 'vitest'
import { designHouseFrame } from '@/domain/frame/design/design-house-frame'
import { startPass } from '@/domain/frame/design/pass/start-pass'
import { storeyStage } from '@/domain/frame/design/pass/storeys'
import type { FrameSpec } from '@/domain/frame/records/house-frame-design'
import type { FloorPlan, PlanLevel } from '@/domain/plans/plan-record'
import { linePlan } from '@/tests/plans'

const house = (storey: number, level: Partial<PlanLevel> = {}, more: Partial<FloorPlan> = {}): FloorPlan =>
  linePlan(
    { N: [0, 0, 6000, 0], E: [6000, 0, 6000, 4000], S: [6000, 4000, 0, 4000], W: [0, 4000, 0, 0] },
    { level: { name: '', ffl: 0, ceilingH: 2400, storey, ...level }, ...more },
  )

const framed = (plans: FloorPlan[], spec: Partial<FrameSpec> = {}) => {
  const pass = startPass(plans, { material: 'timber', ...spec }, new Map(), null)
  storeyStage(pass)
  return pass.storeys
}

describe('plans become storeys', () => {
  test('with names, label prefixes and what was set for their walls', () => {
    const storeys = framed([house(0), house(1, { name: 'Loft' })], {
      walls: { wallTypeByWall: { S: 'steel-fire-92' } },
      overrides: {
        walls: {
          N: { spacing: 300, external: false },
          '1/N': { wallType: 'steel-fire-92', bracing: { type: 'none' } },
        },
      },
    })
    expect(storeys.map(({ name, prefix }) => [name, prefix])).toEqual([
      ['Ground', 'G.'],
      ['Loft', 'L1.'],
    ])
    expect(
      storeys.map(({ byWall, wallTypeByWall, externalByWall }) => [byWall, wallTypeByWall, externalByWall]),
    ).toEqual([
      [{ N: { spacing: 300 } }, { S: 'steel-fire-92' }, { N: false }],
      [{}, { N: 'steel-fire-92' }, {}],
    ])
    expect(framed([house(0)])[0]).toMatchObject({ name: 'Ground', prefix: '' })
  })

  test('and footprints that the roof is laid on, with the beams that carry it', () => {
    const beams = [
      { id: 'R', a: [0, 2000], b: [6000, 2000], role: 'roof' },
      { id: 'F', a: [0, 2000], b: [6000, 2000], role: 'floor-bearer' },
    ] satisfies NonNullable<FloorPlan['structure']>['beams']
    const fp = framed([house(0, {}, { structure: { beams } })])[0]?.fp
    expect([fp?.xs, fp?.ys, fp?.skew]).toEqual([[6045, -45], [-45, 4045], false])
    expect(fp?.walls.map(({ wallId }) => wallId)).toEqual(['N', 'E', 'S', 'W', 'beam:R'])
    expect([fp?.inside([3000, 2000]), fp?.inside([7000, 2000])]).toEqual([true, false])
  })
})

describe('storeys stand on each other', () => {
  // Plates at 2440, joists of 190, flooring of 19
  test.each<[string, number, string[]]>([
    ['50 off', 2699, []],
    [
      '51 off',
      2700,
      [
        "Level 1: the plan says FFL 2700, the frame stacks to 2649 (Ground plates 2440 + 190 joists + 19 flooring) — the frame's figure is used.",
      ],
    ],
    ['not drawn', 0, []],
  ])('the drawn floor level is %s', (_, ffl, warnings) => {
    const spec: FrameSpec = { material: 'timber', floor: { section: 'mgp10-190x45' } }
    const design = designHouseFrame([house(0), house(1, { ffl })], spec)
    expect(design.levels[1]).toMatchObject({ baseY: 2649, floorDepth: 209, plateLevel: 5089 })
    expect(design.warnings.filter((warning) => warning.includes('FFL'))).toEqual(warnings)
  })

  test('on a floor of unknown section a storey still stands on joists of usual depth', () => {
    const design = designHouseFrame([house(0), house(1)], { material: 'timber', floor: { section: 'Oak' } })
    expect([design.floors, design.levels[1]?.baseY]).toEqual([[], 2440 + 240 + 19])
  })
})

test('roof blocks that are drawn take the place of the automatic ones, on their storey', () => {
  const rect = { x0: 0, x1: 6000, y0: 0, y1: 4000 }
  const roof = { pitchDeg: 12, overhang: 600, blocks: [{ id: 'A', rect, form: 'flat' as const }] }
  const small = linePlan(
    { N: [0, 0, 3000, 0], E: [3000, 0, 3000, 4000], S: [3000, 4000, 0, 4000], W: [0, 4000, 0, 0] },
    { level: { name: '', ffl: 0, ceilingH: 2400, storey: 1 } },
  )
  const design = designHouseFrame([house(0, {}, { roof }), small], { material: 'timber' })
  expect(design.roof.blocks.map(({ id, kind, pitchDeg, level }) => [id, kind, pitchDeg, level])).toEqual([
    ['A', 'skillion', 5, 0],
    ['L1R1', 'gable', 22.5, 1],
  ])
  expect(design.assumptions).toContain(
    'Ground roof: 1 block as drawn on the plan (A) — the automatic layout is not used on this storey.',
  )
  expect(design.warnings).toContain(
    "Ground: the plan's roof says 600 eaves, the frame is set to 450 — the frame's figure is used (one eaves for the whole roof).",
  )
})
