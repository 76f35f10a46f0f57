import { expect, test } from 'vitest'
import { isActiveDelivery, isWonStage, jobLifeStage } from '@/domain/tasks/job-life-stage'

test.each([
  [null, null, 'quoting'],
  ['lead', 'defects', 'quoting'],
  ['pre-construction', null, 'won'],
  ['Awarded', null, 'ready'],
  ['active', null, 'on_site'],
  ['in-progress', '', 'on_site'],
  ['IN_PROGRESS', 'closed', 'on_site'],
  ['in_progress', 'defects', 'handover'],
  ['Completed', 'defects', 'closed'],
  ['on_hold', null, 'paused'],
  ['archived', null, 'paused'],
])('a job that is %s, its close-out %s, is in the stage %s', (status, closeout, stage) => {
  expect(jobLifeStage(status, closeout)).toBe(stage)
})

test('a job in handover is won, but no longer in delivery', () => {
  expect(isWonStage('handover')).toBe(true)
  expect(isWonStage('paused')).toBe(false)
  expect(isActiveDelivery('active', 'defects')).toBe(false)
  expect(isActiveDelivery('active')).toBe(true)
  expect(isActiveDelivery('completed')).toBe(false)
})
