import { describe, expect, test } from 'vitest'
import type { HouseFrameDesign } from '@/domain/frame/records/house-frame-design'
import { loadPaths } from '@/domain/frame/stress/frame-load-paths'
import type { StressInput } from '@/domain/frame/stress/stress-scenarios'
import { deposit, wallLoadEntry } from '@/domain/frame/stress/wall-loads'
import { steelHouse, timberHouse } from '@/tests/frames'

const wallOf = ({ panels }: HouseFrameDesign, label: string) => {
  const panel = panels.find((candidate) => candidate.label === label)
  if (!panel) throw new Error(`no wall ${label}`)
  return panel
}

test('what roof, floors and walls weigh arrives at the foot of the house', () => {
  const house = timberHouse()
  const { walls, load } = loadPaths(house, {})
  const { span, overhang } = house.trusses.types[0] ?? { span: 0, overhang: 0 }
  const trusses = 8 * 0.9 * (load.roof(22.5) * (span + 2 * overhang) + load.ceiling * span)
  const joist = 1.2 * 5.94 * 0.00981 + load.floor * 0.45 // 240 × 45 of pine, at 450
  const joists = house.floors.length * joist * 4000
  const ofWalls = house.panels.reduce((total, { length, height }) => total + (1.2 * 0.3 * length * height) / 1000, 0)
  const arrived = walls
    .filter(({ p }) => p.level === 0)
    .flatMap(({ studs }) => studs.map(({ kind, N }) => (kind === 'cripple' ? 0 : N)))
    .reduce((total, N) => total + N, 0)
  // The lintels themselves are the rest.
  expect(arrived / (trusses + joists + ofWalls)).toBeCloseTo(1, 2)
})

describe('a load on a wall', () => {
  // The door is from 1555 to 2425. Studs stand at 22, 472, 922, 1372 and 2522 (a king stud), and so on.
  test.each<[string, along: number, taken: Record<number, number>]>([
    ['between two studs goes to both, more to the nearer', 585, { 472.5: 750, 922.5: 250 }],
    ['on a stud goes to it', 472.5, { 472.5: 1000 }],
    ['past the end goes to the last stud', -50, { 22.5: 1000 }],
    ['over a door goes to its lintel', 1990, {}],
  ])('%s', (_, along, taken) => {
    const entry = wallLoadEntry(wallOf(timberHouse(), 'G.w1'))
    deposit(entry, [entry.p.origin[0] + along, 0], 1000, 'test')
    const loaded = entry.full.filter(({ N }) => N !== 0).map(({ x, N }) => [x, Math.round(N)])
    expect(Object.fromEntries(loaded)).toEqual(taken)
    expect(entry.lintel.get(0)).toEqual(along === 1990 ? [{ x: 1990 - (1545 - 22.5), P: 1000 }] : undefined)
  })

  test('over an opening without a lintel goes to the studs beside it', () => {
    const panel = wallOf(timberHouse(), 'G.w1')
    const entry = wallLoadEntry({ ...panel, parts: panel.parts.filter(({ role }) => role !== 'lintel') })
    deposit(entry, [entry.p.origin[0] + 1980, 0], 1000, 'test')
    expect(entry.full.filter(({ N }) => N > 0).map(({ king }) => king)).toEqual([true, true])
  })
})

test('a heel that a girder carries loads no wall', () => {
  const house = steelHouse()
  const heelOf = () => loadPaths(house, {}).heel.maxDown
  expect(heelOf()).toBeGreaterThan(1)
  for (const { bearing } of house.trusses.placements) bearing.start = bearing.end = 'girder'
  expect(heelOf()).toBe(0)
})

test('a beam rests on the post at its end', () => {
  const { posts, lines } = loadPaths(timberHouse(), {})
  const { w = 0, note } = lines.get('beam:0:b1') ?? {}
  expect([posts.get('post:0:p1'), note]).toEqual([w * 900, '0 roof + 0 floor load width'])
})

describe('racking', () => {
  const rack = (house: HouseFrameDesign, input: StressInput) => loadPaths(house, { scenario: 'wind', ...input }).racking

  test.each([
    ['one way', 0, 1],
    ['the other way', 180, -1],
  ])('lifts the end of a bracing wall that the wind meets: %s', (_, dirDeg, sign) => {
    const house = steelHouse()
    const { x0 = 0, x1 = 0 } = house.bracing.elements[0] ?? {}
    const { drift, couples, sway } = rack(house, { dirDeg })
    const share = 6.8 / (3.4 + 3.1)
    const N = (share * 3100 * 2700) / 1500
    const [lifted, pressed] = sign > 0 ? [x0, x1] : [x1, x0]
    const couple = [{ x: lifted, N: expect.closeTo(N, 6) }, { x: pressed, N: expect.closeTo(-N, 6) }] // biome-ignore format: a row
    expect([...couples]).toEqual([['panel:w1', couple]])
    expect(drift).toEqual([{ level: 0, name: 'Ground', utilX: 1.05, utilY: 0, driftMm: 9.4 }])
    expect(sway(1350)).toEqual([expect.closeTo((sign * share * 9) / 2, 9), 0, 0])
  })

  test('a storey that nothing braces leans as far as is drawn, but not across the wind', () => {
    const house = steelHouse()
    house.bracing = { elements: [], directions: [], warnings: [] }
    const { drift } = rack(house, { scenario: 'earthquake' })
    expect(drift).toEqual([{ level: 0, name: 'Ground', utilX: 0, utilY: 9.99, driftMm: 27 }])
  })

  test('without a push from the side nothing leans', () => {
    const { drift, used, sway } = rack(timberHouse(), { scenario: 'snow' })
    expect([drift, used.size, sway(5000)]).toEqual([[], 0, [0, 0, 0]])
  })
})
