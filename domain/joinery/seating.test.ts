import { expect, test } from 'vitest'
import {
  lidHardwareNote,
  type SeatingLayout,
  type SeatingRun,
  seatingLayout,
  seatingPresent,
  seatSupportXs,
} from '@/domain/joinery/seating'

test.each<[string, SeatingRun, Partial<SeatingLayout>]>([
  [
    'a plain seat',
    { seat: {} },
    {
      frameH: 375,
      finishedSeatH: 450,
      seatCushionT: 75,
      backCushionT: 60,
      hasBack: false,
      seatD: 600,
      finishedBackH: 375,
      divisionH: 450,
      cappingT: 0,
      cappingW: 60,
      wallCleat: false,
      backFootZ: 0,
      divisions: 'none',
      tableH: 730,
      tableClearance: 280,
      backMaterial: 'melamine-white',
    },
  ],
  [
    'a seat without cushions',
    { d: 550, seat: { cushion: null, back: { rake: 0 } } },
    { finishedSeatH: 375, seatD: 550 - 45 - 16, tableClearance: 355 },
  ],
  ['a back without capping', { seat: { back: {}, capping: null } }, { hasCapping: false, cappingT: 0, backRise: 675 }],
  ['a back without a cleat', { seat: { back: {}, wall_cleat: false } }, { wallCleat: false, backHeadZ: 8 }],
  ['a back too low for its seat', { seat: { back: { h: 400 } } }, { finishedBackH: 475 }],
  ['a back whose height was emptied', { seat: { back: { h: null } } }, { finishedBackH: 475 }],
  ['a high frame under the usual back', { h: 1000, seat: { back: {} } }, { finishedBackH: 1050, backRise: 20 }],
  ['a frame higher than any back', { h: 3000, seat: { back: { h: 2000 } } }, { finishedBackH: 2400, backRise: 0 }],
  ['a back that eats the run', { d: 100, seat: { back: {} } }, { seatD: 50 }],
  ['numbers as texts', { h: '400', seat: { table_h: 'high' } }, { frameH: 400, tableH: 730 }],
  [
    'a lid and divisions',
    { panel_t: 18, finish: { carcass: 'ply' }, seat: { access: 'lift-lid', divisions: 'ends', back: {} } },
    { liftLid: true, divisions: 'ends', divisionT: 18, backT: 18, divisionH: 1050, backMaterial: 'ply' },
  ],
])('%s', (_, run, layout) => {
  expect(seatingLayout(run)).toMatchObject(layout)
})

test('the usual back leans 7 degrees and takes 200 of the seat', () => {
  const layout = seatingLayout({ seat: { back: {} } })
  expect(layout).toMatchObject({ backT: 16, backRake: 7, cappingW: 60, cappingT: 30, backRise: 645, backHeadZ: 53 })
  expect(layout.rakeRun).toBeCloseTo(79.2, 1)
  expect(layout.formerLen).toBeCloseTo(649.8, 1)
  expect(layout.backFootZ).toBeCloseTo(132.2, 1)
  expect(layout.seatD).toBeCloseTo(399.8, 1)
})

test('only a run with seat settings has a seat', () => {
  expect([{}, { seat: null }, { seat: {} }].map(seatingPresent)).toEqual([false, false, true])
})

test.each([
  [600, []],
  [601, [300.5]],
  [1800, [600, 1200]],
  [2000, [500, 1000, 1500]],
])('a seat of %d is held up at %j', (length, supports) => {
  expect(seatSupportXs(length)).toEqual(supports)
})

test('a lid that is too wide to hold is split', () => {
  expect(lidHardwareNote(1200)).toMatch(/^Continuous \(piano\) hinge/)
  expect(lidHardwareNote(1250)).toBe(
    'Lid 1250mm wide — split it: past 1200mm a ply lid with a squab is too heavy to hold open safely.',
  )
})
