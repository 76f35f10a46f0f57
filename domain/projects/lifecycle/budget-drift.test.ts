/*
 * Checks the comparison of estimate and budget, and then the loop built on it: drift becomes
 * proposals, proposals become patches or new lines, and the changed budget is compared again.
 */
import { expect, it } from 'vitest'
import { applyAdjustmentToLines, reconcileToEstimate } from '@/domain/costing/budget-adjustments'
import { computeBudgetDrift } from '@/domain/projects/lifecycle/budget-drift'

it('compares each live estimate section with its budget line', () => {
  const sections = [
    { id: 's-frame', name: 'Framing', section_number: 3 },
    { id: 's-pool', name: 'Pool', is_excluded: true },
  ]
  // Framing comes to 9000 + 1000.004, rounded to 10,000; the excluded line and the discount stay
  // out. Pool is left out because its section is excluded. The total is 10,000 + 2001 + 700 =
  // 12,701.
  const estimate = [
    { section: '3. Framing', total_direct_cost: 9000 },
    { section: '3. Framing', mat_amount: 1000.004 },
    { section: '3. Framing', total_direct_cost: 50, is_excluded: true },
    { section: '3. Framing', line_kind: 'discount', total: -500 },
    { section: '4. Painting', total_direct_cost: 2001 },
    { section: 'Tiling', total_direct_cost: 700 },
    { section: 'Pool', total_direct_cost: 80_000 },
  ]
  // Carpentry is found by its section id despite the other name, painting by name without number
  // or case. The pool line points to an excluded section and becomes an orphan, yet its 70,000
  // still counts in the budget total.
  const budget = [
    { id: 'carpentry', trade: 'Carpentry', estimate_section_id: 's-frame', estimated_cost: 8000 },
    { id: 'painting', trade: 'painting', estimated_cost: 2000 },
    { id: 'pool', trade: 'Pool', estimate_section_id: 's-pool', estimated_cost: 70_000 },
    { id: 'blank', trade: ' ', estimated_cost: null },
  ]
  const framing = { section: '3. Framing', trade: 'Framing', estimateCost: 10_000 }
  const painting = { section: '4. Painting', trade: 'Painting', estimateCost: 2001 }
  const tiling = { section: 'Tiling', trade: 'Tiling', estimateCost: 700 }
  expect(computeBudgetDrift(budget, estimate, sections)).toEqual({
    rows: [
      { ...framing, budgetLineId: 'carpentry', budgetCost: 8000, delta: 2000, kind: 'stale' },
      { ...tiling, budgetLineId: null, budgetCost: null, delta: 700, kind: 'missing' },
      { ...painting, budgetLineId: 'painting', budgetCost: 2000, delta: 1, kind: 'matched' },
    ],
    orphans: [
      { id: 'pool', trade: 'Pool', budgetCost: 70_000 },
      { id: 'blank', trade: '(untitled)', budgetCost: 0 },
    ],
    missing: 1,
    stale: 1,
    estimateTotal: 12_701,
    budgetTotal: 80_000,
    delta: -67_299,
    drifted: true,
  })
  expect(computeBudgetDrift([], [], []).drifted).toBe(false)
})

it('reconciling to the estimate ends, also when a line has the name of another section', () => {
  const sections = [
    { id: 's-carpentry', name: 'Carpentry' },
    { id: 's-framing', name: 'Framing' },
  ]
  const estimate = [
    { section: 'Carpentry', total_direct_cost: 9000 },
    { section: 'Framing', total_direct_cost: 4000 },
  ]
  // The line is called Framing but linked to Carpentry. The link must win: the line goes to 9000,
  // and Framing gets a line of its own at 4000.
  let budget = [{ id: 'one', trade: 'Framing', estimate_section_id: 's-carpentry', estimated_cost: 500 }]
  const reconcile = () => {
    const proposals = reconcileToEstimate(computeBudgetDrift(budget, estimate, sections))
    for (const proposal of proposals) {
      const patches = applyAdjustmentToLines(proposal, budget)
      // Spreading an absent patch changes nothing, so lines that the proposal doesn't touch stay
      // as they are.
      budget = budget.map((line) => ({ ...line, ...patches.find(({ id }) => id === line.id) }))
      const trade = proposal.new_line?.trade
      if (trade) budget.push({ id: 'two', trade, estimate_section_id: 's-framing', estimated_cost: proposal.amount })
    }
    return proposals.length
  }
  // The second round must propose nothing; otherwise each run would go on changing the budget.
  expect([reconcile(), reconcile()]).toEqual([2, 0])
  expect(budget.map((line) => line.estimated_cost)).toEqual([9000, 4000])
})
