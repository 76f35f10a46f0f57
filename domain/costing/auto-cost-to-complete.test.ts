import { describe, expect, it } from 'vitest'
import {
  type AutoCostInputs,
  computeAutoCostToComplete,
  outstandingScope,
} from '@/domain/costing/auto-cost-to-complete'
import type { BillOnItem } from '@/domain/costing/invoiced-scope'

const NONE = { labour: 0, material: 0, subcontract: 0, equipment: 0, other: 0 }
const exposure = {
  actual: 4000,
  actualByType: { ...NONE, subcontract: 4000 },
  unapprovedByType: NONE,
  remainingCommitment: 3000,
  remainingByType: { ...NONE, subcontract: 3000 },
  engagedUncovered: 0,
}
const idle = { ...exposure, actual: 0, actualByType: NONE, remainingCommitment: 0, remainingByType: NONE }
const costToComplete = (inputs: Partial<AutoCostInputs>) =>
  computeAutoCostToComplete({ budget: 10_000, exposure, ...inputs })

describe('without a split', () => {
  it.each<[string, Partial<AutoCostInputs>, number, string]>([
    ['no percentage', { pctComplete: '' }, 3000, 'budget'],
    ['a quarter done', { pctComplete: 25 }, 9000, 'progress'],
    ['a tie stays with the budget', { pctComplete: 40 }, 3000, 'budget'],
    ['too early to tell', { pctComplete: 15 }, 3000, 'budget'],
    ['more than done', { pctComplete: 101 }, 3000, 'budget'],
    ['below a threshold of its own', { pctComplete: 30, progressMinPct: 50 }, 3000, 'budget'],
    ['nothing done, no threshold', { pctComplete: 0, progressMinPct: 0 }, 3000, 'budget'],
    ['nothing spent', { pctComplete: 50, exposure: idle }, 10_000, 'budget'],
    ['a signed sub without an order', { exposure: { ...exposure, engagedUncovered: 1000 } }, 2000, 'budget'],
  ])('%s', (_, inputs, expected, method) => {
    expect(costToComplete(inputs)).toMatchObject({ costToComplete: expected, method, unspentByType: null })
  })
})

describe('with a split', () => {
  const budgetByType = { ...NONE, labour: 4000, material: 6000 }

  it('cost where the estimate put no money eats up the other budgets', () => {
    const spent = { ...idle, actual: 1000, actualByType: { ...NONE, equipment: 1000 } }
    expect(costToComplete({ budgetByType, exposure: spent })).toMatchObject({
      costToComplete: 9000,
      method: 'resource',
      unspent: 9000,
      unspentByType: { ...NONE, labour: 3600, material: 5400 },
    })
  })

  it.each([
    [0, 800, 3200],
    [1000, 0, 3000],
  ])('with %d of labour still on order, bills of 800 accrue %d', (onOrder, accrued, labour) => {
    const waiting = { ...idle, unapprovedByType: { ...NONE, labour: 800 } }
    const ordered = { remainingCommitment: onOrder, remainingByType: { ...NONE, labour: onOrder } }
    const found = costToComplete({ budgetByType, exposure: { ...waiting, ...ordered } })
    expect(found).toMatchObject({ accrued, unspentByType: { ...NONE, labour, material: 6000 } })
  })

  it('a spent budget still has its accrued bills to come', () => {
    const spent = { ...idle, actual: 10_000, actualByType: budgetByType }
    const waiting = { ...spent, unapprovedByType: { ...NONE, labour: 700 } }
    expect(costToComplete({ budgetByType, exposure: waiting })).toMatchObject({ unspent: 0, costToComplete: 700 })
  })
})

describe('outstanding scope', () => {
  const item = (id: string | null, labour: number, material = 0) => ({
    id,
    description: id ?? 'Variations',
    total: labour + material,
    byType: { ...NONE, labour, material },
  })
  const bill = (amount: number, basis: BillOnItem['basis'] = 'matched'): BillOnItem => ({
    entry_id: 'bill',
    supplier_name: null,
    invoice_number: null,
    bill_amount: amount,
    amount,
    lines: 1,
    cost_type: 'labour',
    basis,
    approved: true,
    paid: false,
  })

  it('lists what no order covers, with what is invoiced last', () => {
    const splitItems = [
      item('invoiced', 1000),
      item('linked', 900),
      item('part', 1000),
      item('half ordered', 1000),
      item('ordered', 5000),
      item(null, 700),
    ]
    const coverage = { 'half ordered': 500, ordered: 5000 }
    const invoices = { invoiced: [bill(600)], linked: [bill(1, 'linked')], part: [bill(400)] }
    const [group, ...others] = outstandingScope(
      { ...NONE, labour: 3000 },
      { ...NONE, labour: 9600, material: 10 },
      splitItems,
      new Map(Object.entries(coverage)),
      new Map(Object.entries(invoices)),
    )
    expect(others).toEqual([])
    expect(group).toMatchObject({
      cost_type: 'labour',
      budget: 9600,
      spent_or_owed: 6600,
      unspent: 3000,
      untouched: false,
    })
    expect(group?.items).toEqual([
      {
        id: 'part',
        description: 'part',
        amount: 1000,
        part_ordered: false,
        part_invoiced: { billed: 400, of: 1000, bills: invoices.part },
      },
      { id: null, description: 'Variations', amount: 700, part_ordered: false },
      { id: 'half ordered', description: 'half ordered', amount: 500, part_ordered: true },
      { id: 'invoiced', description: 'invoiced', amount: 1000, part_ordered: false, invoiced: invoices.invoiced },
      { id: 'linked', description: 'linked', amount: 900, part_ordered: false, invoiced: invoices.linked },
    ])
  })

  it('puts the largest unspent budget first, and is empty without a split', () => {
    const budget = { ...NONE, labour: 100, material: 300, other: 100 }
    const groups = outstandingScope(budget, budget)
    expect(groups.map(({ cost_type, untouched }) => [cost_type, untouched])).toEqual([
      ['material', true],
      ['labour', true],
      ['other', true],
    ])
    expect(outstandingScope(budget, null)).toEqual([])
  })
})
