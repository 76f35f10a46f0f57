import { expect, test } from 'vitest'
import { materialDensityKgM3, partWeightKg, unitWeightKg } from '@/domain/joinery/model/expansion/weights'

const part = (w: number, d: number, h: number, rest: object = {}) => ({ label: 'Part', material: 'melamine-white', w, d, h, ...rest }) // biome-ignore format: a row

test('what has no density in the library has one by its kind, or none', () => {
  const materials = ['melamine-white', 'stone', 'mirror', 'mgp10-90x45', 'stainless', 'fabric', 'lgs-c89x415-075']
  expect(materials.map(materialDensityKgM3)).toEqual([680, 2400, 2500, 550, null, null, null])
})

test.each([
  ['a board', part(600, 18, 720), 5.28768],
  ['a benchtop', part(3000, 600, 20, { material: 'stone' }), 86.4],
  ['a sealed plinth is one panel', part(2400, 560, 150, { role: 'sealed-plinth' }), 14.62272],
  ['also by its label', part(2400, 560, 150, { label: 'Sealed plinth (coved)' }), 14.62272],
  ['a post', part(32, 50, 2400, { shape: 'cylinder' }), Math.PI * 0.016 ** 2 * 2.4 * 680],
  ['a rail along x', part(2400, 50, 32, { shape: 'cylinder', axis: 'x' }), Math.PI * 0.016 ** 2 * 2.4 * 680],
  ['a profile with a hole', part(100, 100, 10, { shape: 'profile', outline: [[0, 0], [100, 0], [100, 100], [0, 100]], holes: [[[0, 0], [50, 0], [50, 50], [0, 50]]] }), 0.0075 * 0.01 * 680], // biome-ignore format: a row
  ['steel', part(600, 600, 1, { material: 'stainless' }), null],
])('weighs: %s', (_, weighed, kg) => {
  if (kg === null) expect(partWeightKg(weighed)).toBeNull()
  else expect(partWeightKg(weighed)).toBeCloseTo(kg, 6)
})

test('a unit weighs the same however it is turned, and without what only stands in it', () => {
  const gable = { label: 'Gable', w: 16, d: 560, h: 720, pos: [0, 0, 0], material: 'melamine-white' }
  const fridge = { ...gable, group: 'fixture' }
  const unit = { kind: 'explicit', parts: [gable, fridge] }
  const turned = (angle: number) => ({ kind: 'composite', children: [{ at: [0, 0, 0], rot_y: angle, model: unit }] })
  for (const angle of [0, 30, 45, 90]) expect(unitWeightKg(turned(angle))).toBeCloseTo(4.3868, 3)
  expect(unitWeightKg({ kind: 'explicit', parts: [] })).toBeNull()
  expect(unitWeightKg({ kind: 'explicit', parts: [fridge] })).toBe(0)
})
