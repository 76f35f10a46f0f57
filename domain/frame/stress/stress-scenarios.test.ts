import { expect, test } from 'vitest'
import { DEFAULT_LOADS } from '@/domain/frame/records/design-loads'
import type { HouseFrameDesign } from '@/domain/frame/records/house-frame-design'
import { type LoadLine, loading, type StressInput } from '@/domain/frame/stress/stress-scenarios'
import { timberHouse } from '@/tests/frames'

function look(input: StressInput, design: HouseFrameDesign = timberHouse()) {
  const lines: LoadLine[] = []
  const notes: string[] = []
  const { load, hail } = loading(design, input, DEFAULT_LOADS, lines, notes)
  return { load, hail, lines: lines.map(({ label, value }) => `${label}: ${value}`), notes }
}

test.each<[StressInput, pitch: number, onRoof: number]>([
  [{ scenario: 'gravity' }, 20, 0.3 + 0.375],
  [{ scenario: 'constructor' }, 20, 0.3 + 0.375],
  [{ scenario: 'rain' }, 5, 0.3 + 0.367875],
  [{ scenario: 'rain' }, 15, 0.3 + 0.55 * 0.367875],
  [{ scenario: 'rain' }, 40, 0.3 + 0.1 * 0.367875],
  [{ scenario: 'hail', hailDepthMm: 100 }, 35, 0.3 + 0.2 * 0.55],
  [{ scenario: 'snow', snowKPa: 2 }, 30, 0.3 + 1.6],
  [{ scenario: 'snow', snowKPa: 2 }, 45, 0.3 + 0.8],
  [{ scenario: 'snow' }, 60, 0.3],
  [{ scenario: 'earthquake' }, 20, 0.25],
])('%j on a roof of %s°', (input, pitch, onRoof) => {
  expect(look(input).load.roof(pitch)).toBeCloseTo(onRoof, 9)
})

test('hailstones are shown with the speed at which the air holds them', () => {
  const { hail, lines } = look({ scenario: 'hail' })
  expect(hail).toEqual({ diameterMm: 40, velocity: 25.6, energyJ: 9.9, massG: 30.2 })
  expect(lines).toEqual([
    'Roof dead: 0.4 kPa (sheet, 0.15 of it the ceiling)',
    'Hail: 40 mm stones at 25.6 m/s, 9.9 J each; 60 mm settled = 0.33 kPa',
  ])
})

test('the wind of the design racks as the bracing was designed for, another by its pressure', () => {
  const design = timberHouse()
  const [first] = design.bracing.directions
  if (!first) throw new Error('no bracing')
  const shear = (input: StressInput) =>
    look({ scenario: 'wind', dirDeg: 0, ...input }, design).load.lateral?.shear.get(0)
  expect(first).toMatchObject({ level: 0, wind: 'x' })
  expect(shear({})?.x).toBeCloseTo(first.demandKN, 9)
  expect(shear({})?.y).toBeCloseTo(0, 9)
  expect(shear({ windSpeed: 80 })?.x).toBeCloseTo(4 * first.demandKN, 9)
})

test('wind presses on the wall that it meets and sucks at the others', () => {
  const { load, lines } = look({ scenario: 'wind', dirDeg: 0, windSpeed: 50 })
  const walls: [number, number][] = [[-1, 0], [1, 0], [0, 1]] // biome-ignore format: a row
  const pressures = walls.map((normal) => load.wallP?.(normal, true))
  expect(pressures).toEqual([1.35, -1.05, -1.275].map((kPa) => expect.closeTo(kPa, 9)))
  expect(load.wallP?.([1, 0], false)).toBe(0.25)
  expect(lines.slice(1)).toEqual([
    'Gust: 50 m/s (set here) → qu 1.5 kPa',
    'Roof uplift: 1.65 kPa = qu·(0.9 + 0.2)',
    'Walls: windward +0.7, leeward −0.5, side −0.65, internal 0.2',
  ])
})

test('an earthquake throws each storey by its weight and height, and the lowest carries all', () => {
  const design = timberHouse()
  const { load, lines, notes } = look({ scenario: 'earthquake', dirDeg: 0 }, design)
  expect(lines[1]).toBe('Shaking: Z 0.08, site class Ce (Ch 3.68), Sp/μ 0.39 → 11.33% of the seismic weight sideways')
  expect(notes[0]).toContain('— Cd 0.11. Seismic weight')
  const wallArea = (storey: number) =>
    design.panels.reduce((area, { level, length, height }) => area + (level === storey ? length * height : 0), 0) / 1e6
  const upper = (0.35 * wallArea(1)) / 2 + 0.4 * design.quantities.roofPlanAreaM2
  const lower = (0.35 * (wallArea(0) + wallArea(1))) / 2 + (0.5 + 0.3 * 1.5) * 24
  expect(load.lateral?.shear.get(0)?.x).toBeCloseTo(0.113344 * (upper + lower), 6)
  const [low = 0, high = 0] = design.levels.map(({ plateLevel }) => plateLevel)
  const share = (upper * high) / (upper * high + lower * low)
  expect(load.lateral?.shear.get(1)?.x).toBeCloseTo(0.113344 * (upper + lower) * share, 6)
})
