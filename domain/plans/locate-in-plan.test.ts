import { expect, test } from 'vitest'
import { locateInPlan, planSpots } from '@/domain/plans/locate-in-plan'
import type { FloorPlan, PlanDevice, PlanPlacement } from '@/domain/plans/plan-record'
import { boxPlan } from '@/tests/plans'

const item = (id: string, more: Partial<PlanPlacement> = {}): PlanPlacement => ({
  id,
  kind: 'equipment',
  p: [1000, 1000],
  rot: 0,
  ...more,
})
const outlet: PlanDevice = { id: 'd1', layer: 'power', type: 'GPO1', p: [500, 46], rot: 0, mount: 'wall', mountH: 300 }
const plan: FloorPlan = boxPlan({
  rooms: [{ id: 'r1', name: 'Kitchen', number: '1.02', seed: [1000, 1000] }],
  placements: [
    item('oven', { label: 'Combi oven', needs: { power: { phase: 3, amps: 32 }, waste: true } }),
    item('cupboard', { kind: 'joinery_unit' }),
    item('pan', { kind: 'fixture', rot: 90, footprint: { w: 400, d: 700 }, p: [9000, 0] }),
    item('lamp', { kind: 'light' }),
  ],
  devices: [outlet, { ...outlet, id: 'drain', type: 'FW', serves: 'oven' }],
})

test('equipment is located with its tag, its room and its services', () => {
  expect(locateInPlan(plan, { placement: 'oven', device: 'd1' })).toMatchObject({
    kind: 'placement',
    id: 'oven',
    label: 'Combi oven',
    tag: 'EQ-01',
    room: { name: 'Kitchen', number: '1.02' },
    services: ['Power — 3Ø 32 A (not yet served)', 'Waste — waste'],
    centre: [1300, 1300],
  })
  expect(locateInPlan(plan, { placement: 'cupboard' })).toMatchObject({
    label: 'Joinery unit',
    tag: null,
    services: [],
  })
  const pan = locateInPlan(plan, { placement: 'pan' })
  expect(pan).toMatchObject({ label: 'Equipment', room: null })
  expect(pan?.centre.map(Math.round)).toEqual([9000, 0])
})

test('a device is located by its point', () => {
  expect(locateInPlan(plan, { device: 'd1' })).toEqual({
    kind: 'device',
    id: 'd1',
    label: 'GPO1',
    tag: 'GPO1',
    room: { name: 'Kitchen', number: '1.02' },
    mountH: 300,
    services: [],
    outline: [[500, 46]],
    centre: [500, 46],
  })
  // An old plan's light has become a device.
  expect(locateInPlan(plan, { device: 'd:lamp' })).toMatchObject({ tag: 'L1' })
})

test('what is not on the plan is not located', () => {
  expect(locateInPlan(plan, { placement: 'gone', device: 'd1' })).toBeNull()
  expect([locateInPlan(plan, { device: 'gone' }), locateInPlan(plan, {})]).toEqual([null, null])
})

test('on a plan whose walls cannot be read, things are found without their rooms', () => {
  const { nodes: _, ...damaged } = plan
  expect(locateInPlan(damaged as FloorPlan, { device: 'd1' })).toMatchObject({ tag: 'GPO1', room: null })
})

test('joinery is no spot to send an item to', () => {
  expect(planSpots(plan).map(({ kind, label, room }) => [kind, label, room])).toEqual([
    ['placement', 'EQ-01 Combi oven', 'Kitchen'],
    ['placement', 'Equipment', null],
    ['device', 'GPO1', 'Kitchen'],
    ['device', 'FW', 'Kitchen'],
    ['device', 'L1', 'Kitchen'],
  ])
})
