import { expect, test } from 'vitest'
import { locateInPlan } from '@/domain/plans/locate-in-plan'
import { roomAtPoint } from '@/domain/plans/placements'
import type { FloorPlan, PlanDevice, PlanOpening, PlanPoint, PlanRoom } from '@/domain/plans/plan-record'
import { accessFindings, roomGraph } from '@/domain/plans/room-access'
import { planRoomCirculation, planRoomUse } from '@/domain/plans/room-uses'
import { boxPlan, drawnPlan } from '@/tests/plans'

test.each([
  ['Staff WC', 'sanitary'],
  ["Cleaner's store", 'cleaner'],
  ['Kitchen store', 'food'],
  ['Staff room', 'staff'],
  ['Office', null],
])('the use of a room named %s', (name, use) => {
  expect(planRoomUse({ name })).toBe(use)
  expect(planRoomUse({ name, use: 'plant' })).toBe('plant')
})

test('a hallway is there to pass through, unless the plan says otherwise', () => {
  expect(planRoomCirculation({ name: 'Hallway' })).toBe(true)
  expect(planRoomCirculation({ name: 'Hallway', circulation: false })).toBe(false)
})

type Opening = [wall: string, kind?: PlanOpening['kind']]

/** Three rooms in a row, from west to east. "in" is the outside wall of the first, "ab" and "bc" are between them. */
function threeRooms(names: [string, string, string], openings: Opening[], more: Partial<PlanRoom> = {}): FloorPlan {
  const across = [0, 1, 2, 3]
  const nodes = Object.fromEntries(
    across.flatMap((x): [string, PlanPoint][] => [
      [`n${x}`, [x * 3000, 0]],
      [`s${x}`, [x * 3000, 3000]],
    ]),
  )
  const outside = [1, 2, 3].flatMap((x) => [
    [`north${x}`, [`n${x - 1}`, `n${x}`]],
    [`south${x}`, [`s${x - 1}`, `s${x}`]],
  ])
  const upright = ['in', 'ab', 'bc', 'end'].map((id, x) => [id, [`n${x}`, `s${x}`]])
  return drawnPlan(nodes, Object.fromEntries([...outside, ...upright]), {
    rooms: names.map((name, x) => ({ id: `r${x}`, name, number: '', seed: [x * 3000 + 1500, 1500], ...more })),
    openings: openings.map(([wall, kind = 'door'], index) => ({
      ...{ id: `o${index}`, wall, kind },
      ...{ offset: 500, w: 820, h: 2040, sill: 0 },
    })),
  })
}

test.each<[string, [string, string, string], Opening[], string[]]>([
  ['no doors at all', ['Shop', 'Office', 'Bar'], [], []],
  [
    'windows alone',
    ['Shop', 'Office', 'Bar'],
    [
      ['in', 'window'],
      ['ab', 'garage-door'],
    ],
    [],
  ],
  ['doors only inside', ['Shop', 'Office', 'Bar'], [['ab']], ['no-exit']],
  ['a room without a door', ['Shop', 'Office', 'Bar'], [['in'], ['ab']], ['unreachable r2']],
  ['a toilet on the way', ['Shop', 'WC', 'Bar'], [['in'], ['ab'], ['bc']], ['through-sanitary r2 r1']],
  ['a toilet behind a toilet', ['Shop', 'WC', 'Shower'], [['in'], ['ab'], ['bc']], []],
  ['two ways', ['Shop', 'WC', 'Bar'], [['in'], ['ab'], ['bc'], ['end']], []],
  [
    'a surgery and a cleaner on the way',
    ['Surgery', 'Cleaner', 'Bar'],
    [['in'], ['ab'], ['bc']],
    ['through-cleaner r2 r1', 'through-clinical r1 r0', 'through-clinical r2'],
  ],
  ['a toilet at the kitchen', ['Shop', 'Kitchen', 'WC'], [['in'], ['ab'], ['bc']], ['sanitary-into-food r2 r1']],
  ['a shutter between them', ['Shop', 'Kitchen', 'WC'], [['in'], ['ab'], ['bc', 'roller-shutter']], []],
])('the ways through a plan with %s', (_, names, openings, expected) => {
  const findings = accessFindings(threeRooms(names, openings))
  expect(findings.map(({ code, room, through }) => [code, room, through].filter(Boolean).join(' '))).toEqual(expected)
})

test('what blocks the way is named, and blocks nothing when it is there to pass through', () => {
  const plan = (more?: Partial<PlanRoom>) => threeRooms(['Shop', 'WC', 'Bar'], [['in'], ['ab'], ['bc']], more)
  expect(accessFindings(plan())[0]?.message).toBe('the only way into Bar is through a sanitary compartment (WC)')
  expect(accessFindings(plan({ circulation: true }))).toEqual([])
})

test('a large tenancy with one way out is asked about a second', () => {
  const codes = (areaM2: number, ...doors: Opening[]) =>
    accessFindings(threeRooms(['Shop', 'Office', 'Bar'], [['ab'], ['bc'], ...doors]), { areaM2 }).map(({ message }) =>
      message.slice(0, 6),
    )
  expect([codes(250.4, ['in']), codes(200, ['in']), codes(250, ['in'], ['end'])]).toEqual([['250 m²'], [], []])
})

test('the door of a room that stands free in another leads into that one', () => {
  const door = { kind: 'door', offset: 100, w: 820, h: 2040, sill: 0 } as const
  const core = drawnPlan(
    { p: [1000, 1000], q: [3000, 1000], r: [3000, 2000], s: [1000, 2000], m: [2000, 1000], n: [2000, 2000] },
    { pm: ['p', 'm'], mq: ['m', 'q'], qr: ['q', 'r'], rn: ['r', 'n'], ns: ['n', 's'], sp: ['s', 'p'], mn: ['m', 'n'] },
  )
  const shop = boxPlan()
  const room = (id: string, name: string, x: number): PlanRoom => ({ id, name, number: '', seed: [x, 1500] })
  const plan: FloorPlan = {
    ...shop,
    nodes: [...shop.nodes, ...core.nodes],
    walls: [...shop.walls, ...core.walls],
    rooms: [room('shop', 'Shop', 500), room('wc', 'WC', 1500), room('store', 'Store', 2500)],
    openings: [
      { ...door, id: 'in', wall: shop.walls[0]?.id ?? '' },
      { ...door, id: 'wc', wall: 'sp' },
      { ...door, id: 'store', wall: 'mn' },
    ],
  }
  expect(roomGraph(plan)).toMatchObject({ entries: ['shop'], exteriorOpenings: ['in'] })
  expect(accessFindings(plan, { areaM2: 250 }).map(({ code, room }) => [code, room])).toEqual([
    ['through-sanitary', 'store'],
    ['single-exit', null],
  ])
  const at = (x: number) => roomAtPoint(plan, [x, 1500])?.id
  expect([500, 1500, 2500].map(at)).toEqual(['shop', 'wc', 'store'])
  const basin: PlanDevice = { id: 'd1', layer: 'hydraulic', type: 'FW', p: [1500, 1500], rot: 0, mount: 'floor' }
  expect(locateInPlan({ ...plan, devices: [basin] }, { device: 'd1' })?.room?.name).toBe('WC')
})
