import { expect, it } from 'vitest'
import { defaultXeroAccountClass, summariseXeroPnl } from '@/domain/finance/overheads/xero-account-classes'

it.each([
  [{ type: 'expense', name: 'Interest paid' }, 'excluded', 'Interest or tax — not an operating overhead'],
  [{ type: 'EXPENSE', name: 'Interesting widgets' }, 'overhead', 'Expense account'],
  [{ type: 'OVERHEADS', name: 'Income tax instalments' }, 'excluded', 'Interest or tax — not an operating overhead'],
  [{ type: 'SALES', name: 'Interest' }, 'revenue', 'Revenue account'],
  [{ section: 'Other Income' }, 'excluded', 'Other income — not trading revenue'],
  [{ type: 'BANK', section: 'Less Cost of Sales' }, 'direct', 'Listed under cost of sales'],
  [{ section: 'Trading income' }, 'revenue', 'Listed under income'],
  [{ section: 'Operating Expenses', name: 'Tax expense' }, 'excluded', 'Interest or tax — not an operating overhead'],
  [{ section: 'Operating Expenses' }, 'overhead', 'Listed under operating expenses'],
  [{}, 'excluded', 'Not in a section Tarnel recognises'],
])('%o counts as %s', (account, cls, reason) => {
  expect(defaultXeroAccountClass(account)).toEqual({ cls, reason })
})

it("sums a profit and loss by class, the firm's own word first", () => {
  const lines = [
    { account_id: 'AB', amount: '300.10', default_class: 'overhead', name: 'Yard' },
    { account_id: 'constructor', amount: 1_000, default_class: 'direct' },
    { account_id: 'cd', amount: 500, default_class: 'overhead' },
    { amount: 'none', default_class: 'revenue' },
  ] as const
  const summary = summariseXeroPnl(lines, { ab: 'direct', cd: 'overhead' }, 'cost')
  expect(summary).toMatchObject({ revenue: 0, direct_cost: 1_300.1, overheads: 500, excluded: 0, pct: 38.46 })
  expect(summary.accounts[0]).toEqual({ ...lines[0], class: 'direct', overridden: true })
  expect(summary.accounts.map(({ overridden }) => overridden)).toEqual([true, false, false, false])
  expect(summariseXeroPnl(lines, {}, 'revenue').pct).toBeNull()
})
