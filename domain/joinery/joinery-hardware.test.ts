import { expect, test } from 'vitest'
import { styledFrontOrder } from '@/domain/joinery/front-order'
import { resolveFronts } from '@/domain/joinery/fronts'
import { buildHardwareSchedule, type HardwareScheduleInput, withStyledFronts } from '@/domain/joinery/hardware-schedule'
import {
  type DrawerSystemKey,
  drawerBackHeight,
  drawerSideHeight,
  drawerSideName,
  hangerPairs,
  hingesForLeaf,
  plinthLegCount,
  runnerNlForDepth,
} from '@/domain/joinery/joinery-hardware'

test.each([
  [600, 720, 2],
  [900, 900, 4],
  [600, 2100, 5],
  [700, 2100, 6],
  [1200, 2700, 6],
])('a leaf of %d × %d hangs on %d hinges', (w, h, hinges) => {
  expect(hingesForLeaf({ w, h, t: 18 })).toBe(hinges)
})

test.each<[DrawerSystemKey, number, string, number, number]>([
  ['antaro', 129, 'N', 68.5, 68.5],
  ['antaro', 130, 'M', 83, 84],
  ['antaro', 200, 'K', 115, 116],
  ['antaro', 300, 'D', 199, 199],
  ['legrabox', 299, 'K', 128.5, 128.5],
  ['legrabox', 350, 'F', 241, 241],
  ['arcitech', 150, '126', 126, 126],
])('%s behind a front of %d has the side %s', (system, front, name, side, back) => {
  expect([drawerSideName(system, front), drawerSideHeight(system, front), drawerBackHeight(system, front)]).toEqual([
    name,
    side,
    back,
  ])
})

test('runners, legs and hangers by the size of the unit', () => {
  expect([720, 600, 330, 329].map(runnerNlForDepth)).toEqual([650, 500, 270, null])
  expect([300, 600, 601, 1800].map(plinthLegCount)).toEqual([4, 4, 6, 8])
  expect([300, 900, 1800, 1801].map(hangerPairs)).toEqual([1, 1, 2, 3])
})

const NOTHING: HardwareScheduleInput = {
  leaves: [],
  drawers: 0,
  carcassDepth: 560,
  shelves: 0,
  legRunWidth: 0,
  liftUpBays: 0,
  slidingBays: 0,
  hangerRunWidth: 0,
}
const leaf = { w: 600, h: 720, t: 18 }

test('a schedule for three units of everything', () => {
  const schedule = buildHardwareSchedule({
    qty: 3,
    leaves: [leaf, { ...leaf, push: true }],
    drawers: 2,
    carcassDepth: 560,
    shelves: 1,
    legRunWidth: 601,
    liftUpBays: 1,
    slidingBays: 1,
    hangerRunWidth: 1000,
  })
  expect(schedule.map(({ qty, unit, description }) => `${qty} ${unit} ${description}`)).toEqual([
    '6 ea BLUM CLIP top BLUMOTION 110° hinge + mounting plate',
    '6 ea BLUM CLIP top 110° hinge without spring, for TIP-ON + mounting plate',
    '6 set BLUM TANDEMBOX antaro NL500 soft-close drawer set',
    '12 ea Handle / pull',
    '12 ea 5mm shelf pin',
    '18 ea Häfele Axilo 78 plinth leg (150kg)',
    '6 ea Plinth clip for kick rail',
    '3 set BLUM AVENTOS HK top lift-up set (front 205–610mm)',
    '3 set Top-hung sliding door track set (bottom guides stop 25mm short of opening ends)',
    '6 ea Flush pull',
    '6 pr Camar concealed cabinet hanger + rail (70kg/pr)',
  ])
})

test('a unit without fittings needs none, and a shallow one no runner that does not fit', () => {
  expect(buildHardwareSchedule(NOTHING)).toEqual([])
  const drawers = (input: Partial<HardwareScheduleInput>) =>
    buildHardwareSchedule({ ...NOTHING, drawers: 1, ...input })[0]?.description
  expect(drawers({ system: 'hettich' })).toBe('Hettich ArciTech NL500 soft-close drawer set')
  expect(drawers({ system: 'hettich', drawerSystem: 'legrabox' })).toBe('BLUM LEGRABOX NL500 soft-close drawer set')
  expect(drawers({ carcassDepth: 329 })).toBe('Drawer runner set — carcass too shallow for NL270, confirm selection')
})

test('no handle is bought twice', () => {
  const schedule = buildHardwareSchedule({ ...NOTHING, qty: 2, leaves: [leaf, leaf], drawers: 1 })
  const fronts = (count: number) => Array(count).fill({ front: resolveFronts(), ...leaf })
  const handles = (count: number) =>
    withStyledFronts(schedule, styledFrontOrder(fronts(count), 2))
      .filter(({ description }) => /handle/i.test(description))
      .map(({ qty, description }) => `${qty} ${description}`)
  expect(handles(2)).toEqual(['2 Handle / pull', '4 Bar handle 150mm'])
  expect(handles(3)).toEqual(['6 Bar handle 150mm'])
})
