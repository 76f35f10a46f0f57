import { expect, test } from 'vitest'
import { planReferenceErrors } from '@/domain/plans/plan-reference-errors'
import { boxPlan, drawnPlan } from '@/tests/plans'

const rect = (width: number, depth: number) => ({ x0: width, y0: 0, x1: 0, y1: depth })

test('ids that lead nowhere or stand twice are told, and parts too small to be real', () => {
  const plan = drawnPlan({ a: [0, 0], b: [4000, 0] }, { w: ['x', 'y'] })
  const block = { id: 'b', form: 'gable' } as const
  expect(
    planReferenceErrors({
      ...plan,
      nodes: [...plan.nodes, ...plan.nodes],
      openings: [{ id: 'o', wall: 'v', offset: 0, w: 820, h: 2040, sill: 0, kind: 'door' }],
      roof: {
        blocks: [
          { ...block, rect: rect(300, 300) },
          { ...block, rect: rect(300, 299) },
        ],
      },
      structure: {
        voids: [{ id: 'v', kind: 'hatch', rect: rect(99, 100) }],
        beams: [{ id: 'm', role: 'roof', a: [0, 0], b: [0, 299.9] }],
      },
      devices: [{ id: 'd', layer: 'data', type: '?', p: [0, 0], rot: 0, mount: 'wall' }],
    }),
  ).toEqual([
    'walls.w.a: no node "x"',
    'walls.w.b: no node "y"',
    'openings.o.wall: no wall "v"',
    'nodes: duplicate id',
    'roof.blocks: duplicate id',
    'roof.blocks.b: a roof block must be at least 300 × 300',
    'structure.voids.v: a void must be at least 100 × 100',
    'structure.beams.m: a beam must be at least 300 long',
    'devices.d.type: no schedule row "?" — add it under schedules.types or use a catalogue code',
  ])
})

test.each([
  [0, '', 0],
  [0, 'Garage', 1],
  [-1, 'Garage', 1],
  [1, 'Ground', 0],
  [undefined, 'Ground', 0],
])('storey %s over "%s"', (storey, over, errors) => {
  const level = { name: 'Level', ffl: 0, ceilingH: 2700, over, ...(storey !== undefined && { storey }) }
  expect(planReferenceErrors(boxPlan({ level }))).toHaveLength(errors)
})
