import { expect, test } from 'vitest'
import {
  clampPrefabSize,
  findPrefab,
  PREFABS,
  type PrefabItem,
  prefabByKey,
  prefabCatalogue,
  prefabFinishOk,
  resolvePrefabOpts,
} from '@/domain/joinery/prefabs'

const item = (key: string) => prefabByKey(key) as PrefabItem

test('an item is found by its key, whatever its capitals', () => {
  expect(prefabByKey(' Fridge ')?.key).toBe('fridge')
  expect(['wall oven', '', null, undefined, 'constructor', '__proto__'].map(prefabByKey)).toEqual(Array(6).fill(null))
})

test.each([
  ['Wall_Oven', 'wall-oven'],
  ['oven', 'wall-oven'],
  ['microwave oven', 'wall-oven'],
  ['bar fridge', 'fridge'],
  ['refrigerator', 'fridge'],
  ['fridge/freezer', 'fridge'],
  ['table', 'dining-table'],
  ['coffee', 'coffee-table'],
  ['side table', 'bedside'],
  ['chair', 'dining-chair'],
  ['lounge chair', 'armchair'],
  ['induction cooktop', 'cooktop'],
  ['television', 'tv'],
  ['TV', 'tv'],
  [' ', undefined],
  ['-', 'fridge'], // read as a space, which the first label holds
  ['__proto__', undefined],
  ['constructor', undefined],
  ['x'.repeat(100_000), undefined],
])('"%.20s" is the %s', (text, key) => {
  expect(findPrefab(text)?.key).toBe(key)
})

test('only an option of the item counts, and only with one of its values', () => {
  expect(resolvePrefabOpts(item('fridge'), { style: 'French' })).toEqual({ style: 'french' })
  expect(resolvePrefabOpts(item('fridge'), { style: 'single', colour: 'red' })).toEqual({ style: 'single' })
  expect(resolvePrefabOpts(item('desk'), { legs: 3 })).toEqual({ legs: 'black', modesty: 'panel' })
  expect(resolvePrefabOpts(item('microwave'), { style: 'single' })).toEqual({})
  expect(resolvePrefabOpts(item('sofa'))).toEqual({ legs: 'timber' })
})

test('a size is held within what is made', () => {
  expect(clampPrefabSize(item('fridge'), { w: '950.6', h: 0, d: 5000 })).toEqual({ w: 951, h: 1780, d: 800 })
  expect([300, -5, 'wide', undefined].map((w) => clampPrefabSize(item('fridge'), { w }).w)).toEqual([
    450, 900, 900, 900,
  ])
})

test('every finish is a material, every preset a size and a choice that the item has', () => {
  for (const prefab of PREFABS) {
    expect(prefab.finishes.map(({ value }) => value).filter((finish) => !prefabFinishOk(finish))).toEqual([])
    for (const { label, opts, ...size } of prefab.presets ?? []) {
      expect([label, clampPrefabSize(prefab, size)]).toEqual([label, size])
      expect(resolvePrefabOpts(prefab, opts)).toMatchObject(opts ?? {})
    }
  }
  expect(['Stainless', ' stainless', 'constructor', null].some(prefabFinishOk)).toBe(false)
})

test('the catalogue is data alone', () => {
  expect(prefabCatalogue()).toHaveLength(18)
  expect(structuredClone(prefabCatalogue())).toEqual(prefabCatalogue())
})
