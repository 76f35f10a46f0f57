import { expect, test } from 'vitest'
import { migratePlan, needsMigration } from '@/domain/plans/migrate-plan'
import type { PlanPlacement } from '@/domain/plans/plan-record'
import { planReferenceErrors } from '@/domain/plans/plan-reference-errors'
import { boxPlan } from '@/tests/plans'

const light = (id: string, look?: PlanPlacement['light']): PlanPlacement => ({
  id,
  kind: 'light',
  p: [100, 200],
  rot: 90,
  label: 'Over the bench',
  light: look,
})

test('a plan of the current version stays the same record', () => {
  const plan = boxPlan()
  expect(migratePlan(plan)).toEqual({ plan, notes: [] })
  expect(migratePlan(plan).plan).toBe(plan)
  expect([needsMigration(plan), needsMigration({ ...plan, version: undefined })]).toEqual([false, true])
})

test('lights become devices', () => {
  const lamp: PlanPlacement = { id: 'e1', kind: 'equipment', p: [0, 0], rot: 0 }
  const old = boxPlan({
    version: undefined,
    placements: [light('L3', { fixture: 'pendant', intensity: 0, mountH: 2100 }), lamp, light('downlight-4')],
    devices: [{ id: 'd:L3', layer: 'power', type: 'GPO1', p: [0, 0], rot: 0, mount: 'wall' }],
  })
  const { plan, notes } = migratePlan(old)
  expect(notes).toEqual(['2 lights migrated to devices', 'plan document v1 → v2'])
  expect(plan.placements).toEqual([lamp])
  const common = { layer: 'lighting', p: [100, 200], rot: 90, mount: 'ceiling' }
  expect(plan.devices?.slice(1)).toStrictEqual([
    { ...common, id: 'd:L3_', type: 'L2', mountH: 2100, light: { intensity: 0 } },
    { ...common, id: 'downlight-4', type: 'L1' },
  ])
  expect(migratePlan(plan).plan).toBe(plan)
})

test('a device that names a light lets go of it, so that the plan can still be used', () => {
  const device = { id: 's', layer: 'power', type: 'SW', p: [0, 0], rot: 0, mount: 'wall' } as const
  const { plan } = migratePlan(
    boxPlan({
      placements: [light('L3')],
      devices: [{ ...device, p: [0, 0], serves: 'L3', host: { placement: 'L3' } }],
    }),
  )
  expect(plan.devices?.[0]).toStrictEqual(device)
  expect(planReferenceErrors(plan)).toEqual([])
})
