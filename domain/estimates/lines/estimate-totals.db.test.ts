import { expect, test } from 'vitest'
import { estimateTotalsForProject } from '@/domain/estimates/lines/estimate-totals'
import { loadWorkingSnapshot } from '@/domain/estimates/revisions/revision-snapshot'
import { testFirm } from '@/tests/firm'

const firm = await testFirm()

test("a job's estimate of more than a thousand lines is totalled whole", async () => {
  const job = await firm.add('projects', { name: 'Tower', original_margin_pct: 10 })
  const line = { project_id: job.id, section: 'Framing', qty: 2, mat_rate: 5, approval_status: 'approved' }
  const items = [
    ...Array.from({ length: 1100 }, () => line),
    { ...line, approval_status: 'pending' },
    { ...line, qty: 1, mat_rate: null, rate: 1000, line_kind: 'discount' },
  ]
  const columns = { mat_rate: null, rate: null, line_kind: null }
  const { error } = await firm.admin.from('estimate_items').insert(items.map((item) => ({ ...columns, ...item })))
  expect(error).toBeNull()

  const { db } = firm.as('manager')
  expect(await estimateTotalsForProject(db, job.id)).toEqual({ lines: 1102, cost_ex_gst: 11_010, sell_ex_gst: 11_111 })
  expect(await estimateTotalsForProject(db, job.id, { approvedOnly: true })).toEqual({
    lines: 1101,
    cost_ex_gst: 11_000,
    sell_ex_gst: 11_100,
  })
})

test('a job has the totals that a revision of it has, whichever columns hold the money of its lines', async () => {
  const { db, orgId } = firm.as('manager')
  const { id: projectId } = await firm.add('projects', { name: 'House', original_margin_pct: 10 })
  const money = [
    { est_hours: 3, labour_rate: 50 },
    { labour_hrs: 1, hr_rate: 60 },
    { mat_amount: 70, labour_amount: 5 },
    { qty: 2, rate: 40 },
    { total_direct_cost: 90 },
    { total: 100 },
    { line_kind: 'discount', qty: 1, rate: -20 },
  ]
  for (const columns of money) await firm.add('estimate_items', { project_id: projectId, section: 'Roof', ...columns })
  const revision = await loadWorkingSnapshot(db, { orgId, projectId })
  const totals = await estimateTotalsForProject(db, projectId)
  expect(totals.sell_ex_gst).toBe(Math.round((150 + 60 + 75 + 80 + 90 + 100) * 1.1 - 20))
  expect(revision).toMatchObject({ snapshot: { totals } })
})
