import { expect, test } from 'vitest'
import type { CabinetRunParams, SeatSpec } from '@/domain/joinery/model/build-model'
import type { BuildPart } from '@/domain/joinery/model/build-part'
import { expandCabinetRun } from '@/domain/joinery/model/cabinets/run-carcass'

const bench = (seat: SeatSpec, rest: Partial<CabinetRunParams> = {}, version = 9) =>
  expandCabinetRun({ kind: 'cabinet_run', version, params: { w: 2048, d: 600, h: 400, bays: 2, seat, ...rest } })
const seated = (parts: readonly BuildPart[]) => parts.filter(({ origin }) => origin?.section === 'seating')
const row = ({ label, w, d, h, pos }: BuildPart) => [label, ...[w, d, h, ...pos].map((mm) => Math.round(mm * 10) / 10)]

test('a plain seat: a deck on bearers, and cushions', () => {
  const { parts, bounding } = bench({})
  expect(seated(parts).map(row)).toEqual([
    ['Seat bearer — bay 1.1', 16, 584, 16, 508, 368, 16],
    ['Seat bearer — bay 2.1', 16, 584, 16, 1524, 368, 16],
    ['Seat deck', 2016, 600, 16, 16, 384, 0],
    ['Seat cushion — bay 1', 1000, 600, 75, 16, 400, 0],
    ['Seat cushion — bay 2', 1000, 600, 75, 1032, 400, 0],
  ])
  expect(parts.some(({ label }) => /Top|Benchtop/.test(label))).toBe(false)
  expect(bounding.h).toBe(475)
})

test('before there were seats, it is a run of cabinets', () => {
  const { parts } = bench({}, {}, 8)
  expect(seated(parts)).toEqual([])
  expect(parts.some(({ label }) => label === 'Benchtop')).toBe(true)
})

test('an upright back', () => {
  const back = seated(bench({ back: { rake: 0 }, cushion: null }).parts).filter(({ step }) => step >= 7)
  expect(back.map(row)).toEqual([
    ['Back rail — seat line', 2016, 16, 16, 16, 400, 45],
    ['Back former', 2016, 16, 620, 16, 400, 45],
    ['Wall cleat', 2016, 45, 90, 16, 930, 0],
    ['Capping rail', 2048, 60, 30, 0, 1020, 0],
  ])
  expect(back[1]).toMatchObject({ note: 'Raked 0° off plumb — cut square at 620mm, the rake is an install angle.' })
  expect(back[1]).not.toHaveProperty('rot')
})

test('a booth with lids and a raked, framed back, from seat to seat', () => {
  const seat: SeatSpec = { access: 'lift-lid', back: { frame: 'framed', rake: 10 }, divisions: 'each-bay' }
  const { parts, bounding } = bench(seat)
  // foot of the back: 45 + 8 + 620 × tan 10° = 162.3; its strip reaches 8 past it
  expect(
    seated(parts)
      .filter(({ label }) => !label.includes('bay 2'))
      .map(row),
  ).toEqual([
    ['Seat bearer — bay 1.1', 16, 384, 16, 508, 368, 116],
    ['Seat rail — back', 2016, 100, 16, 16, 368, 16],
    ['Seat rail — front', 2016, 100, 16, 16, 368, 500],
    ['Seat lid — bay 1', 996, 429.7, 16, 18, 384, 170.3],
    ['Back deck strip — bay 1', 1000, 154.3, 16, 16, 384, 16],
    ['Back stud 1 — bay 1', 45, 16, 535.4, 493.5, 397.3, 91.3],
    ['Back former — bay 1', 1000, 16, 626.7, 16, 396.6, 99.7],
    ['Backrest cushion — bay 1', 1000, 60, 619, 16, 400.5, 116.2],
    ['Wall cleat — bay 1', 1000, 45, 90, 16, 930, 0],
    ['Capping rail', 2080, 60, 30, -16, 1020, 0],
    ['Seat cushion — bay 1', 1000, 369.7, 75, 16, 400, 230.3],
    ['Booth end — left', 16, 600, 1020, -16, 0, 0],
    ['Booth end — right', 16, 600, 1020, 2048, 0, 0],
    ['Booth partition 1', 16, 600, 620, 1016, 400, 0],
  ])
  expect(parts.find(({ role }) => role === 'back-stud')?.rot).toEqual([-10, 0, 0])
  expect(parts.find(({ label }) => label === 'Back panel')?.h).toBe(202)
  expect(bounding).toEqual({ w: 2080, d: 600, h: 1050 })
})
