import { expect, test } from 'vitest'
import {
  hostForPoint,
  reprojectHosted,
  settleHostedDevices,
  wallHostForPoint,
  wallHostPoint,
} from '@/domain/plans/device-hosts'
import type { PlanDevice, PlanPlacement, PlanPoint } from '@/domain/plans/plan-record'
import { boxPlan, drawnPlan } from '@/tests/plans'

const wall = drawnPlan({ a: [0, 0], b: [4000, 0] }, { w: ['a', 'b'] })

test.each<[PlanPoint, number | null, PlanPoint?, number?]>([
  [[1000, 150], 1, [1000, 46], 0],
  [[1000, -150], -1, [1000, -46], 180],
  [[1000, 10], 1, [1000, 46], 0],
  [[1000, 196], 1, [1000, 46], 0],
  [[1000, 197], null],
])('a device at %j snaps to the face of a wall within 150', (point, face, p, rot) => {
  const host = wallHostForPoint(wall, point)
  expect(host).toEqual(face && { wall: 'w', along: 1000, face })
  if (host) expect(wallHostPoint(wall, host)).toEqual({ p, rot, inward: [0, face] })
})

test('of equally near walls the first is the host, and one that is to go is none', () => {
  const nodes: Record<string, PlanPoint> = { a: [0, 0], b: [4000, 0], c: [0, 200], d: [4000, 200] }
  const between = drawnPlan(nodes, { one: ['c', 'd'], two: ['a', 'b'] })
  expect(wallHostForPoint(between, [1000, 100])?.wall).toBe('one')
  const toGo = drawnPlan(nodes, { one: ['c', 'd', { phase: 'demolish' }], two: ['a', 'b', { type: 'demolish' }] })
  expect(wallHostForPoint(toGo, [1000, 100])).toBeNull()
})

test('a new device goes to its wall or its bench, or stays where it was put', () => {
  const bench: PlanPlacement = { id: 'bench', kind: 'fixture', p: [2000, 1500], rot: 90 }
  const plan = boxPlan({
    placements: [{ ...bench, id: 'top', sweep: { end: [3000, 1500], depth: 600, h: 40 } }, bench],
  })
  const hosted = (point: PlanPoint, mount: 'wall' | 'bench' | 'floor') =>
    hostForPoint(plan, point, { mount }, () => ({ w: 1200, d: 600 }))
  expect(hosted([2000.4, 60], 'wall')).toEqual({
    p: [2000, 46],
    rot: 0,
    mount: 'wall',
    host: { wall: 'w1', along: 2000, face: 1 },
  })
  expect(hosted([2000.4, 2050], 'bench')).toEqual({
    p: [2000, 2050],
    rot: 0,
    mount: 'bench',
    host: { placement: 'bench' },
  })
  expect(hosted([2000, 2150], 'bench')).not.toHaveProperty('host')
  expect(hosted([2000, 1500], 'wall')).toEqual({ p: [2000, 1500], rot: 0, mount: 'wall' })
  expect(hosted([2000, 60], 'floor')).toEqual({ p: [2000, 60], rot: 0, mount: 'floor' })
})

test('devices go along with their wall, and stay where they are when it is gone', () => {
  const outlet = (id: string, more: Partial<PlanDevice>): PlanDevice => ({
    id,
    layer: 'power',
    type: 'GPO1',
    mount: 'wall',
    rot: 0,
    p: [1000, 46],
    ...more,
  })
  const devices = [
    outlet('on', { host: { wall: 'w1', along: 1000, face: 1 } }),
    outlet('free', {}),
    outlet('past', { host: { wall: 'w2', along: 9000, face: 1 }, p: [3954, 3000], rot: 90 }),
  ]
  const plan = boxPlan({ devices })
  expect(settleHostedDevices(plan)).toBe(plan)

  const moved = { ...plan, nodes: plan.nodes.map(({ id, p }) => ({ id, p: [p[0], p[1] + 100] as PlanPoint })) }
  const settled = settleHostedDevices(moved)
  expect(settled.devices?.map(({ p }) => p)).toEqual([
    [1000, 146],
    [1000, 46],
    [3954, 3100],
  ])
  expect(settled.devices?.[1]).toBe(devices[1])
  expect(settled.devices?.[2]?.host).toBe(devices[2]?.host)
  expect(reprojectHosted({ ...plan, walls: [] }, devices[0] as PlanDevice)).toEqual(outlet('on', {}))
})
