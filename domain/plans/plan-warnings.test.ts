import { expect, test } from 'vitest'
import type { FloorPlan, PlanOpening, PlanWall } from '@/domain/plans/plan-record'
import { validatePlanWarnings } from '@/domain/plans/plan-warnings'
import { boxPlan, linePlan } from '@/tests/plans'

const messages = (plan: FloorPlan) => validatePlanWarnings(plan).map(({ message }) => message)

test('a stub is told once, and an open end with its gap', () => {
  const box = {
    w1: [0, 0, 4000, 0],
    w2: [4000, 0, 4000, 3000],
    w3: [4000, 3000, 0, 3000],
    w4: [0, 3000, 0, 0],
  } as const
  const lines = { ...box, stub: [4000, 0, 4200, 0], free: [1000, 1000, 1000, 2500] } as never
  expect(validatePlanWarnings(linePlan(lines))).toEqual([
    {
      level: 'warn',
      code: 'wall-overrun',
      message:
        'Wall stub runs 200mm past the corner at [4000, 0] and stops in nothing — a stub, not a wall: trim to corner',
      path: 'walls.stub',
      at: [4200, 0],
    },
    {
      level: 'warn',
      message:
        'Wall end at [1000, 1000] stops 1000mm short of the nearest wall — the region will not close, so its area is UNMEASURABLE',
      path: 'nodes.1000,1000',
      at: [1000, 1000],
    },
    {
      level: 'warn',
      message:
        'Wall end at [1000, 2500] stops 500mm short of the nearest wall — the region will not close, so its area is UNMEASURABLE',
      path: 'nodes.1000,2500',
      at: [1000, 2500],
    },
  ])
  expect(messages(linePlan({ w: [0, 0, 9000, 0] }))[0]).toBe(
    'Wall end at [0, 0] meets nothing — any region it bounds is UNMEASURABLE until it closes',
  )
})

test('rooms without a region, and rooms that share one', () => {
  const room = (name: string, x: number) => ({ id: name, name, number: '', seed: [x, 500] as [number, number] })
  expect(messages(boxPlan({ rooms: [room('Bath', 500), room('Shed', 9000), room('Hall', 900)] }))).toEqual([
    'Room "Shed" has its seed point at [9000, 500], which is not inside any closed region — it has no area',
    '"Bath" and "Hall" both sit in the same region — one of them will take the area and the other will report none',
  ])
})

test.each<[string, Partial<PlanOpening>, string[]]>([
  ['as long as its wall and 1 mm', { offset: 3001 }, []],
  ['longer', { offset: 3001.5 }, ['Opening o runs to 4002mm along a wall only 4000mm long — it extends past the end']],
  [
    'too high',
    { h: 2100, sill: 700 },
    ['Opening o reaches 2800mm in a wall only 2700mm high — it breaks through the head'],
  ],
  [
    'with a leaf of 900',
    { leaf: 900 },
    [
      'Door o gives about 830mm clear — AS 1428.1:2021 Cl 13 wants 850mm minimum, which needs a 920mm leaf once frame, hinge and stop are taken',
    ],
  ],
  ['with a leaf of 920', { leaf: 920 }, []],
  ['to the outside', { kind: 'external-door', leaf: 600 }, []],
])('a door %s', (_, more, expected) => {
  const door: PlanOpening = { id: 'o', wall: 'w1', offset: 100, w: 1000, h: 2040, sill: 0, kind: 'door' }
  expect(messages(boxPlan({ openings: [{ ...door, ...more }] }))).toEqual(expected)
})

test('a region that its walls fill, and a placement outside of every region', () => {
  const plan = boxPlan({
    rooms: [],
    placements: [
      { id: 'in', kind: 'equipment', p: [2000, 1500], rot: 0 },
      { id: 'out', kind: 'equipment', p: [-500, 1500], rot: 0 },
    ],
  })
  expect(messages(plan)).toEqual([
    'Placement out sits at [-500, 1500], outside every room — its setting-out dimensions will be meaningless',
  ])
  const thick = plan.walls.map((wall): PlanWall => ({ ...wall, t: 3100 }))
  expect(validatePlanWarnings({ ...plan, walls: thick, placements: [] })).toMatchObject([{ path: 'rooms' }])
})

test('a room that cannot be reached is told while no region leaks', () => {
  const rooms = [500, 3500].map((x) => ({ id: `r${x}`, name: `room ${x}`, number: '', seed: [x, 500] as never }))
  const entry = { id: 'o', wall: 'w1', offset: 10, w: 950, h: 2040, sill: 0, kind: 'external-door' } as const
  const walls = {
    w1: [0, 0, 1000, 0],
    w2: [1000, 0, 4000, 0],
    w3: [4000, 0, 4000, 3000],
    w4: [4000, 3000, 1000, 3000],
    w5: [1000, 3000, 0, 3000],
    w6: [0, 3000, 0, 0],
    w7: [1000, 0, 1000, 3000],
  } as never
  const expected = 'Room 3500 has no way through to the entry — it is drawn, closed and sealed off'
  expect(validatePlanWarnings(linePlan(walls, { rooms, openings: [entry] }))).toEqual([
    { level: 'warn', message: expected, path: 'rooms.r3500' },
  ])
  const leaking = linePlan({ ...(walls as object), free: [9000, 0, 12_000, 0] } as never, { rooms, openings: [entry] })
  expect(messages(leaking)).not.toContain(expected)
})
