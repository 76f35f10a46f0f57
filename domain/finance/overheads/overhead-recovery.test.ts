import { describe, expect, it } from 'vitest'
import {
  applyBudgetRecovery,
  applyDerivedRecovery,
  applyOverheadRecoveryPatch,
  applyXeroRecovery,
  budgetRecovery,
  budgetWindow,
  DEFAULT_OVERHEAD_RECOVERY,
  deriveRecoveryPct,
  describeOverheadRecovery,
  type OverheadRecovery,
  resolveOverheadRecovery,
  validateOverheadRecoveryPatch,
} from '@/domain/finance/overheads/overhead-recovery'

const ID = '0000ABCD-0000-4000-8000-000000000001'

describe('the stored rule', () => {
  it.each<[string, unknown, Partial<OverheadRecovery>]>([
    ['nothing stored', undefined, {}],
    ['above 500', { recovery_pct: 600, source: 'xero', derived_pct: 600 }, { source: 'xero', derived_pct: 0 }],
    ['a source without a percentage', { source: 'manual', recovery_pct: 'a lot' }, {}],
    ['an odd source', { source: 'imported', recovery_pct: '12.345' }, { source: 'manual', recovery_pct: 12.35 }],
    ['null is 0', { recovery_pct: null, basis: 'revenue' }, { source: 'manual', recovery_pct: 0, basis: 'revenue' }],
    [
      'the rest',
      {
        target_net_margin_pct: 101,
        budget_turnover: -1,
        budget_pct: null,
        xero_at: 5,
        xero_account_map: { [ID]: 'direct', constructor: 'direct', [ID.replace('1', '2')]: 'costs' },
      },
      { xero_account_map: { [ID.toLowerCase()]: 'direct' } },
    ],
  ])('%s', (_, overheads, expected) => {
    expect(resolveOverheadRecovery({ finance: { overheads } })).toEqual({ ...DEFAULT_OVERHEAD_RECOVERY, ...expected })
  })
})

describe('a change of the rule', () => {
  const ids = (count: number) =>
    Object.fromEntries(
      Array.from({ length: count }, (_, n) => [ID.slice(0, -4) + String(n).padStart(4, '0'), 'direct']),
    )

  it.each([
    [null, 'Send the overhead recovery settings to change as an object'],
    [{ source: 'xero' }, 'Nothing to change'],
    [{ recovery_pct: 500.01, basis: 'x' }, 'recovery_pct must be a number from 0 to 500'],
    [{ basis: 'Cost' }, 'basis must be cost or revenue'],
    [{ target_net_margin_pct: undefined }, 'target_net_margin_pct must be a number from 0 to 100'],
    [
      { xero_account_map: [] },
      'xero_account_map must be an object of Xero account id → revenue | direct | overhead | excluded',
    ],
    [{ xero_account_map: ids(1_001) }, 'xero_account_map has too many accounts'],
    [{ xero_account_map: { ['x'.repeat(50)]: 1 } }, `xero_account_map: ${'x'.repeat(40)} is not a Xero account id`],
    [
      { xero_account_map: { [ID]: 'costs' } },
      'xero_account_map: an account must count as revenue, direct, overhead or excluded',
    ],
    [
      { budget_turnover: 0 },
      'budget_turnover must be the expected twelve months of direct cost (or revenue), a positive dollar figure',
    ],
  ])('refused: %o', (input, error) => {
    expect(validateOverheadRecoveryPatch(input)).toEqual({ ok: false, error })
  })

  it('is cleaned', () => {
    const input = { recovery_pct: null, xero_account_map: { [ID]: 'direct' }, budget_turnover: null, source: 'xero' }
    const patch = { recovery_pct: 0, xero_account_map: { [ID.toLowerCase()]: 'direct' }, budget_turnover: null }
    expect(validateOverheadRecoveryPatch(input)).toEqual({ ok: true, patch })
  })

  it('makes the percentage a manual one only when it carries one', () => {
    const sourceAfter = (patch: object) => applyOverheadRecoveryPatch(DEFAULT_OVERHEAD_RECOVERY, patch).source
    expect([sourceAfter({ basis: 'revenue' }), sourceAfter({ recovery_pct: 0 })]).toEqual(['assumed', 'manual'])
  })
})

it.each([
  ['own plant recovered a part', { overheads_total: 50_000, plant_charges: 10_000 }, 'cost', 20],
  ['of revenue', { overheads_total: 50_000, plant_charges: -5 }, 'revenue', 12.5],
  ['more plant than overheads', { overheads_total: 5_000, plant_charges: 10_000 }, 'cost', 0],
  ['no direct cost', { direct_cost_total: 0 }, 'cost', null],
  ['overheads below 0', { overheads_total: -1 }, 'cost', null],
] as const)('a percentage from figures: %s', (_, figures, basis, pct) => {
  const year = { revenue_net: 400_000, direct_cost_total: 200_000, overheads_total: 1, ...figures }
  expect(deriveRecoveryPct(year, basis)).toBe(pct)
})

describe('applying a percentage', () => {
  const manual: OverheadRecovery = { ...DEFAULT_OVERHEAD_RECOVERY, recovery_pct: 8, source: 'manual' }

  it('never replaces what a person set with a derived one, but with one they asked for', () => {
    expect(applyDerivedRecovery(manual, 20, 'now')).toEqual({ ...manual, derived_pct: 20, derived_at: 'now' })
    expect(applyDerivedRecovery(DEFAULT_OVERHEAD_RECOVERY, 20, 'now')).toMatchObject({
      recovery_pct: 20,
      source: 'derived',
    })
    expect(applyXeroRecovery(manual, 20, 'now')).toMatchObject({ recovery_pct: 20, source: 'xero', xero_pct: 20 })
    expect(applyBudgetRecovery(manual, 20, 'now')).toMatchObject({
      recovery_pct: 20,
      source: 'budget',
      budget_at: 'now',
    })
  })

  it.each([null, 500.01])('leaves the rule alone for %s', (pct) => {
    for (const apply of [applyDerivedRecovery, applyXeroRecovery, applyBudgetRecovery]) {
      expect(apply(DEFAULT_OVERHEAD_RECOVERY, pct, 'now')).toBe(DEFAULT_OVERHEAD_RECOVERY)
    }
  })
})

describe('the overhead budget', () => {
  it.each([
    ['2026-03-15T10:00:00Z', '2026-03-15', '2027-03-14'],
    ['2024-02-29', '2024-02-29', '2025-02-28'],
  ])('of %s runs twelve months', (today, from, to) => {
    expect(budgetWindow(today)).toEqual({ from, to })
  })

  it('adds up the planned overheads, largest category first', () => {
    const lines = [
      { category: 'rent', amount: 100 },
      { category: 'yacht', amount: 1_000 },
      { category: 'other', amount: 600, frequency: 'annually' },
      { category: 'wages', amount: 9_000, is_active: false },
    ]
    expect(budgetRecovery(lines, { today: '2026-01-01', turnover: 69_000 })).toMatchObject({
      overheads: 13_800,
      lines: 3,
      by_category: [
        { category: 'other', label: 'Other', amount: 12_600 },
        { category: 'rent', label: 'Rent / Lease', amount: 1_200 },
      ],
      pct: 20,
    })
    expect(budgetRecovery([], { today: '2026-01-01', turnover: 69_000 })).toMatchObject({
      lines: 0,
      overheads: 0,
      pct: null,
    })
  })
})

it('is described in a sentence', () => {
  expect(describeOverheadRecovery(DEFAULT_OVERHEAD_RECOVERY)).toBe(
    'Overheads recovered at 15% of direct cost (assumed — confirm in Settings)',
  )
})
