import { beforeEach, expect, test, vi } from 'vitest'
import type { WorkshopUnit } from '@/domain/workshop/station-rules'
import { reasons, unitFacts, unitsByStage, unitsInNeed } from './workshop-model'

const TODAY = '2026-03-10'
beforeEach(() => void vi.useFakeTimers({ toFake: ['Date'], now: new Date(`${TODAY}T10:00:00+10:00`) }))

const unit = (id: string, values: Partial<WorkshopUnit> = {}): WorkshopUnit => ({
  id,
  name: 'Pantry',
  unit_tag: id,
  project_id: 'p',
  production_status: 'machining',
  ...values,
})

test('why units need somebody, those first whose first reason is red', () => {
  const blocked = { kind: 'blocked', message: 'Assembly is held up' } as const
  const stalled = { kind: 'stalled', message: 'Nothing for 3 working days' } as const
  const late = unit('JU-3', { due_date: '2026-03-09', open_issues: 2, stage_warnings: [blocked] })
  expect(reasons(late, TODAY)).toEqual([
    { text: 'Due 9 Mar — late', tone: 'red' },
    { text: '2 problems reported', tone: 'red' },
    { text: 'Assembly is held up', tone: 'red' },
  ])
  const slow = unit('JU-1', { stage_warnings: [stalled, blocked] })
  const all = [slow, unit('JU-2', { due_date: TODAY }), late, unit('JU-4', { open_issues: 1 })]
  expect(unitsInNeed(all, TODAY).map((one) => [one.unit.id, one.isUrgent])).toEqual([
    ['JU-3', true],
    ['JU-4', true],
    ['JU-1', false],
  ])
})

test('every unit stands under the stage that it is at', () => {
  const atAssembly = unit('JU-1', { stages: [{ stage: 'assembly', state: 'blocked' }] })
  const made = unit('JU-2', {
    production_status: 'ready_to_dispatch',
    stages: [{ stage: 'qa', state: 'done' }],
    crew_name: 'Hannah',
    joiner_name: 'Yusuf',
    due_date: TODAY,
  })
  const sections = unitsByStage([made, atAssembly, unit('JU-3')])
  expect(sections.map(({ label, units }) => [label, units.map(({ id }) => id)])).toEqual([
    ['Machining', ['JU-3']],
    ['Assembly', ['JU-1']],
    ['Not started yet', ['JU-2']],
  ])
  expect(unitFacts(made, 'waiting')).toBe('Hannah · Ready to dispatch · due\u00a010\u00a0Mar')
  expect(unitFacts(made, 'qa')).toBe('Hannah · due\u00a010\u00a0Mar')
})
