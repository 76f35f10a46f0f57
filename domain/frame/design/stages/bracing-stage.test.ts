import { describe, expect, test } from 'vitest'
import { designHouseFrame } from '@/domain/frame/design/design-house-frame'
import type { FrameSpec } from '@/domain/frame/records/house-frame-design'
import type { FloorPlan } from '@/domain/plans/plan-record'
import { linePlan } from '@/tests/plans'

const storey = (index: number): FloorPlan =>
  linePlan(
    { N: [0, 0, 10000, 0], E: [10000, 0, 10000, 6000], S: [10000, 6000, 0, 6000], W: [0, 6000, 0, 0] },
    { level: { name: '', ffl: 0, ceilingH: 2400, storey: index } },
  )

const braced = (storeys: number, spec: Partial<FrameSpec>) =>
  designHouseFrame(
    Array.from({ length: storeys }, (_, index) => storey(index)),
    { material: 'timber', site: { windClass: 'N2' }, ...spec },
  )

/** What the pressures rest on, of the wind along x and along y. */
const bases = (spec: Partial<FrameSpec>) =>
  braced(1, spec)
    .checks.filter(({ application }) => application === 'bracing')
    .map(({ detail }) => detail.replace(/.*Racking pressure: (.*) at q_u.*/, '$1'))

const VERTICAL = 'vertical surface (AS 1684.2 Table 8.1)'
const LONG_SIDE = 'AS 1684.2 Table 8.2 form, W 6.1 m, 22°'

describe('the wind meets', () => {
  test.each<[string, Partial<FrameSpec>, string[]]>([
    ['the gable end along the ridge, else the long side', { roof: { ridge: 'x', pitchDeg: 22 } }, [VERTICAL, LONG_SIDE]], // biome-ignore format: a row
    ['a hip end', { roof: { kind: 'hip-truss', pitchDeg: 22 } }, ['hip end taken as a vertical surface (conservative)', LONG_SIDE]], // biome-ignore format: a row
    ['a skillion on a long side both ways', { roof: { kind: 'skillion-truss', pitchDeg: 22 } }, [LONG_SIDE, LONG_SIDE]],
    ['walls alone', { roof: null }, [VERTICAL, VERTICAL]],
    ['a pressure that was read from a table', { site: { windClass: 'N2', rackingPressure: { x: 1, y: 0.8 } } }, ['entered AS 1684.2 table value', 'entered AS 1684.2 table value']], // biome-ignore format: a row
  ])('%s', (_, spec, expected) => {
    expect(bases(spec)).toEqual(expected)
  })
})

test('a storey resists the wind on all that stands over half its height', () => {
  const { bracing, assumptions, plateLevel } = braced(2, { roof: null })
  // Points 200 apart, those on the walls not counted. Each storey is 2440 high.
  const areaOf = (points: number, height: number) => Math.round((points * 200 * height) / 100_000) / 10
  const [ground, upper] = [plateLevel - 2440 / 2, 2440 / 2]
  expect(bracing.directions.map(({ level, wind, areaM2 }) => [level, wind, areaM2])).toEqual([
    [0, 'x', areaOf(29, ground)],
    [0, 'y', areaOf(49, ground)],
    [1, 'x', areaOf(29, upper)],
    [1, 'y', areaOf(49, upper)],
  ])
  expect(new Set(bracing.elements.map(({ id }) => id)).size).toBe(bracing.elements.length)
  expect(assumptions.find((text) => text.startsWith('Bracing: '))).toMatch(/^Bracing: .* kN\/m × height factor \(.*rating × height\.$/) // biome-ignore format: a row
})

test('walls are braced as a person set it', () => {
  const { bracing } = braced(1, { overrides: { walls: { N: { bracing: { type: 'none' } }, S: { bracing: { type: 'ply-6.0' } } } } }) // biome-ignore format: a row
  const onNorthAndSouth = bracing.elements.filter(({ wallId }) => wallId === 'N' || wallId === 'S')
  expect(new Set(onNorthAndSouth.map(({ wallId, type, user }) => `${wallId} ${type} ${user}`))).toEqual(new Set(['S ply-6.0 true'])) // biome-ignore format: a row
})
