import { expect, test } from 'vitest'
import {
  assertEstimateEditable,
  assertEstimateItemsEditable,
  EstimateLockedError,
  estimateLockFor,
  estimateLockMessage,
  estimateLockReason,
  estimateLockReasonForItems,
  isEstimateLockedError,
  isExemptEstimatePatch,
} from '@/domain/estimates/revisions/estimate-lock'
import { testFirm } from '@/tests/firm'

const firm = await testFirm()

test('only a won job locks its estimate, and the sentence says since when', () => {
  const lockOf = (status: string) => estimateLockFor({ id: 'job', status, won_at: '2026-03-05T12:00:00' })
  expect(['quoting', 'on_hold', 'completed', 'in_progress'].map((status) => !!lockOf(status))).toEqual([
    false,
    false,
    true,
    true,
  ])
  const sentence = lockOf('in_progress')?.message
  expect(sentence).toMatch(
    /^This job was won on 5 Mar 2026 and is in progress, so its estimate is the contract's basis/,
  )
  expect(sentence).toMatch(
    /and is locked\. Extra scope .* budget\. To edit .* or move the project back to a not-won status\.$/,
  )
  expect(estimateLockMessage('pre-construction', 'soon')).toMatch(/^This job was won and is pre construction, so/)
})

test.each([
  [{ notes: 'a', sort_order: 1 }, true],
  [{ notes: 'a', qty: 1 }, false],
  [{ constructor: 1 }, false],
  [{}, true],
  [undefined, true],
])('a locked line takes %j: %s', (patch, allowed) => {
  expect(isExemptEstimatePatch(patch)).toBe(allowed)
})

test('an open unlock lifts the lock until the estimate is locked again', async () => {
  const { db, orgId } = firm.as('manager')
  const quoted = await firm.add('projects', { name: 'Quoted', status: 'quoting' })
  const won = await firm.add('projects', { name: 'Won', status: 'awarded', won_at: '2026-03-01T00:00:00Z' })
  const lines = await Promise.all([quoted, won].map(({ id }) => firm.add('estimate_items', { project_id: id })))
  const ids = [null, ...lines.map((line) => line.id)]
  const lock = await estimateLockReason(db, { projectId: won.id, orgId })
  expect(lock).toMatchObject({ code: 'estimate_locked', status: 409, project_id: won.id, project_status: 'awarded' })
  expect(await estimateLockReasonForItems(db, ids)).toEqual(lock)
  expect(await estimateLockReasonForItems(db, ids.slice(0, 2))).toBeNull()
  expect(await estimateLockReasonForItems(db, [])).toBeNull()
  expect(await estimateLockReason(db, { projectId: won.id, orgId: firm.other.id })).toBeNull()
  const thrown = await assertEstimateEditable(db, { projectId: won.id, orgId }).catch((error) => error)
  expect(thrown).toBeInstanceOf(EstimateLockedError)
  expect(thrown).toMatchObject({ lock, message: lock?.message })
  expect([thrown, lock, { code: 'other' }, null].map(isEstimateLockedError)).toEqual([true, true, false, false])

  await firm.add('estimate_unlocks', { project_id: won.id, relocked_at: '2026-03-02T00:00:00Z' })
  await expect(assertEstimateItemsEditable(db, ids)).rejects.toMatchObject({ status: 409 })
  await firm.add('estimate_unlocks', { project_id: won.id, opened_at: '2026-03-01T00:00:00Z' })
  await assertEstimateItemsEditable(db, ids)
})
