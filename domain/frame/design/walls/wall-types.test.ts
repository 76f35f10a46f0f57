import { expect, test } from 'vitest'
import {
  HOUSE_WALL_TYPES,
  mergeWallTypes,
  parseWallTypeRow,
  WALL_TYPES,
  wallThickness,
  wallTypeByKey,
} from '@/domain/frame/design/walls/wall-types'

test("a firm's type takes the place of the built-in one with its key", () => {
  expect(mergeWallTypes([])).toBe(WALL_TYPES)
  const [house] = HOUSE_WALL_TYPES
  if (!house) throw new Error('no type')
  const merged = mergeWallTypes([{ ...house, key: ' TIMBER-INTERNAL-90 ' }, house])
  expect(merged.map(({ key }) => key)).toEqual([...WALL_TYPES.map(({ key }) => key), 'lgs-external-89'])
  expect(merged[0]?.t).toBe(89)
  expect(wallTypeByKey('LGS-External-89', HOUSE_WALL_TYPES)?.label).toBe('External wall — LGS C89')
  expect([wallTypeByKey('lgs-external-89', []), wallTypeByKey('', HOUSE_WALL_TYPES)]).toEqual([null, null])
})

test('a type is as thick as its frame with all layers', () => {
  const thickness = (key: string) => wallThickness(wallTypeByKey(key) ?? { t: 0, linings: { a: [], b: [] } })
  expect(['timber-external-90', 'steel-fire-92'].map(thickness)).toEqual([124, 144])
})

test('stored types are read with what they lack and what they got wrong', () => {
  const bare = { key: 'x', member: 'mgp10-90x45' }
  expect(parseWallTypeRow({ key: ' X ', member: ' mgp10-90x45 ', external: 'true' })).toEqual({
    ...bare,
    label: 'x',
    description: '',
    t: 90,
    spacing: 450,
    plates: { top: 1, bottom: 1 },
    linings: { a: [], b: [] },
  })
  expect(parseWallTypeRow({ ...bare, t: '2000', spacing: 'abc', plates: { top: 5 }, external: true })).toMatchObject({
    t: 400,
    spacing: 450,
    plates: { top: 3, bottom: 1 },
    external: true,
  })
  expect(parseWallTypeRow({ ...bare, t: null })?.t).toBe(35)
  const [board, ...rest] = [{ t: 2 }, { t: null }, {}, { t: 10 }, { t: 70 }, { t: 13 }].map((layer) => ({ material: 'plasterboard-13', ...layer })) // biome-ignore format: a row
  expect(parseWallTypeRow({ ...bare, linings: { a: [board, ...rest], b: 'none' } })?.linings.a.map(({ t }) => t)).toEqual([3, 3, 10, 60]) // biome-ignore format: a row
  expect([parseWallTypeRow({ key: 'x' }), parseWallTypeRow(null)]).toEqual([null, null])
})
