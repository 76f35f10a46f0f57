import { expect, it } from 'vitest'
import type { EstimateLine } from '@/domain/estimates/lines/estimate-records'
import { winGateOf } from '@/domain/projects/lifecycle/win-gate'

const line = (id: string, values: EstimateLine) => ({ id, ...values })

it('holds a job back while lines of its estimate wait for approval', () => {
  const pending = { approval_status: 'pending' }
  const gate = winGateOf([
    line('b', { ...pending, sort_order: 2, section: ' 2. Roof ', description: 'Battens', total_direct_cost: 1000.5 }),
    line('a', { ...pending, sort_order: 1, section: '', description: 'Crane', mat_amount: 200, labour_amount: 300 }),
    line('c', { ...pending, sort_order: 3, section: '2. Roof', line_kind: 'discount', total: -50 }),
    line('excluded', { ...pending, is_excluded: true, total_direct_cost: 9000 }),
    line('approved', { approval_status: 'approved', total_direct_cost: 9000 }),
    line('older', { total_direct_cost: 9000 }),
  ])
  expect(gate).toMatchObject({
    found: true,
    allowed: false,
    already_won: false,
    pending_count: 3,
    pending_value: 1500.5,
    sections: ['Unsectioned', '2. Roof'],
    message:
      '3 estimate lines still pending approval (Unsectioned, 2. Roof), worth $1,500.5 ex GST. Approve or exclude them before the job is won.',
  })
  expect(gate.lines[0]).toEqual({ id: 'a', section: 'Unsectioned', description: 'Crane', cost: 500 })
  expect(winGateOf([line('approved', { approval_status: 'approved' })])).toMatchObject({ allowed: true, message: null })
})
