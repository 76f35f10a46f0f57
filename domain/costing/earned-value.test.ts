import { describe, expect, it } from 'vitest'
import { hoursFromItems, resourceBudget, splitFromItems } from '@/domain/costing/budget-split'
import { lineEarnedValue, projectProgress, resolveEarnedValueSettings } from '@/domain/costing/earned-value'

const budget = { estimated_cost: 10_000 }

describe('the earned value of a line', () => {
  it.each([
    [
      'measured on site, ahead',
      { ...budget, actual_cost: 4000, pct_complete: 50, pct_complete_method: 'physical' },
      { basis: 'physical', pct: 50, earned: 5000, cpi: 1.25, eac_cpi: 8000, variance: 1000, low: false },
    ],
    [
      'judged, behind',
      { ...budget, actual_cost: 6000, pct_complete: 40 },
      { basis: 'judgement', pct: 40, earned: 4000, cpi: 0.6667, eac_cpi: 14_999.55, variance: -2000, low: true },
    ],
    [
      'behind, but too early to tell',
      { ...budget, actual_cost: 6000, pct_complete: 15 },
      { basis: 'judgement', earned: 1500, cpi: 0.25, low: false },
    ],
    [
      'no percent',
      { ...budget, actual_cost: 3000, forecast_cost: 12_000, pct_complete: '' },
      { basis: 'cost', pct: 25, earned: 2500, cpi: null, eac_cpi: null, variance: -500, low: false },
    ],
    [
      'a percent that was worked out from cost',
      { ...budget, actual_cost: 3000, forecast_cost: 12_000, pct_complete: 70, pct_complete_method: 'cost' },
      { basis: 'cost', pct: 25 },
    ],
    [
      'more came back than was spent',
      { ...budget, actual_cost: -1000, forecast_cost: 10_000 },
      { basis: 'cost', pct: -10, earned: -1000, variance: 0 },
    ],
    [
      'more than complete',
      { ...budget, pct_complete: 120, pct_complete_method: 'physical' },
      { pct: 100, earned: 10_000, cpi: null },
    ],
    [
      'no budget',
      { estimated_cost: 0, actual_cost: 100, pct_complete: 50 },
      { basis: 'judgement', earned: null, cpi: null, variance: null },
    ],
    ['nothing known', {}, { basis: 'none', pct: null, earned: null, trade: 'Line', budget_line_id: null }],
  ])('%s', (_, line, expected) => {
    expect(lineEarnedValue(line)).toMatchObject(expected)
  })

  it('counts hours only on a measured line', () => {
    const line = { ...budget, actual_cost: 4000, forecast_cost: 8000, est_hours: 100 }
    expect(lineEarnedValue({ ...line, pct_complete: 50 }, { actual_hours: 60 }).hours).toEqual({
      estimated: 100,
      earned: 50,
      actual: 60,
      cpi: 0.8333,
    })
    expect(lineEarnedValue(line).hours).toEqual({ estimated: 100, earned: null, actual: null, cpi: null })
  })
})

describe('the progress of a job', () => {
  it('mixes measured lines with spent money', () => {
    const lines = [
      { ...budget, actual_cost: 4000, pct_complete: 50, pct_complete_method: 'physical' },
      { ...budget, actual_cost: 3000, forecast_cost: 12_000 },
    ]
    expect(projectProgress(lines)).toEqual({
      pct: 37.5,
      earned: 7500,
      budget: 20_000,
      actual: 7000,
      basis: 'mixed',
      measured_share: 0.5,
      cpi: 1.25,
      lines_low: 0,
      lines_measured: 1,
    })
  })

  it('is the share spent where nothing is budgeted', () => {
    const lines = [
      { actual_cost: 1000, forecast_cost: 2000, pct_complete: 90 },
      { actual_cost: 2000, forecast_cost: 4000 },
    ]
    expect(projectProgress(lines)).toMatchObject({ pct: 50, basis: 'none', earned: 0, actual: 3000, lines_measured: 0 })
    expect(projectProgress([])).toMatchObject({ pct: 0, basis: 'none', cpi: null })
  })

  it('flags lines by the settings it is given', () => {
    const settings = resolveEarnedValueSettings({ finance: { cost_control: { cpi_low_threshold: 0.5 } } })
    const lines = [{ ...budget, actual_cost: 6000, pct_complete: 40 }]
    expect([projectProgress(lines).lines_low, projectProgress(lines, { settings }).lines_low]).toEqual([1, 0])
  })
})

it.each([
  [{ finance: { cost_control: { cpi_low_threshold: 1.6 } } }, 0.9, 20, 'user'],
  [{ finance: { cost_control: { cpi_low_threshold: '0.8' } } }, 0.8, 20, 'user'],
  [{ finance: { cost_control: { cpi_min_pct: null } } }, 0.9, 0, 'user'],
  [{ finance: {} }, 0.9, 20, 'default'],
  [{ finance: [{ cost_control: {} }] }, 0.9, 20, 'default'],
  [null, 0.9, 20, 'default'],
])('the settings %o flag a line below %s from %s percent on', (settings, cpi_low, cpi_min_pct, source) => {
  expect(resolveEarnedValueSettings(settings)).toEqual({ cpi_low, cpi_min_pct, source })
})

describe('the split of a budget line', () => {
  it.each([
    ['hours, and hours per unit', [{ est_hours: 10 }, { est_hours: 0, labour_hrs_per_unit: 0.5, qty: 8 }], 14],
    ['a quantity below 0', [{ labour_hrs_per_unit: -1, qty: -5 }], null],
    ['no hours', [{}, { qty: 4 }], null],
  ])('takes its hours from the estimate: %s', (_, lines, hours) => {
    expect(hoursFromItems(lines)).toBe(hours)
  })

  it('adds up the types of its estimate lines', () => {
    const lines = [
      { total: 100.004, cost_type: 'labour' },
      { total: 50.004, cost_type: 'labour' },
      { total: 20, supply_by: 'builder' },
    ]
    expect(splitFromItems(lines)).toEqual({ labour: 150.01, material: 20, subcontract: 0, equipment: 0, other: 0 })
  })

  it('is nothing until it was taken', () => {
    const zeros = { labour: 0, material: 0, subcontract: 0, equipment: 0, other: 0 }
    expect(resourceBudget({ est_labour: 0, est_material: null })).toBeNull()
    expect(resourceBudget({ est_split_at: '2026-03-10T00:00:00Z' })).toEqual(zeros)
    expect(resourceBudget({ est_other: '12.5' })).toEqual({ ...zeros, other: 12.5 })
  })
})
