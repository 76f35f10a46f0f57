import { expect, test } from 'vitest'
import { codeForNeed, needDetail } from '@/domain/plans/equipment-needs'
import { devicesForEquipment, equipmentSchedule, equipmentScheduleLine } from '@/domain/plans/equipment-schedule'
import type { PlacementNeeds, PlanDevice, PlanPlacement } from '@/domain/plans/plan-record'
import { boxPlan } from '@/tests/plans'

const item = (id: string, needs: PlacementNeeds, more: Partial<PlanPlacement> = {}): PlanPlacement => ({
  id,
  kind: 'equipment',
  p: [1000, 1000],
  rot: 0,
  needs,
  ...more,
})
const device = (id: string, type: string, serves?: string, x = 2000): PlanDevice => ({
  id,
  type,
  layer: 'power',
  p: [x, 1500],
  rot: 0,
  mount: 'wall',
  ...(serves && { serves }),
})

test.each<[PlacementNeeds['power'], string, string | null]>([
  [{ phase: 3 }, '3Ø', '3P32'],
  [{ phase: 3, amps: 20 }, '3Ø 20 A', '3P20'],
  [{ amps: 15, dedicated: true }, '1Ø 15 A dedicated', 'GPO1'],
  [{}, '1Ø', 'GPO1'],
  [undefined, '', null],
])('power of %j', (power, detail, code) => {
  expect([needDetail('power', { power }), codeForNeed('power', { power })]).toEqual([detail, code])
})

test('a schedule numbers what has needs, and tells what nothing serves', () => {
  const oven = item('oven', { power: { phase: 3, amps: 32, dedicated: true }, water: 'hot-cold', waste: true })
  const plan = boxPlan({
    rooms: [{ id: 'r1', name: 'Kitchen', number: '1.02', seed: [1000, 1000] }],
    placements: [
      item('table', { waste: false }),
      { ...oven, label: 'Combi oven' },
      item('j1', { condensate: true, waste: true }, { kind: 'joinery_unit', ref: 'K1', p: [9000, 0] }),
    ],
    devices: [
      device('outlet', 'GPO1', 'oven'), // no three phases
      device('isolator', 'ISO', 'oven'),
      device('drain', 'FW', 'oven'),
      device('other drain', 'FW', 'j1'),
      device('nobody’s tap', 'WP'),
    ],
  })
  const rows = equipmentSchedule(plan)
  expect(rows.map(equipmentScheduleLine)).toEqual([
    'EQ-01 Combi oven · 1.02 Kitchen · 3Ø 32 A dedicated · hot + cold ⚠ · waste',
    'EQ-02 K1 · waste · condensate drain',
  ])
  expect(rows[0]?.needs[0]?.servedBy.map(({ id }) => id)).toEqual(['isolator'])
  expect(equipmentSchedule(boxPlan({ placements: [item('table', {})] }))).toEqual([])
})

test('a fan serves the equipment in its room without naming it', () => {
  const served = (x: number) => {
    const devices = [device('fan', 'EXF', undefined, x), device('canopy', 'CAN', 'oven', 9000)]
    const plan = boxPlan({ placements: [item('oven', { exhaust: true }), item('fryer', { exhaust: true })], devices })
    return equipmentSchedule(plan).map(({ needs }) => needs[0]?.servedBy.map(({ id }) => id))
  }
  expect(served(2000)).toEqual([['canopy', 'fan'], ['fan']])
  expect(served(9000)).toEqual([['canopy'], []])
})

test('devices are proposed under and behind the equipment', () => {
  const needs: PlacementNeeds = { power: {}, water: 'cold', waste: true, exhaust: true }
  const placements = [
    item('sized', needs, { footprint: { w: 1200, d: 600 }, p: [0, 0], rot: -90 }),
    item('unsized', needs, { label: 'Coffee machine' }),
  ]
  const plan = boxPlan({ placements })
  expect(devicesForEquipment(plan, { placements: ['sized'] }).map(({ type, p, rot }) => [type, p, rot])).toEqual([
    ['GPO1', [0, -300], 270],
    ['WP', [0, -900], 270],
    ['FW', [300, -600], 270],
  ])
  const proposed = devicesForEquipment(plan).filter(({ serves }) => serves === 'unsized')
  expect(proposed.map(({ p }) => p[0])).toEqual([1000, 1250, 1500])
  expect(proposed[1]?.note).toBe('cold for EQ-02 Coffee machine')
})
