import { expect, test } from 'vitest'
import { normalisePlan } from '@/domain/plans/normalise-plan'
import type { FloorPlan, PlanOpening, PlanPoint, PlanWall } from '@/domain/plans/plan-record'
import { planSchema } from '@/domain/plans/plan-schema'
import { normaliseForStorage, repairPlan } from '@/domain/plans/repair-plan'
import { roomFaces } from '@/domain/plans/room-faces'
import { findWallOverruns, trimWallOverruns } from '@/domain/plans/wall-overruns'
import { boxPlan, drawnPlan, linePlan } from '@/tests/plans'

const door = (wall: string, offset: number, w = 800): PlanOpening => ({
  id: 'door',
  wall,
  offset,
  w,
  h: 2040,
  sill: 0,
  kind: 'door',
})
const wallsOf = ({ walls }: FloorPlan) => walls.map(({ id, a, b }) => `${id}: ${a} ${b}`)

test('the door of a wall that was drawn twice stays where it is, on the wall that stays', () => {
  const nodes: Record<string, PlanPoint> = { a: [0, 0], b: [3000, 0], c: [2000, 0], d: [2000, 900] }
  const twice = (again: [string, string]) =>
    drawnPlan(nodes, { w: ['a', 'b'], again, v: ['c', 'd'] }, { openings: [door('again', 100)] })
  expect(normaliseForStorage(twice(['a', 'b'])).openings).toEqual([door('w', 100)])
  expect(normaliseForStorage(twice(['b', 'a'])).openings).toEqual([door('w:2', 100)])
})

test('the door of a sliver goes with it', () => {
  const plan = drawnPlan({ a: [0, 0], b: [8, 0], c: [8, 900] }, { w: ['a', 'b'], v: ['b', 'c'] })
  expect(normaliseForStorage({ ...plan, openings: [door('w', 0)] }).openings).toEqual([])
})

test('a node that no wall uses splits a wall, but not in a door', () => {
  const plan = drawnPlan({ a: [0, 0], b: [3000, 0], free: [1300, 2] }, { w: ['a', 'b'] })
  expect(wallsOf(normaliseForStorage(plan))).toEqual(['w: a free', 'w:2: free b'])
  expect(wallsOf(normaliseForStorage({ ...plan, openings: [door('w', 1000)] }))).toEqual(['w: a b'])
})

test('a wall that ends in a door leaves no opening before the start of its wall', () => {
  const plan = drawnPlan(
    { a: [0, 0], b: [3000, 0], c: [1300, 0], d: [1300, 900] },
    { w: ['a', 'b'], v: ['c', 'd'] },
    { openings: [door('w', 1000)] },
  )
  expect(normalisePlan(plan).plan.openings).toEqual([door('w:2', -300)])
  expect(normaliseForStorage(plan).openings).toEqual([door('w:2', 0)])
})

test('a plan whose walls are too long to be measured can still be read', () => {
  const plan = drawnPlan(
    { a: [-1.7e308, 0], b: [1.7e308, 0] },
    { w: ['a', 'b'], again: ['b', 'a'] },
    { openings: [door('again', 100)] },
  )
  expect(planSchema(normaliseForStorage(plan)).ok).toBe(true)
})

test('a new wall goes before the old one that it replaces, whose door goes with it', () => {
  const plan = drawnPlan(
    { a: [0, 0], b: [3000, 0] },
    { old: ['a', 'b', { type: 'demolish' }], fresh: ['b', 'a'] },
    { openings: [door('old', 100)] },
  )
  const stored = normaliseForStorage(plan)
  expect([wallsOf(stored), stored.openings]).toEqual([['fresh: b a'], []])
})

test('a room that an 8 mm wall closes stays closed', () => {
  const plan = boxPlan()
  const open = { ...plan, nodes: [...plan.nodes, { id: 'e', p: [0, 8] as PlanPoint }] }
  const walls = plan.walls.map((wall) => (wall.id === 'w4' ? { ...wall, b: 'e' } : wall))
  const closed = { ...open, walls: [...walls, { ...(walls[0] as PlanWall), id: 'w5', a: 'e', b: 'a' }] }
  expect(roomFaces(normalisePlan(closed).plan)).toEqual([])
  expect(roomFaces(normaliseForStorage(closed)).map(({ roomId }) => roomId)).toEqual(['r1'])
})

test('a curve of short walls keeps its length', () => {
  const nodes = Array.from({ length: 101 }, (_, index): [string, PlanPoint] => [`n${index + 100}`, [index * 8, 0]])
  const walls = nodes.slice(1).map(([id], index) => [`w${index}`, [`n${index + 100}`, id]] as const)
  const stored = normaliseForStorage(drawnPlan(Object.fromEntries(nodes), Object.fromEntries(walls) as never))
  expect(Math.max(...stored.nodes.map(({ p }) => p[0]))).toBeGreaterThan(790)
})

test('a plan that splits would make too large keeps its walls whole', () => {
  const nodes: Record<string, PlanPoint> = {}
  const walls: Record<string, [string, string]> = {}
  for (let index = 0; index < 1000; index++) {
    Object.assign(nodes, { [`w${index}`]: [index * 50, -50], [`e${index}`]: [index * 50, 50_000] })
    Object.assign(nodes, { [`n${index}`]: [-50, index * 50], [`s${index}`]: [50_000, index * 50] })
    Object.assign(walls, { [`v${index}`]: [`w${index}`, `e${index}`], [`h${index}`]: [`n${index}`, `s${index}`] })
  }
  expect(repairPlan(drawnPlan(nodes, walls)).plan.walls).toHaveLength(2000)
})

test('so does one whose lines lie on each other by the hundred', () => {
  const lines = Array.from({ length: 2000 }, (_, index) => [`w${index}`, [index * 10, 0, 20_005 + index * 10, 0]])
  expect(repairPlan(linePlan(Object.fromEntries(lines))).plan.walls).toHaveLength(2000)
})

/** Clustered ends, walls drawn twice and slivers, as tracing makes them, only more of them. */
function tracedPlan(seed: number): FloorPlan {
  let state = seed
  const random = () => {
    state = (Math.imul(state, 1_103_515_245) + 12_345) & 0x7fffffff
    return state / 0x80000000
  }
  const size = [60, 3000, 12_000][seed % 3] ?? 3000
  const near = (value: number) => Math.round(value / (size / 4)) * (size / 4) + (random() - 0.5) * 16
  const count = 6 + Math.floor(random() * 14)
  const anyOf = (name: string) => `${name}${Math.floor(random() * count)}`
  const nodes = Array.from({ length: count }, (_, index) => [
    `n${index}`,
    [near(random() * size), near(random() * size)],
  ])
  const walls = Array.from({ length: count }, (_, index) => [
    `w${index}`,
    [anyOf('n'), anyOf('n'), random() < 0.2 ? { type: 'demolish' } : {}],
  ])
  const openings = Array.from({ length: 5 }, (_, index) => ({
    ...door(anyOf('w'), random() * size, 50 + random() * 900),
    id: `o${index}`,
  }))
  return drawnPlan(Object.fromEntries(nodes), Object.fromEntries(walls), { openings })
}

test('what was stored can be read, and repairing it again changes nothing', () => {
  for (let seed = 1; seed <= 300; seed++) {
    const stored = normaliseForStorage(tracedPlan(seed))
    const read = planSchema(JSON.parse(JSON.stringify(stored)))
    expect(read, `plan ${seed}`).toEqual({ ok: true, value: stored })
    const walls = new Set(stored.walls.map(({ id }) => id))
    expect(walls.size, `plan ${seed}`).toBe(stored.walls.length)
    expect(
      stored.openings?.filter(({ wall }) => !walls.has(wall)),
      `plan ${seed}`,
    ).toEqual([])
    expect(normaliseForStorage(stored), `plan ${seed}`).toEqual(stored)
    expect(normalisePlan(stored).plan, `plan ${seed}`).toEqual(stored)
  }
})

test('a stub past a corner is found and trimmed, with its openings', () => {
  const box = boxPlan()
  const withStub = (length: number): FloorPlan => ({
    ...box,
    nodes: [...box.nodes, { id: 'free', p: [4000 + length, 0] }],
    walls: [...box.walls, { ...(box.walls[0] as PlanWall), id: 'stub', a: 'b', b: 'free' }],
    openings: [door('stub', 0, 50), { ...door('w1', 100), id: 'other' }],
  })
  const plan = withStub(250)
  expect(findWallOverruns(plan)).toEqual([{ wall: 'stub', free: 'free', corner: 'b', at: [4250, 0], length: 250 }])
  expect(findWallOverruns(withStub(300))).toEqual([])
  expect(trimWallOverruns(plan, ['w1'])).toBe(plan)
  const trimmed = trimWallOverruns(plan)
  expect([trimmed.walls, trimmed.nodes, trimmed.openings?.map(({ id }) => id)]).toEqual([
    box.walls,
    box.nodes,
    ['other'],
  ])
})
