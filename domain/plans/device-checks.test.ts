import { expect, test } from 'vitest'
import { deviceReferenceErrors, deviceWarnings } from '@/domain/plans/device-checks'
import { deviceTypeFromKind } from '@/domain/plans/device-types'
import type { FloorPlan, PlanDevice } from '@/domain/plans/plan-record'
import { extractFaces } from '@/domain/plans/room-faces'
import { boxPlan } from '@/tests/plans'

const device = (id: string, type: string, layer: PlanDevice['layer'], more: Partial<PlanDevice> = {}): PlanDevice => ({
  id,
  type,
  layer,
  p: [2000, 1500],
  rot: 0,
  mount: 'ceiling',
  ...more,
})

test('devices and types whose references do not hold are told', () => {
  const own = deviceTypeFromKind('OWN', 'gpo')
  const devices = [
    device('a', 'GPO1', 'data', { host: { wall: 'gone', along: 0, face: 1 }, serves: 'nobody' }),
    device('a', 'constructor', 'data', { host: { placement: 'nothing' } }),
    device('a', 'OWN', 'power', { host: { wall: 'w1', along: 0, face: 1 } }),
  ]
  expect(deviceReferenceErrors(boxPlan({ devices, schedules: { types: [own, own] } }))).toEqual([
    'devices.a.layer: "data" but type GPO1 is on the power layer',
    'devices.a.host.wall: no wall "gone"',
    'devices.a.serves: no placement "nobody"',
    'devices.a: duplicate id',
    'devices.a.type: no schedule row "constructor" — add it under schedules.types or use a catalogue code',
    'devices.a.host.placement: no placement "nothing"',
    'devices.a: duplicate id',
    'schedules.types.OWN: duplicate code',
  ])
})

const warnings = (more: Partial<FloorPlan>) => {
  const plan = boxPlan(more)
  return deviceWarnings(plan, extractFaces(plan).faces)
}

test('equipment that nothing serves is told, also on a plan without devices', () => {
  const needs = { power: { phase: 3, amps: 32 }, gas: true } as const
  expect(warnings({ placements: [{ id: 'oven', kind: 'equipment', p: [500, 500], rot: 0, needs }] })).toEqual([
    {
      level: 'warn',
      message: 'EQ-01 equipment needs 3Ø 32 A, gas and nothing on the plan serves it',
      path: 'placements.oven',
      at: [500, 500],
    },
  ])
})

test('a device outside every room, and one that stays on a wall to go', () => {
  const host = { wall: 'w1', along: 500, face: 1 } as const
  const devices = [
    device('in', 'GPO1', 'power', { host, p: [500, 46] }),
    device('out', 'GPO1', 'power', { p: [9000.4, 0] }),
    device('gone too', 'GPO1', 'power', { host, phase: 'demolish' }),
  ]
  const plan = boxPlan({ devices })
  const walls = plan.walls.map((wall) => (wall.id === 'w1' ? { ...wall, phase: 'demolish' as const } : wall))
  expect(warnings({ devices, walls }).map(({ message }) => message)).toEqual([
    'Device out (GPO1) sits at [9000, 0], outside every room — it will count as unlocated',
    'Device in (GPO1) is on wall w1, which is marked for demolition — mark the device demolish too, or move it',
  ])
  expect(deviceWarnings(plan, [])).toEqual([])
})

test('a fitout needs emergency lighting, a cupboard does not', () => {
  const lights = ['a', 'b', 'c', 'd'].map((id) => device(id, 'L1', 'lighting'))
  expect(warnings({ devices: lights })).toMatchObject([{ level: 'info', path: 'devices' }])
  expect(warnings({ devices: lights.slice(1) })).toEqual([])
  expect(warnings({ devices: lights, rooms: [] })).toEqual([])
  expect(warnings({ devices: [...lights, device('e', 'EM1', 'emergency')] })).toEqual([])
})

test('an exit needs a sign within 2 m', () => {
  const exit = { id: 'exit', wall: 'w1', offset: 500, w: 1000, h: 2040, sill: 0, kind: 'door' } as const
  const shell = { egress: [{ openingId: 'exit' }, { openingId: 'gone' }] }
  const signAt = (y: number, type = 'X1') =>
    warnings({ openings: [exit], shell, devices: [device('sign', type, 'emergency', { p: [1000, y] })] })
  expect(signAt(2000)).toEqual([])
  const missing = { level: 'info', message: 'Egress opening exit has no exit sign within 2 m', path: 'openings.exit' }
  expect(signAt(2001)).toEqual([{ ...missing, at: [1000, 0] }])
  expect(signAt(2000, 'EM1')).toHaveLength(1)
})
