import { expect, test } from 'vitest'
import { MATERIAL_LIBRARY } from '@/domain/joinery/materials'
import { COVERINGS, coveringByKey, type RoofCovering } from '@/domain/outdoor/pergolas/roof-coverings'

test.each([
  [' Custom-Orb-042 ', 'custom-orb-042'],
  ['open', 'open'],
  ['thatch', 'spandek-042'],
  ['constructor', 'spandek-042'],
  ['', 'spandek-042'],
  [undefined, 'spandek-042'],
])('%j finds %s', (key, found) => {
  expect(coveringByKey(key).key).toBe(found)
})

test('what the tables say of each covering', () => {
  const keysWhere = (fits: (covering: RoofCovering) => unknown) => COVERINGS.filter(fits).map(({ key }) => key)
  expect(keysWhere(({ span }) => span.n4)).toEqual(['spandek-042', 'kliplok-042', 'panel-100', 'open'])
  expect(keysWhere(({ span }) => span.n12)).toEqual(['panel-75', 'panel-100'])
  expect(keysWhere(({ spansBeams }) => spansBeams)).toEqual(['flatdek-042', 'panel-75', 'panel-100'])
  expect(keysWhere(({ material }) => !MATERIAL_LIBRARY.has(material))).toEqual([])
})
