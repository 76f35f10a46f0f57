import { expect, test } from 'vitest'
import { deviceMountH, deviceRoom, devicesByRoomAndType, layerTotals } from '@/domain/plans/device-rooms'
import { deviceTypeFromKind, resolveDeviceType } from '@/domain/plans/device-types'
import type { PlanDevice } from '@/domain/plans/plan-record'
import { boxPlan } from '@/tests/plans'

const light = (id: string, more: Partial<PlanDevice> = {}): PlanDevice => ({
  id,
  layer: 'lighting',
  type: 'L1',
  p: [2000, 1500],
  rot: 0,
  mount: 'ceiling',
  ...more,
})

test('a device on the outer face of a wall is in no room, on the inner face it is', () => {
  const onFace = (face: 1 | -1) => light('d', { host: { wall: 'w1', along: 500, face }, p: [500, 46 * face] })
  expect(deviceRoom(boxPlan(), onFace(1))?.id).toBe('r1')
  expect(deviceRoom(boxPlan(), onFace(-1))).toBeNull()
})

test('the height of a device is its own, that of its type, or follows from the ceiling', () => {
  const plan = boxPlan()
  const [bedroom] = plan.rooms ?? []
  const lower = bedroom && { ...bedroom, ceilingH: 2400 }
  const pendant = resolveDeviceType(plan, 'L2')
  const height = (...args: [PlanDevice, ...unknown[]]) => deviceMountH(plan, ...(args as [PlanDevice]))
  expect([
    height(light('d')),
    height(light('d'), pendant, lower),
    height(light('d'), { ...pendant, mountH: 1000 }, lower),
    height(light('d', { mountH: 0 }), pendant),
    height(light('d', { mount: 'wall' })),
    height(light('d'), deviceTypeFromKind('X', 'extinguisher', { mountH: 1200 })),
    height(light('d'), { ...deviceTypeFromKind('X', 'extinguisher'), mountH: undefined }),
  ]).toEqual([2640, 1650, 1650, 0, 0, 1200, 1000])
})

test('devices are counted by room and type, and by layer', () => {
  const devices = [
    light('a'),
    light('b', { p: [9000, 9000] }),
    light('c', { light: { watts: 7 } }),
    light('d', { type: 'gone', layer: 'data' }),
  ]
  const groups = devicesByRoomAndType(boxPlan({ devices }))
  expect(groups.map(({ room, code, type, devices: own }) => [room?.id, code, type?.kind, own.length])).toEqual([
    ['r1', 'L1', 'downlight', 2],
    [undefined, 'L1', 'downlight', 1],
    ['r1', 'gone', undefined, 1],
  ])
  expect([...layerTotals(boxPlan({ devices }))]).toEqual([
    ['lighting', { n: 3, watts: 27 }],
    ['data', { n: 1, watts: 0 }],
  ])
})
