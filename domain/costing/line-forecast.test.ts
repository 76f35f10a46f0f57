import { describe, expect, it } from 'vitest'
import {
  computeForecast,
  forecastAgeDays,
  jobForecastCost,
  jobHasBudget,
  liveLineForecast,
  readLineForecast,
} from '@/domain/costing/line-forecast'

const line = { estimatedCost: 10_000, actual: 2000, remainingCommitment: 3000 }
const credit = { estimatedCost: -1000 }

describe('automatic forecasts', () => {
  it.each([
    ['the budget stands', line, 5000, 10_000, 'auto-budget'],
    [
      'more is still to come',
      { ...line, autoCostToComplete: 6500, autoMethod: 'resource' },
      5000,
      11_500,
      'auto-resource',
    ],
    [
      'less is to come than budgeted',
      { ...line, autoCostToComplete: 0, autoMethod: 'progress' },
      5000,
      10_000,
      'auto-progress',
    ],
    [
      'an empty cost to complete is none',
      { ...line, autoCostToComplete: '', autoMethod: 'resource' },
      5000,
      10_000,
      'auto-budget',
    ],
    ['overspent', { estimatedCost: 10_000, actual: 12_000 }, 12_000, 12_000, 'auto-budget'],
    ['invoiced beyond the order', { ...line, remainingCommitment: -500 }, 2000, 10_000, 'auto-budget'],
    ['extras come on top', { ...line, extras: 800 }, 5000, 10_800, 'auto-budget'],
    ['extras below 0 are none', { ...line, extras: -50 }, 5000, 10_000, 'auto-budget'],
    ['a manual basis without a figure', { ...line, forecastBasis: 'manual' }, 5000, 10_000, 'auto-budget'],
    [
      'a manual basis with no number',
      { ...line, forecastBasis: 'manual', costToComplete: 'tbc' },
      5000,
      10_000,
      'auto-budget',
    ],
    ['a credit still to come', credit, 0, -1000, 'auto-budget'],
    [
      'a credit with cost against it',
      { ...credit, actual: 300, autoCostToComplete: 50, autoMethod: 'resource' },
      300,
      -700,
      'auto-budget',
    ],
    ['a credit larger than budgeted', { ...credit, actual: -1500, extras: 100 }, -1500, -1400, 'auto-budget'],
  ])('%s', (_, inputs, floor, forecast, method) => {
    expect(computeForecast(inputs)).toMatchObject({
      floor,
      forecast,
      method,
      basis: 'auto',
      impliedCostToComplete: forecast - floor,
      stale: false,
      ageDays: null,
    })
  })
})

describe('forecasts set by a person', () => {
  it.each([
    ['may fall below the budget', line, 1000, 6000],
    ['never below the floor', line, -500, 5000],
    ['a credit that will not come', credit, 0, 0],
    ['a credit that comes in part', credit, -600, -600],
    ['no more credit than there is', credit, -1500, -1000],
    ['what is left of a credit', { ...credit, actual: -200 }, -1000, -1000],
  ])('%s', (_, inputs, costToComplete, forecast) => {
    expect(computeForecast({ ...inputs, forecastBasis: 'manual', costToComplete })).toMatchObject({
      forecast,
      basis: 'manual',
      method: 'manual',
    })
  })

  it.each([
    ['2026-02-02T00:00:00Z', undefined, 36, true],
    ['2026-02-03T00:00:00Z', undefined, 35, false],
    ['2026-02-02T00:00:00Z', 60, 36, false],
    ['2026-04-01T00:00:00Z', undefined, 0, false],
    ['last week', undefined, null, false],
    [null, undefined, null, false],
  ])('set at %s with a limit of %s days', (forecastSetAt, staleDays, ageDays, stale) => {
    const now = new Date('2026-03-10T12:00:00Z')
    const inputs = { ...line, forecastBasis: 'manual', costToComplete: 1, forecastSetAt, staleDays, now }
    expect(computeForecast(inputs)).toMatchObject({ ageDays, stale })
    expect(forecastAgeDays(forecastSetAt && new Date(forecastSetAt), now)).toBe(ageDays)
  })
})

describe('stored forecasts', () => {
  it('are raised to what is spent or ordered when read live', () => {
    const stored = { estimated_cost: 9000, forecast_cost: 10_000, actual_cost: 12_500, committed_cost: 11_000 }
    expect([readLineForecast(stored), liveLineForecast(stored)]).toEqual([10_000, 12_500])
  })

  it.each([
    [{ actual_cost: 0, committed_cost: 400 }, -600],
    [{ actual_cost: 250, committed_cost: 400 }, -600],
    [{ actual_cost: -300, committed_cost: 0 }, -1000],
    [{ actual_cost: 250, forecast_cost: -800, forecast_basis: 'manual' }, -800],
  ])('of a credit of 1,000 with %o', (columns, forecast) => {
    const stored = { estimated_cost: -1000, ...columns }
    expect([readLineForecast(stored), liveLineForecast(stored)]).toEqual([forecast, forecast])
  })

  it('make the figures of a job', () => {
    const lines = [{ estimated_cost: 5000, forecast_cost: 5500 }, { estimated_cost: -6000 }]
    expect(jobForecastCost(lines)).toBe(-500)
    expect(jobHasBudget(lines)).toBe(false)
    expect(jobHasBudget(lines.slice(0, 1))).toBe(true)
    expect(jobHasBudget([])).toBe(false)
  })
})
