import { expect, test } from 'vitest'
import { estimateTotalsForProject } from '@/domain/estimates/estimate-totals'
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
