import { expect, test } from 'vitest'
import {
  calcCheck,
  durabilityScrew,
  edgeName,
  groundAt,
  lineInRectT,
  onBoundary,
  proxy,
  splitRun,
} from '@/domain/outdoor/decks/deck-stage-rules'
import { deckMember } from '@/tests/decks'

test('the ground falls away from the house and along it', () => {
  expect(groundAt({ slopeAway: 50, slopeAlong: -20 }, 1000, 3000)).toBe(-130)
})

test.each([
  [8000, 5400, 0, [5400, 2600]],
  [8000, 5400, 1, [3564, 4436]],
  [8000, 5400, 2, [1782, 5400, 818]],
  [5400, 5400, 1, [5400]],
  [5401, 5400, 3, [5400]],
  [2000, 900, 2, [600, 900, 500]],
])('a run of %d from stock of %d, course %d', (run, max, index, cuts) => {
  expect(splitRun(run, max, index)).toEqual(cuts)
})

test('a segment in a rectangle', () => {
  const box = { x0: 1000, z0: 0, x1: 2000, z1: 500 }
  expect(lineInRectT([0, 0], [4096, 0], box)?.map((t) => t * 4096)).toEqual([999.5, 2000.5])
  expect(lineInRectT([0, 500.4], [4000, 500.4], box)).not.toBeNull()
  expect(lineInRectT([0, 501], [4000, 501], box)).toBeNull()
  expect(lineInRectT([0, 0], [900, 0], box)).toBeNull()
})

test('sides of a zone have names', () => {
  const rect = { x: 100, z: 200, length: 3000, width: 2000 }
  expect(edgeName({ rect }, [100, 200], [2500, 200.9])).toBe('back')
  expect(edgeName({ rect }, [3100, 2200], [100, 2200])).toBe('front')
  expect(edgeName({ rect }, [100, 2200], [100, 200])).toBe('left')
  expect(edgeName({ rect }, [3100, 200], [3100, 2200])).toBe('right')
  expect(edgeName({ rect }, [2500, 200], [3100, 800])).toBe('chamfer')
})

test('near a side, also of one without length', () => {
  const outline: [number, number][] = [
    [0, 0],
    [0, 0],
    [1000, 0],
    [1000, 1000],
  ]
  expect(onBoundary(outline, [500, 0.9])).toBe(true)
  expect(onBoundary(outline, [500, 1.1])).toBe(false)
  expect(onBoundary(outline, [-0.5, 0])).toBe(true)
})

test('what members cost beside each other', () => {
  expect(proxy(deckMember('tp-mgp10-140x45'), 2000)).toBeCloseTo(0.0126, 9)
  const steel = deckMember('shs-65x65x2')
  expect(proxy(steel, 2000)).toBeCloseTo(steel.kgPerM * 0.005, 9)
})

test('a header is calculated, and a section without strengths of its own never passes', () => {
  const check = calcCheck('A-H1-header', 'Header', deckMember('tp-mgp10-140x45'), 1245.4, 900, 1.5, 450, 0.25)
  expect(check).toMatchObject({ role: 'bearer', span: 1245, loadWidth: 900, status: 'pass', basis: 'calc' })
  expect(check.detail[0]).toMatch(/^No table row with a stated basis decided this check/)
  expect(check).not.toHaveProperty('calcRatio')
  const steel = calcCheck('x', 'Header', deckMember('shs-65x65x2'), 1200, 900, 1.5, 450, 0.25)
  expect(steel).toMatchObject({ status: 'fail', governing: 'not calculated' })
  expect(steel.detail.join()).not.toContain('NaN')
})

test('stainless grades', () => {
  expect(durabilityScrew({})).toBe('304 stainless')
  expect(durabilityScrew({ site: { pool: true } })).toBe('316 stainless')
  expect(durabilityScrew({ site: { distanceToSurf: 1000 } })).toBe('316 stainless')
  expect(durabilityScrew({ site: { distanceToSurf: 1500 } })).toBe('304 stainless')
})
