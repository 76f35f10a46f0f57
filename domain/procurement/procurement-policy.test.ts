import { expect, test } from 'vitest'
import { resolveProcurementPolicy } from '@/domain/procurement/procurement-policy'

const automation = (settings: object) => ({ finance: { automation: settings } })

test.each([
  [null, false, 'hold'],
  [{ finance: [] }, false, 'hold'],
  [automation({ auto_issue_awarded_work_orders: 'true', no_abn_payments: 'pay' }), false, 'hold'],
  [automation({ auto_issue_awarded_work_orders: true, no_abn_payments: 'withhold' }), true, 'withhold'],
])('%j', (settings, auto_issue_awarded_work_orders, no_abn_payments) => {
  expect(resolveProcurementPolicy(settings)).toEqual({ auto_issue_awarded_work_orders, no_abn_payments })
})
