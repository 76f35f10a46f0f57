import { describe, expect, test } from 'vitest'
import {
  FIRMLOK_SECTIONS,
  hollowSection,
  type MemberFamily,
  type MemberRole,
  PERGOLA_SECTIONS,
  pergolaSection,
  STEEL_PERGOLA_SECTIONS,
  sectionsFor,
  timberSection,
} from '@/domain/outdoor/members/member-sections'

test('steel tube is computed from its size', () => {
  const square = hollowSection(100, 100, 4, ['post'])
  expect(square).toMatchObject({ area: 1536, Ix: 2363392, Iy: 2363392, Zx: 47267.84, Sx: 55328 })
  expect(square).toMatchObject({ key: 'shs-100x100x4', label: 'SHS 100×100×4', grade: 'C350L0', kgPerM: 11.6 })
  expect(square.rx).toBeCloseTo(39.23, 2)
  const flat = hollowSection(150, 50, 3, ['beam'], 450)
  expect(flat).toMatchObject({ area: 1164, Ix: 3113892, Iy: 540292, Zx: 41518.56, Sx: 53154, grade: 'C450L0' })
  expect(flat.ry).toBeCloseTo(21.54, 2)
})

test('steel is weighed and ordered as the section list says, and by its area where that has no such size', () => {
  expect(hollowSection(50, 100, 3, [])).toMatchObject({ key: 'rhs-50x100x3', designation: '100x50x3 RHS', kgPerM: 6.6 })
  expect(hollowSection(90, 90, 2, [])).toMatchObject({ designation: '90x90x2 SHS', kgPerM: 5.526 })
  for (const { designation, d, b, t } of STEEL_PERGOLA_SECTIONS) {
    expect(designation).toBe(`${d}x${b}x${t} ${d === b ? 'SHS' : 'RHS'}`)
  }
})

test('timber is named by one ply and computed with all', () => {
  expect(timberSection(190, 35, 'F7', ['beam'], { plies: 2 })).toMatchObject({
    key: 'tp-f7-2x190x35',
    label: '2/190×35 TP F7',
    designation: '2/190×35 TP F7',
    b: 70,
    area: 13300,
    kgPerM: 7.315,
    Zx: (70 * 190 ** 2) / 6,
  })
  expect(timberSection(200, 45, 'E13', []).key).toBe('lvl-e13-200x45')
  expect(timberSection(90, 45, 'F17', []).label).toBe('90×45 HW F17')
  expect(timberSection(90, 45, 'F7', [], { species: 'HW' }).key).toBe('hw-f7-90x45')
})

test.each<[MemberFamily, MemberRole, string]>([
  ['steel', 'beam', '100x50x3 125x75x3 150x50x3 150x50x4 150x100x4 200x100x4 200x100x5 200x100x6 250x150x5 250x150x6'],
  ['steel', 'post', '75x75x3 89x89x3.5 100x100x3 100x100x4 125x125x4 150x150x5'],
  ['timber', 'brace', 'mgp10-90x45 f14-150x50'],
  ['timber', 'rafter', 'mgp10-140x45 f7-140x45 f7-190x45 f14-150x50 f7-240x45 e13-200x45 e13-240x45'],
])('%s for a %s is tried in this order', (family, role, sizes) => {
  const keys = sectionsFor(family, role).map((section) => section.key.replace(/^[a-z]+-/, ''))
  expect(keys.join(' ')).toBe(sizes)
})

describe('a section by its name', () => {
  test.each([
    [' RHS-100x50x3 ', 'rhs-100x50x3'],
    ['tp-mgp10-90x45', 'tp-mgp10-90x45'],
    ['75x50x2 RHS', 'rhs-75x50x2'],
    ['firmlok f15015', 'firmlok-f15015'],
  ])('%s is a listed one', (name, key) => {
    const listed = [...PERGOLA_SECTIONS, ...FIRMLOK_SECTIONS].find((section) => section.key === key)
    expect(listed).toBeDefined()
    expect(pergolaSection(name)).toBe(listed)
  })

  test.each([
    ['100x50x3 shs', 'rhs-100x50x3', 6.6],
    ['100 × 50 × 2.5', 'rhs-100x50x2.5', 5.56],
    ['shs - 90X90x1.6', 'shs-90x90x1.6', 4.441],
  ])('%s is tube that may serve anywhere', (name, key, kgPerM) => {
    expect(pergolaSection(name)).toMatchObject({
      key,
      kgPerM,
      roles: ['post', 'beam', 'rafter', 'purlin', 'brace'],
    })
  })

  test.each(['100x100x10', '50x50x1.5', '400x450x5', '15x15x1.6', '150x50', 'a 100x50x3', ' ', '', null])(
    '%j is none',
    (name) => {
      expect(pergolaSection(name)).toBeNull()
    },
  )
})
