import { expect, test } from 'vitest'
import { syncLinkedLeadValue } from '@/domain/projects/lifecycle/linked-lead-value'
import { testFirm } from '@/tests/firm'

const firm = await testFirm()

test('an open lead is worth what the estimate of its job sells for', async () => {
  const { db, orgId } = firm.as('manager')
  const { id: projectId } = await firm.add('projects', { name: 'House', original_margin_pct: 20 })
  for (const stage of ['negotiation', 'on_hold', 'won', 'lost']) {
    await firm.add('leads', { title: stage, stage, linked_project_id: projectId, contract_value_estimate: 5 })
  }
  await firm.add('leads', { title: 'elsewhere', stage: 'negotiation', contract_value_estimate: 5 })
  const values = async () => {
    const { data } = await firm.admin.from('leads').select('title, contract_value_estimate').order('title')
    return data?.map((lead) => [lead.title, lead.contract_value_estimate])
  }
  const line = { project_id: projectId, section: 'Framing', total_direct_cost: 1000 }
  await firm.add('estimate_items', { ...line, approval_status: 'pending' })
  expect(await syncLinkedLeadValue(db, { orgId, projectId })).toEqual([])

  await firm.add('estimate_items', { ...line, approval_status: 'approved' })
  expect(await syncLinkedLeadValue(db, { orgId, projectId })).toHaveLength(2)
  expect(await values()).toEqual([
    ['elsewhere', 5],
    ['lost', 5],
    ['negotiation', 1200],
    ['on_hold', 1200],
    ['won', 5],
  ])
})
