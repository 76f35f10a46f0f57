import { expect, test } from 'vitest'
import {
  connectorsPerJoint,
  constructionHardware,
  constructionNotes,
  jointSchedule,
  resolveConstruction,
} from '@/domain/joinery/model/expansion/construction'

const run = (construction: object | undefined, params: object = {}, version = 9) => ({
  kind: 'cabinet_run',
  version,
  params: { w: 2400, d: 560, h: 720, construction, ...params },
})
const composite = (...models: object[]) => ({ kind: 'composite', children: models.map((model) => ({ at: [0, 0, 0], model })) }) // biome-ignore format: a row
const sections = [{ front: 'drawers' }, { front: 'door' }, { front: 'open' }]
const tower = run({ joints: 'cam' }, { bays: [{ front: 'door' }, { sections }, { front: 'door' }] })

test('a deeper joint takes more connectors', () => {
  expect([350, 351, 560, 650, 651].map(connectorsPerJoint)).toEqual([2, 3, 3, 3, 4])
})

test('joints at gables, dividers and rails', () => {
  expect(jointSchedule(tower)).toMatchObject([{ run: 'run', system: 'cam', joints: 12, connectors: 36 }])
  expect(constructionHardware(tower, 2)).toEqual([
    { description: 'Minifix 15 cam + connecting bolt', qty: 72, unit: 'set' },
    { description: 'Fluted dowel Ø8 × 30', qty: 72, unit: 'ea' },
  ])
})

test('several runs share one list of hardware, and one without a construction takes no part', () => {
  const both = composite(tower, run(undefined), tower)
  expect(jointSchedule(both).map((row) => row.run)).toEqual(['c0/', 'c2/'])
  expect(constructionHardware(both).map(({ qty }) => qty)).toEqual([72, 72])
  const none = run(undefined)
  expect([jointSchedule(none), constructionHardware(none), constructionNotes(none)]).toEqual([[], [], []])
})

test('only a unit on the wall hangs on a rail', () => {
  const rail = { joints: 'screw', hanging_rail: true }
  const onWall = run(rail, { mounting: 'wall' })
  expect(constructionHardware(onWall).at(-1)).toEqual({
    description: 'Steel hanging rail (cut to run length) + 2 adjustable hangers per carcass',
    qty: 2.4,
    unit: 'm',
  })
  expect(constructionNotes(composite(onWall, onWall))).toEqual([
    'Joints: Screwed 4 × 40',
    'Back: Captured back (housed between gables, top and bottom)',
    'Hanging rail along the back top; carcass hangers hook onto it',
  ])
  expect(constructionHardware(run(rail))).toHaveLength(1)
})

test.each([
  ['first version', {}, 1, 'Back: 6mm in a 6.5 × 10 groove, 10 from the rear edge of gables, top and bottom'],
  [
    'later',
    { back_setback: 20 },
    2,
    'Back: 16mm in a 16.5 × 10 groove, 30 from the rear edge of gables, top and bottom',
  ],
])('the groove of a back: %s', (_, params, version, note) => {
  expect(constructionNotes(run({ back: 'grooved' }, params, version))[1]).toBe(note)
})

test('words that are none take the usual construction', () => {
  expect(resolveConstruction({ joints: 'constructor', back: 'glued', hanging_rail: 'yes' })).toEqual({ joints: 'cam', back: 'captured', hanging_rail: false }) // biome-ignore format: a row
})
