import { expect, test } from 'vitest'
import { MATERIAL_KEYWORDS } from '@/domain/joinery/material-keywords'
import {
  bannedEngineeredStone,
  MATERIAL_LIBRARY,
  matchMaterial,
  materialCategory,
  materialSpecLabel,
  resolveMaterialDef,
} from '@/domain/joinery/materials'

test.each([
  ['White Melamine', 'melamine-white', 'key'],
  ['melamine_white', 'melamine-white', 'key'],
  ['90x45 MGP10', 'mgp10-90x45', 'key'],
  ['MGP10 90 x 45', 'mgp10-90x45', 'key'],
  ['black laminate', 'laminate-black', 'key'],
  ['ceiling tile', 'ceiling-tile', 'key'],
  ['stone-pink', 'stone', 'family'],
  ['ply-18mm', 'ply', 'family'],
  ['18mm ply', 'ply', 'keyword'],
  ['LVL 190x45', 'mgp10-190x45', 'keyword'],
  ['studs at 450, 90 deep', 'mgp10-90x45', 'keyword'],
  ['oak laminate', 'woodmatt-oak', 'keyword'],
  ['white powder coat', 'powdercoat-black', 'keyword'],
  ['charcoal laminex', 'laminate-black', 'keyword'],
  ['laminex', 'laminate-timber', 'keyword'],
  ['black gloss melamine', 'melamine-black', 'keyword'],
  ['black\nmelamine board', 'melamine-white', 'keyword'],
  ['white', 'laminate-white', 'keyword'],
  ['black', 'melamine-black', 'keyword'],
  ['tiled splashback', 'led', 'keyword'],
  ['floor tiles', 'tile-mosaic', 'keyword'],
  ['Caesarstone Cloud', 'stone-white', 'keyword'],
  ['suspended ceiling tiles', 'board', 'fallback'],
  ['roof tiles', 'board', 'fallback'],
  ['constructor', 'board', 'fallback'],
  ['__proto__', 'board', 'fallback'],
  ['  ', 'board', 'fallback'],
  [undefined, 'board', 'fallback'],
])('%s is %s, by its %s', (text, key, via) => {
  expect(matchMaterial(text)).toEqual({ key, via })
})

test('a very long text is looked through once, not from every word again', () => {
  expect(matchMaterial('grey studs '.repeat(10_000)).via).toBe('fallback')
})

test('every word that people use leads to a material that there is', () => {
  const targets = MATERIAL_KEYWORDS.map(([material]) => (typeof material === 'string' ? material : material('')))
  expect(targets.filter((key) => !MATERIAL_LIBRARY.has(key))).toEqual([])
})

test('a channel joins the library when its size is first named', () => {
  expect(MATERIAL_LIBRARY.has('lgs-c89x415-075')).toBe(true)
  expect(MATERIAL_LIBRARY.has('lgs-c89x410-075')).toBe(false)
  expect(matchMaterial('LGS-C89X410-075')).toEqual({ key: 'lgs-c89x410-075', via: 'key' })
  expect(MATERIAL_LIBRARY.get('lgs-c89x410-075')).toMatchObject({
    label: 'LGS C89×41 0.75 BMT',
    section: { w: 89, d: 41 },
    stock: { lengths: [12000] },
  })
})

test.each([
  ['melamine white', 'White melamine'],
  ['stone-pink', 'Stone'],
  [' Caesarstone Cloud ', 'Caesarstone Cloud'],
  ['', 'Board'],
  [null, 'Board'],
])('%s is shown as %s', (text, label) => {
  expect(materialSpecLabel(text)).toBe(label)
})

test.each([
  ['Caesarstone Cloud', true],
  ['QUANTUM QUARTZ', true],
  ['Caesarstone Mineral', false],
  ['Smartstone low-silica', false],
  ['Calacatta marble', false],
])('%s is banned: %s', (text, banned) => {
  expect(bannedEngineeredStone(text)).toBe(banned)
})

test.each([
  ['melamine-white', 'board'],
  ['stone-white', 'stone'],
  ['lgs-c75x370-240', 'structural'],
])('%s is of the category %s', (key, category) => {
  expect(materialCategory(resolveMaterialDef(key))).toBe(category)
})
