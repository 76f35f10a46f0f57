import { describe, expect, it } from 'vitest'
import {
  applyAdjustmentToLines,
  type BudgetDriftRow,
  describeAdjustment,
  isLiveFiling,
  planTransfer,
  reconcilableLines,
  reconcileToEstimate,
  summariseAdjustments,
} from '@/domain/costing/budget-adjustments'

const lines = [
  { id: 'plumbing', project_id: 'job', trade: 'Plumbing', kind: 'trade', estimated_cost: 1000 },
  { id: 'risk', project_id: 'job', trade: 'Risk', kind: 'risk', estimated_cost: 5000 },
  { id: 'credit', project_id: 'job', trade: null, kind: 'trade', estimated_cost: -500 },
  { id: 'elsewhere', project_id: 'other', trade: 'Tiling', kind: 'trade', estimated_cost: 0 },
  { id: 'loose', trade: 'Loose', estimated_cost: '12.5' },
]
const request = { amount: 100, reason: ' moved ', from_line_id: 'plumbing', to_line_id: 'risk' }

describe('a transfer', () => {
  it('says what both lines hold before and after', () => {
    expect(planTransfer(lines, { ...request, amount: 1000.004, to_line_id: 'loose' })).toEqual({
      ok: true,
      kind: 'transfer',
      amount: 1000,
      reason: 'moved',
      from: lines[0],
      to: lines[4],
      from_before: 1000,
      from_after: 0,
      to_before: 12.5,
      to_after: 1012.5,
    })
  })

  it.each([
    [{ amount: 0.004 }, 'amount must be more than zero'],
    [{ reason: ' four ' }, 'a reason of at least 5 characters is required — the ledger is the point'],
    [{ from_line_id: undefined, to_line_id: null }, 'a transfer needs two different lines'],
    [{ from_line_id: 'gone' }, 'the giving budget line is not on this project'],
    [{ to_line_id: null }, 'the receiving budget line is not on this project'],
    [{ to_line_id: 'elsewhere' }, 'both lines must be on the same project'],
    [{ amount: 1000.01 }, 'Plumbing holds $1,000 — it cannot give $1,000.01'],
    [{ from_line_id: 'credit' }, 'the giving line holds $-500 — it cannot give $100'],
    [{ kind: 'risk_release' }, 'a risk release comes from a risk line'],
  ])('%j is refused', (change, error) => {
    expect(planTransfer(lines, { ...request, ...change })).toEqual({ ok: false, error })
  })

  it.each([
    [undefined, 'risk_release'],
    ['transfer', 'transfer'],
  ])('out of a risk line, asked for as %s, is a %s', (kind, expected) => {
    const release = { ...request, from_line_id: 'risk', to_line_id: 'plumbing', kind }
    expect(planTransfer(lines, release)).toMatchObject({ ok: true, kind: expected })
  })
})

describe('reconciling to the estimate', () => {
  const row = (estimateCost: number, budgetCost: number | null): BudgetDriftRow => ({
    section: '3. Framing',
    trade: 'Framing',
    estimateCost,
    budgetLineId: budgetCost === null ? null : 'framing',
    budgetCost,
    delta: estimateCost - (budgetCost ?? 0),
    kind: budgetCost === null ? 'missing' : 'stale',
  })

  it.each([
    [
      row(12_500.4, 10_000),
      { to_line_id: 'framing', amount: 2500.4, to_before: 10_000, to_after: 12_500.4, from_before: null },
      'Estimate says $12,500 for 3. Framing; the budget line holds $10,000. Bring the line up to the estimate.',
    ],
    [
      row(-800, 0),
      { from_line_id: 'framing', amount: 800, from_before: 0, from_after: -800, to_after: null },
      'Estimate says $800 for 3. Framing; the budget line holds $0. Bring the line down to the estimate.',
    ],
    [
      row(-300, null),
      { new_line: { trade: 'Framing' }, to_line_id: null, amount: 300, to_before: 0, to_after: -300 },
      'Estimate says $300 for 3. Framing; the budget line holds nothing. No budget line covers it — create one at the estimate.',
    ],
  ])('proposes what brings the line there (%#)', (drifted, expected, reason) => {
    const [proposal] = reconcileToEstimate({ rows: [drifted], orphans: [] })
    expect(proposal).toMatchObject({ kind: 'estimate_reconcile', section: '3. Framing', reason, ...expected })
  })

  it('leaves small differences, and takes orphans to nothing', () => {
    const orphan = { id: 'old', trade: 'Demolition', budgetCost: 500 }
    const rows = [row(1000.99, 1000), { ...row(1001, 1000), kind: 'matched' as const }, row(1001, 1000)]
    const proposals = reconcileToEstimate({ rows, orphans: [orphan, { ...orphan, id: 'tiny', budgetCost: 0.99 }] })
    expect(proposals.map(({ amount, from_line_id, from_after }) => [amount, from_line_id, from_after])).toEqual([
      [1, null, null],
      [500, 'old', 0],
    ])
    expect(proposals[1]?.reason).toBe(
      'No live estimate section stands behind Demolition any more — reduce it to nothing rather than delete it, so the bills and orders on it keep their line.',
    )
  })
})

it.each([
  ['transfer', 'plumbing', 1200, 0],
  ['transfer', 'credit', 100, -500],
  ['estimate_reconcile', 'credit', 100, -600],
  ['estimate_reconcile', 'plumbing', 1800, -800],
])('a %s out of %s by %d leaves it at %d', (kind, from_line_id, amount, left) => {
  const [giving, receiving] = applyAdjustmentToLines({ kind, amount, from_line_id, to_line_id: 'risk' }, lines)
  expect(giving).toMatchObject({ id: from_line_id, estimated_cost: left })
  expect(receiving).toEqual({ id: 'risk', before: 5000, estimated_cost: 5000 + amount })
  expect(applyAdjustmentToLines({ kind, amount, from_line_id: 'gone', to_line_id: null }, lines)).toEqual([])
})

it.each([
  ['b', { from_line_id: 'a', to_line_id: 'b' }, '$2,500 in from Electrical — transfer'],
  ['a', { from_line_id: 'a', to_line_id: null }, '$2,500 out to the estimate — transfer'],
  [null, { from_line_id: 'a', to_line_id: 'b' }, '$2,500 Electrical → a line — transfer'],
  [null, { from_line_id: 'a', new_line: { trade: 'Solar' } }, '$2,500 Electrical → Solar — transfer'],
])('seen from %s, %j reads %s', (lineId, adjustment, text) => {
  const names = new Map([['a', 'Electrical']])
  expect(describeAdjustment({ kind: 'transfer', amount: 2499.5, ...adjustment }, lineId, names)).toBe(text)
})

it('counts approved adjustments by kind, and the money of proposed ones', () => {
  const adjustments = [
    { kind: 'transfer', status: 'proposed', amount: 100 },
    { kind: 'risk_release', status: 'approved', amount: 50 },
    { kind: 'variation', status: 'approved', amount: 50 },
    { kind: 'transfer', status: 'rejected', amount: 70 },
  ]
  expect(summariseAdjustments(adjustments)).toEqual({
    proposed: 1,
    proposed_amount: 100,
    approved: 2,
    transfers: 0,
    releases: 1,
    reconciles: 0,
  })
})

it('tells lines of the estimate from risk and variations, and filed variations from others', () => {
  const kinds = [{ kind: null }, { kind: 'risk' }, { kind: 'variation' }, { kind: 'trade', variation_id: 'v' }]
  expect(reconcilableLines(kinds)).toEqual([{ kind: null }])
  const filing = { kind: 'variation', status: 'approved', detail: { filed: true } }
  expect([filing, { ...filing, detail: { filed: 1 } }, { ...filing, detail: null }].map(isLiveFiling)).toEqual([
    true,
    false,
    false,
  ])
})
