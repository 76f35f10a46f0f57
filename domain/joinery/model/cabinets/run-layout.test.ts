import { expect, test } from 'vitest'
import type { BenchtopCutout, CabinetRunParams, RunBay } from '@/domain/joinery/model/build-model'
import { benchtopPresent, resolveBenchtopCutouts, resolveBenchtopT } from '@/domain/joinery/model/cabinets/run-benchtop'
import { resolveCorner, resolveEndPanel } from '@/domain/joinery/model/cabinets/run-corner'
import {
  kickRibXs,
  resolveBayLayout,
  resolveDrawerHeights,
  resolveKickerH,
  resolveKickRecess,
  resolveSectionHeights,
  resolveSections,
} from '@/domain/joinery/model/cabinets/run-layout'

const run = (rest: Partial<CabinetRunParams> = {}): CabinetRunParams => ({ w: 1000, d: 600, h: 720, ...rest })

test.each<[string, Partial<CabinetRunParams>, widths: number[], xs: number[]]>([
  ['equal ones', { bays: 2 }, [476, 476], [16, 508]],
  ['the last closes the run, whatever its own width', { bays: [{ w: 300 }, { w: 300 }, { w: 300 }] }, [300, 300, 336], [16, 332, 648]], // biome-ignore format: a row
  ['a free one takes the rest', { bays: [{ w: 800 }, {}] }, [800, 152], [16, 832]],
  ['but stays a bay, past the gable', { bays: [{ w: 900 }, {}] }, [900, 100], [16, 932]],
  ['none given', {}, [968], [16]],
])('bays: %s', (_, params, widths, xs) => {
  expect(resolveBayLayout(run(params))).toMatchObject({ bayWidths: widths, bayXs: xs })
})

test('so many bays, within the limit, with a divider between each two', () => {
  const { bays, dividerXs } = resolveBayLayout(run({ bays: 30 }))
  expect([bays.length, dividerXs.length, bays[23]]).toEqual([24, 23, { front: 'door' }])
  expect(resolveBayLayout(run({ bays: 2 })).dividerXs).toEqual([492])
})

test('sections share what is left, and what a section cannot have is open', () => {
  expect(resolveSectionHeights([{}, { h: 200 }, {}], 704)).toEqual([250, 200, 250])
  expect(resolveSectionHeights([{ h: 200 }, { h: 200 }], 602)).toEqual([200, 400])
  const sections = [{ front: 'drawers' }, { front: 'fridge' }] as unknown as RunBay['sections']
  expect(resolveSections({ sections }).map(({ front }) => front)).toEqual(['drawers', 'open'])
})

test.each<
  [string, given: number[] | undefined, count: number, bankH: number, heights: number[], problem: string | null]
>([
  ['a shallow one on top', undefined, 4, 720, [150, 188, 188, 188], null],
  ['not where the others would be shallow too', undefined, 4, 500, [123.5, 123.5, 123.5, 123.5], null],
  ['the free ones share', [200], 3, 700, [200, 248, 248], null],
  ['0 is free', [0, 300], 2, 702, [400, 300], null],
  ['the bottom one closes the bank', [300, 300, 300], 3, 700, [300, 300, 96], 'the fronts add to 900mm but the bank is 696mm — the bottom drawer shrinks by 204mm to close it'], // biome-ignore format: a row
  ['also upwards', [200, 200], 2, 502, [200, 300], 'the fronts add to 400mm but the bank is 500mm — the bottom drawer grows by 100mm to close it'], // biome-ignore format: a row
  ['too much', [400, 400], 2, 402, [400, 50], 'the fronts add to 800mm — more than the 400mm bank'],
  [
    'nothing left',
    [390],
    2,
    402,
    [390, 50],
    'the fixed fronts (390mm) leave 10mm per remaining drawer of a 400mm bank',
  ],
  ['too many heights', [200, 200, 200], 2, 402, [200, 200], '3 heights for 2 drawers — the extra 1 are ignored'],
])('drawers: %s', (_, given, count, bankH, heights, problem) => {
  expect(resolveDrawerHeights(count, bankH, 2, 9, given)).toEqual({ heights, problem })
})

test('drawers of the first version are all alike', () => {
  expect(resolveDrawerHeights(4, 720, 2, 1).heights).toEqual([178.5, 178.5, 178.5, 178.5])
})

test.each<[string, Partial<CabinetRunParams>, version: number, kickH: number, recess: number]>([
  ['first version', {}, 1, 100, 40],
  ['later', {}, 2, 150, 50],
  ['none', { kicker_h: 0 }, 1, 0, 40],
  ['on the wall', { mounting: 'wall' }, 7, 0, 50],
  ['on the wall, before', { mounting: 'wall' }, 6, 150, 50],
  ['a recess of its own', { kicker_recess: 550 }, 9, 150, 500],
  ['a recess of its own, before', { kicker_recess: 500 }, 8, 150, 50],
])('kick: %s', (_, params, version, kickH, recess) => {
  expect([resolveKickerH(run(params), version), resolveKickRecess(run(params), version)]).toEqual([kickH, recess])
})

test('ribs under the dividers, and between those that are far apart', () => {
  expect(kickRibXs(0, 2400, [1192], 16)).toEqual([592, 1192, 1792])
  expect(kickRibXs(16, 584, [0, 568, 584], 16)).toEqual([])
})

test.each<[string, Partial<CabinetRunParams>, version: number | undefined, isPresent: boolean, t: number]>([
  ['taken away', { benchtop: null }, 1, false, 0],
  ['on the wall', { mounting: 'wall' }, 8, false, 0],
  ['on the wall, before', { mounting: 'wall' }, 7, true, 20],
  ['on the wall, asked for', { mounting: 'wall', benchtop: {} }, 9, true, 20],
  ['on a seat', { seat: {} }, 9, false, 0],
  ['on a seat, before', { seat: {} }, 8, true, 20],
  ['of stone', {}, 6, true, 20],
  ['of stone, before', {}, 5, true, 33],
  ['without a version', {}, undefined, true, 33],
  ['of laminate', { benchtop: { material: 'laminate-white' } }, 9, true, 33],
])('benchtop: %s', (_, params, version, isPresent, t) => {
  expect([benchtopPresent(run(params), version), resolveBenchtopT(run(params), version)]).toEqual([isPresent, t])
})

const top = { x0: -30, w: 2460, d: 630 }
test.each<[string, BenchtopCutout, edges: number[], problem: string | null]>([
  ['a sink', { kind: 'sink', x: 1200, w: 800, d: 450 }, [830, 1630, 105, 555], null],
  ['a cooktop in the middle', { kind: 'cooktop', x: 1200, w: 600, d: 500 }, [930, 1530, 65, 565], null],
  ['off the left end', { kind: 'sink', x: 300, w: 800, d: 450 }, [25, 730, 105, 555], 'the sink cut-out leaves under 50mm of top at the left end — it will crack; move it or shrink it'], // biome-ignore format: a row
  ['near the right end', { x: 2300, w: 200, d: 200 }, [2230, 2430, 215, 415], 'the other cut-out leaves under 50mm of top at the right end — it will crack; move it or shrink it'], // biome-ignore format: a row
  ['near the front', { kind: 'tap', x: 900, w: 40, d: 40, from_front: 30 }, [910, 950, 560, 600], 'the tap cut-out leaves under 50mm of top at the front — move it or shrink it'], // biome-ignore format: a row
  ['near the back', { kind: 'basin', x: 900, w: 400, d: 520 }, [730, 1130, 35, 555], 'the basin cut-out leaves under 50mm of top at the back — move it or shrink it'], // biome-ignore format: a row
])('cut-outs: %s', (_, cutout, edges, problem) => {
  const [hole] = resolveBenchtopCutouts([cutout, { x: 9000, w: 100, d: 100 }], top)
  expect([hole?.left, hole?.right, hole?.back, hole?.front]).toEqual(edges)
  expect(hole?.problem).toBe(problem)
})

test('a cut-out beside the top is none, and a note tells where to cut the others', () => {
  const sink: BenchtopCutout = { kind: 'sink', x: 600.4, w: 800, d: 450, r: 10, label: 'Double bowl' }
  expect(resolveBenchtopCutouts([{ x: 9000, w: 100, d: 100 }, sink], top).map(({ note }) => note)).toEqual([
    'Sink cut-out Double bowl — 800 × 450 R10, centre 600 from the left carcass edge, 75 from the front edge',
  ])
})

test.each<[string, RunBay['corner'], width: number, doorW: number, blindW: number]>([
  ['shelves', {}, 900, 450, 448],
  ['swing-out trays', { fitting: 'lemans' }, 900, 450, 448],
  ['in a wide bay', { fitting: 'carousel' }, 1000, 500, 498],
  ['a door of its own', { door_w: 1200 }, 900, 850, 48],
  ['what nobody sells', { fitting: 'constructor' as 'none' }, 700, 300, 398],
])('blind corner: %s', (_, corner, width, doorW, blindW) => {
  expect(resolveCorner({ corner }, width)).toMatchObject({ blindSide: 'left', doorW, blindW })
})

test('an end panel is as thick as the carcass, down to the floor and finished like the fronts, unless it says more', () => {
  expect(resolveEndPanel(true, 16)).toEqual({ t: 16, toFloor: true, material: null })
  expect(resolveEndPanel({ t: 80, to_floor: false, material: 'oak' }, 16)).toEqual({ t: 50, toFloor: false, material: 'oak' }) // biome-ignore format: a row
  expect(resolveEndPanel(false, 16)).toBeNull()
})
