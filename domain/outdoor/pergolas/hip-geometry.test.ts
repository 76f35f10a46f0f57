import { expect, test } from 'vitest'
import { gabletDepth, type HipRoof, hipGeometry } from '@/domain/outdoor/pergolas/hip-geometry'

const hip = (given: Partial<HipRoof> = {}) => {
  const geometry = hipGeometry({ length: 6000, projection: 4000, pitch: 22, spacing: 900, dutch: false, ...given })
  const rounded = (value: unknown) => (typeof value === 'number' ? Math.round(value * 10) / 10 : value)
  return Object.fromEntries(Object.entries(geometry).map(([key, value]) => [key, rounded(value)]))
}

test('a hip roof', () => {
  expect(hip()).toEqual({
    alongX: true,
    Lu: 6000,
    Lv: 4000,
    run: 2000,
    hipRun: 2000,
    ridge: 2000,
    hipPlan: 2828.4,
    hipTrue: 2941.6,
    hipPitch: 15.9,
    jackBays: 3,
    jackSpacing: 666.7,
    jacksPerFace: 2,
    jacks: 16,
    gablet: null,
  })
})

test('a dutch gable', () => {
  const geometry = hip({ dutch: true })
  expect(geometry).toMatchObject({
    ridge: 4000,
    hipPlan: 1414.2,
    hipTrue: 1470.8,
    jackBays: 2,
    jackSpacing: 500,
    jacks: 8,
  })
  expect(geometry.gablet).toEqual({
    depth: 1000,
    width: 2000,
    height: expect.closeTo(404, 0),
    areaM2: expect.closeTo(0.404, 3),
  })
})

test.each<[string, Partial<HipRoof>, object]>([
  ['a square plan is a pyramid', { length: 4000 }, { alongX: true, ridge: 0 }],
  ['a deep plan turns the ridge', { length: 4000, projection: 6000 }, { alongX: false, Lu: 6000, Lv: 4000 }],
  [
    'jacks are never too dense',
    { length: 5000, projection: 5000, spacing: 250 },
    { jackBays: 9, jackSpacing: 277.8, jacks: 64 },
  ],
  ['a small roof has no jacks', { spacing: 2400 }, { jackBays: 1, jacks: 0 }],
])('%s', (_, given, geometry) => {
  expect(hip(given)).toMatchObject(geometry)
})

test.each([
  [3000, 1500],
  [100, 500],
  ['800', 800],
  [0, 1000],
  ['', 1000],
  [undefined, 1000],
])('a gablet %j deep on a run of 2000 becomes %d', (wanted, depth) => {
  expect(gabletDepth(2000, wanted)).toBe(depth)
})
