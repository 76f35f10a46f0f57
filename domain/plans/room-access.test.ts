import { expect, test } from 'vitest'
import type { FloorPlan, PlanOpening, PlanPoint, PlanRoom } from '@/domain/plans/plan-record'
import { accessFindings } from '@/domain/plans/room-access'
import { planRoomCirculation, planRoomUse } from '@/domain/plans/room-uses'
import { drawnPlan } from '@/tests/plans'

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
      id: `o${index}`,
      wall,
      kind,
      offset: 500,
      w: 820,
      h: 2040,
      sill: 0,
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
