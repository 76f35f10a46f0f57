import { expect, test } from 'vitest'
import {
  designPier,
  designSlabBase,
  type PierRequest,
  pierCapacity,
  type SiteClass,
  type Soil,
} from '@/domain/outdoor/pergolas/post-footings'

test.each<[number, number, Soil, SiteClass, number, string]>([
  [450, 900, 'clay', 'M', 3.09, 'dead weight 0.9 × (concrete 3.4 + soil frustum 0.0 kN, no frustum in clay) = 3.1 kN'],
  [450, 900, 'sand', 'A', 4.97, 'dead weight 0.9 × (concrete 3.4 + soil frustum 2.1 kN, θ 20°) = 5.0 kN'],
  [
    600,
    1500,
    'clay',
    'M',
    10.5,
    'adhesion φ_g α c_u π D L_eff = 0.45·0.33·50·π·0.60·0.75 = 10.5 kN (top 750 mm of class M ignored); dead weight would give 9.2',
  ],
])('a pier of %d × %d in %s, class %s, holds %d kN', (diameter, depth, soil, siteClass, up, detail) => {
  const capacity = pierCapacity(diameter, depth, soil, siteClass, 50)
  expect(capacity.up).toBeCloseTo(up, 2)
  expect(capacity.detail).toBe(detail)
})

const pier = (given: Partial<PierRequest> = {}) =>
  designPier({ post: 'P1', up: 2, down: 5, soil: 'clay', siteClass: 'M', postWidth: 100, ...given })

test('a small pier holds a light roof', () => {
  expect(pier()).toEqual({
    post: 'P1',
    type: 'pier',
    diameter: 450,
    depth: 900,
    embed: 450,
    volumeM3: 0.143,
    demand: { up: 2, down: 5 },
    capacity: { up: 3.1, down: 19.9 },
    mechanism: 'dead-weight',
    status: 'pass',
    detail: [
      'Uplift 2.0 kN vs dead weight 0.9 × (concrete 3.4 + soil frustum 0.0 kN, no frustum in clay) = 3.1 kN',
      'Bearing 5.0 kN vs φ q_ult A = 19.9 kN (q_ult 250 kPa, φ 0.5)',
      'c_u not given — 50 kPa (firm clay) assumed; a site report confirms it',
      'Min depth for site class M: 900 mm; post embedded 450 mm (or a stirrup cast in with 75 mm clear above the concrete)',
    ],
  })
})

test('texts round what the machine holds, figures round halves up', () => {
  const { demand, detail } = pier({ up: 1.45 })
  expect(demand.up).toBe(1.5)
  expect(detail[0]).toMatch(/^Uplift 1\.4 kN/)
})

test.each<[string, Partial<PierRequest>, object]>([
  ['more uplift', { up: 5 }, { diameter: 450, depth: 1500, mechanism: 'adhesion', capacity: { up: 7.9 } }],
  ['more weight', { down: 30 }, { diameter: 600, depth: 900, status: 'pass' }],
  ['a wide post', { postWidth: 301 }, { diameter: 600, depth: 900 }],
  ['reactive clay', { siteClass: 'H2' }, { depth: 1500, status: 'pass' }],
  ['a problem site', { siteClass: 'P' }, { depth: 1800, status: 'engineer' }],
  ['a post without braces', { moment: 4.2 }, { status: 'engineer' }],
  ['too much uplift', { up: 30 }, { diameter: 750, depth: 2400, volumeM3: 1.06, status: 'fail' }],
  ['a post wider than any pier', { postWidth: 650 }, { diameter: 750, depth: 2400, status: 'fail' }],
])('a pier for %s', (_, given, footing) => {
  expect(pier(given)).toMatchObject(footing)
})

test('a footing that needs an engineer says why', () => {
  const fixedBase = 'Fixed-base post: 4.2 kNm overturning into the pier — check lateral capacity (Broms) — engineer'
  expect(pier({ moment: 4.2, cu: 60 }).detail[2]).toBe(fixedBase)
  expect(pier({ siteClass: 'P' }).detail.at(-1)).toBe('Class P (problem site) — the engineer designs every footing')
  expect(pier({ up: 30, soil: 'sand', moment: 4.2 }).detail).toEqual([
    expect.stringMatching(/^Uplift 30\.0 kN/),
    expect.any(String),
    fixedBase,
    expect.any(String),
  ])
  expect(pier({ up: 90, moment: 4.2 }).detail).toEqual([
    'No pier up to 750 ⌀ × 2400 holds 90.0 kN of uplift — an engineer designs this footing (bigger base, screw pile, or a tie beam)',
    expect.stringMatching(/^adhesion/),
    expect.stringMatching(/^c_u not given/),
    fixedBase,
  ])
})

test.each([
  [100, 3, 3.1, 'pass', 3],
  [100, 3.2, 3.1, 'engineer', 4],
  [300, 9, 9.3, 'pass', 3],
])('a slab of %d mm with %d kN of uplift holds %d: %s', (slabThickness, up, holds, status, lines) => {
  const footing = designSlabBase({ post: 'P1', up, down: 5, slabThickness })
  expect(footing).toMatchObject({ depth: slabThickness, capacity: { up: holds, down: 5 }, status })
  expect(footing.detail).toHaveLength(lines)
})
