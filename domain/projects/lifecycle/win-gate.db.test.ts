import { expect, test } from 'vitest'
import { recordContractSumChange } from '@/domain/projects/lifecycle/contract-sum'
import { loadWinGate } from '@/domain/projects/lifecycle/win-gate'
import { testFirm } from '@/tests/firm'

const firm = await testFirm()

test('the gate of a job looks at its estimate, and only until the job is won', async () => {
  const { db, orgId } = firm.as('manager')
  const job = await firm.add('projects', { name: 'Deck', status: 'quoting' })
  await firm.add('estimate_items', { project_id: job.id, section: 'Deck', approval_status: 'pending', total: 800 })
  const gate = () => loadWinGate(db, { orgId, projectId: job.id })
  expect(await gate()).toMatchObject({ found: true, allowed: false, pending_count: 1, pending_value: 800 })

  await firm.admin.from('projects').update({ status: 'awarded' }).eq('id', job.id)
  expect(await gate()).toMatchObject({ found: true, allowed: true, already_won: true, pending_count: 0 })

  const { db: theirs, orgId: otherId } = firm.as('outsider')
  expect(await loadWinGate(theirs, { orgId: otherId, projectId: job.id })).toMatchObject({ found: false })
})

test('a change of the contract sum is kept when there is one', async () => {
  const { db, orgId, userId } = firm.as('manager')
  const job = await firm.add('projects', { name: 'Deck' })
  const change = (from_amount: number | null, to_amount: number) =>
    recordContractSumChange(db, {
      organisation_id: orgId,
      project_id: job.id,
      from_amount,
      to_amount,
      kind: 'quote_accepted',
      reason: 'Quote accepted',
      changed_by: userId,
    })
  expect(await change(100.001, 100.004)).toBe(false)
  expect(await change(null, 0)).toBe(true)
  expect(await change(0, 12_500.004)).toBe(true)
  const { data } = await firm.admin
    .from('project_contract_sum_changes')
    .select('from_amount, to_amount, changed_by')
    .order('to_amount')
  expect(data).toEqual([
    { from_amount: null, to_amount: 0, changed_by: userId },
    { from_amount: 0, to_amount: 12_500, changed_by: userId },
  ])

  const unknown = { organisation_id: orgId, project_id: firm.other.id, from_amount: 1, to_amount: 2, kind: 'x' }
  expect(await recordContractSumChange(db, unknown)).toBe(false)
})
