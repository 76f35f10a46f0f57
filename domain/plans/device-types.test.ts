import { expect, test } from 'vitest'
import { DEVICE_KIND_LIST, DEVICE_KINDS, DEVICE_LAYERS, deviceKindSpec } from '@/domain/plans/device-kinds'
import { DEFAULT_DEVICE_TYPES, deviceTypesOf, resolveDeviceType } from '@/domain/plans/device-types'
import type { DeviceType } from '@/domain/plans/plan-record'
import { deviceTypeSchema } from '@/domain/plans/plan-schema'
import { boxPlan } from '@/tests/plans'

test('the catalogue is complete, and a schedule may hold each of its types', () => {
  const perLayer = DEVICE_LAYERS.map((layer) => DEVICE_KIND_LIST.filter((kind) => DEVICE_KINDS[kind].layer === layer))
  expect(perLayer.map(({ length }) => length)).toEqual([6, 3, 10, 6, 18, 9, 8, 5])
  expect(new Set(DEFAULT_DEVICE_TYPES.map(({ kind }) => kind)).size).toBe(65)
  expect(DEFAULT_DEVICE_TYPES.filter((type) => !deviceTypeSchema(type).ok)).toEqual([])
  expect(deviceKindSpec('constructor')).toBeNull()
})

test('a type has what its kind has, and its own over it', () => {
  const plan = boxPlan()
  expect(resolveDeviceType(plan, '3P20')).toEqual({
    code: '3P20',
    layer: 'power',
    kind: 'outlet-3ph',
    label: 'Three-phase outlet 20A',
    mount: 'wall',
    mountH: 1100,
    phase: 3,
    amps: 20,
  })
  expect(resolveDeviceType(plan, 'WC')?.mountH).toBe(0)
  expect(resolveDeviceType(plan, 'L1')).not.toHaveProperty('mountH')
  expect(resolveDeviceType(plan, 'gpo1')).toBeNull()
})

test("a plan's own type goes before the default one of its code", () => {
  const own = (code: string): DeviceType => ({ code, layer: 'data', kind: 'data', label: 'Ours', mount: 'wall' })
  const plan = boxPlan({ schedules: { types: [own('NEW'), own('GPO1')] } })
  expect(resolveDeviceType(plan, 'GPO1')?.label).toBe('Ours')
  const codes = deviceTypesOf(plan).map(({ code }) => code)
  expect([codes.length, codes[9], codes[66]]).toEqual([67, 'GPO1', 'NEW'])
  expect(deviceTypesOf(plan)[9]?.layer).toBe('data')
  expect(deviceTypesOf(boxPlan())).toEqual(DEFAULT_DEVICE_TYPES)
})
