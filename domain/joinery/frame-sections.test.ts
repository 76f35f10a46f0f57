import { expect, test } from 'vitest'
import { type FrameSection, registerSections, sectionByKey, sectionForMaterial } from '@/domain/joinery/frame-sections'
import { parseLgsKey } from '@/domain/joinery/lgs-key'
import { lippedChannelProps } from '@/domain/joinery/section-props'

function known(key: string): FrameSection {
  const section = sectionByKey(key)
  if (!section) throw new Error(`No section ${key}`)
  return section
}

test.each([
  ['mgp10-70x35', 2450, 1000416.67, 28583.33, 1.348],
  ['mgp10-90x45', 4050, 2733750, 60750, 2.228],
  ['mgp10-190x45', 8550, 25721250, 270750, 4.703],
  ['lvl-360x63', 22680, 244944000, 1360800, 13.154],
  ['lgs-c89-075', 142.5, 184665.45, 4149.79, 1.119],
  ['lgs-c200-150', 489, 2804020.19, 28040.2, 3.839],
  ['lgs-tophat-40-055', 75.79, 18236.18, 911.81, 0.595],
  ['f7-115x115', 13225, 14575052.08, 253479.17, 7.274],
  ['shs-89x89-35', 1197, 1460838.75, 32827.84, 9.396],
])('%s has its area, stiffness and weight', (key, area, Ix, Zx, kgPerM) => {
  const section = known(key)
  expect(section.area).toBeCloseTo(area, 2)
  expect(section.Ix).toBeCloseTo(Ix, 2)
  expect(section.Zx).toBeCloseTo(Zx, 2)
  expect(section.kgPerM).toBe(kgPerM)
})

test('a channel without lips', () => {
  expect(lippedChannelProps(89, 41, 0, 0.75)).toMatchObject({ area: 126.5625, kgPerM: 0.994 })
})

test('a key is found however it is typed, also as a material', () => {
  expect(sectionByKey(' MGP10-90x45 ')?.label).toBe('MGP10 90×45')
  expect(sectionForMaterial('lgs-c89-075')).toBe(sectionByKey('lgs-c89-075'))
})

test("the caller's own section goes first, when its key is written as keys are", () => {
  const own = { ...known('mgp10-90x45'), label: 'Own' }
  expect(sectionByKey('MGP10-90X45', [own])).toBe(own)
  expect(sectionByKey('mgp10-90x45', [{ ...own, key: 'MGP10-90X45' }])?.label).toBe('MGP10 90×45')
})

test('the channels of the built-in machine are known with their coil', () => {
  expect(sectionByKey('lgs-c89x415-075')).toMatchObject({
    label: 'C89×41.5 0.75 BMT',
    machine: 'frametec-sfs-cc75-250',
    stripWidth: 190.8,
    stripSource: 'calculated',
  })
})

test('a channel that no list holds is made from its key, once', () => {
  const made = sectionByKey('LGS-c100x415-075')
  expect(made).toMatchObject({
    key: 'lgs-c100x415-075',
    material: 'lgs-c100x415-075',
    label: 'C100×41.5 0.75 BMT',
    grade: 'G550 0.75 BMT',
    stock: 'coil',
    profile: { web: 100, flange: 41.5, lip: 12, bmt: 0.75 },
    kgPerM: 1.201,
  })
  expect(sectionByKey('lgs-c100x415-075')).toBe(made)
})

test.each([
  [null],
  [''],
  ['  '],
  ['lgs-c500x415-075'],
  ['lgs-c89x415-500'],
  ['lgs-c89x1000-075'],
  ['constructor'],
  ['__proto__'],
  ['x'.repeat(100_000)],
])('%s is no section', (key) => {
  expect(sectionByKey(key)).toBeNull()
})

test('a size is read from its key whether or not anybody rolls it', () => {
  expect(parseLgsKey(' LGS-C89X415-075')).toEqual({ web: 89, flange: 41.5, bmt: 0.75 })
  expect(parseLgsKey('lgs-c500x415-075')?.web).toBe(500)
  expect(parseLgsKey('lgs-c89-075')).toBeNull()
})

test('the first section that is registered under a key stays', () => {
  const first = { ...known('lgs-c89-075'), key: 'registered-twice' }
  registerSections([first, { ...first, label: 'Second' }])
  expect(sectionByKey('registered-twice')).toBe(first)
})
