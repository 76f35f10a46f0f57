import { expect, test } from 'vitest'
import { addMonthKeys, monthsBetween, type WorkInHandInput, workInHand } from '@/domain/crm/figures/work-in-hand'

const inHand = (input: Partial<WorkInHandInput>) =>
  workInHand({ today: '2026-03-15', jobs: [], leads: [], capacity: new Map(), ...input })
const secured = (input: Partial<WorkInHandInput>) =>
  inHand(input).months.flatMap((month) => (month.secured > 0 ? [[month.label, month.secured]] : []))

test('what is left of a job is spread over its remaining months', () => {
  const job = { contract: 300_000, claimed: 60_000, start: '2026-01-10', end: '2026-06-20' }
  expect(secured({ jobs: [job] })).toEqual([
    ['Mar 26', 60_000],
    ['Apr 26', 60_000],
    ['May 26', 60_000],
    ['Jun 26', 60_000],
  ])
  expect(secured({ jobs: [job], horizon: 2 })).toEqual([
    ['Mar 26', 60_000],
    ['Apr 26', 60_000],
  ])
  expect(secured({ jobs: [{ ...job, claimed: 310_000 }] })).toEqual([])
})

test('a job without dates, or over by its dates, is spread over three months', () => {
  const undated = { contract: 30_000, claimed: 0, end: '2026-09-01' }
  const over = { contract: 60_000, claimed: 0, start: '2025-01-01', end: '2025-06-01' }
  const result = inHand({ jobs: [undated, over] })
  expect(result.months.slice(0, 4).map((month) => month.secured)).toEqual([30_000, 30_000, 30_000, 0])
  expect(result).toMatchObject({ undated: 1, securedTotal: 90_000, securedNext6: 90_000 })
})

test('leads add their value by their chance, with an interval', () => {
  const april = { value: 120_000, rate: 0.25, start: '2026-04-01' }
  const someday = { value: 10_000, rate: 0.5, pipelineId: 'p1' }
  const past = { value: 1000, rate: 0.5, start: '2025-04-01' }
  const result = inHand({ leads: [april, someday, past, { value: 0, rate: 1 }] })
  expect(result.months.map((month) => month.pipeline).slice(0, 5)).toEqual([0, 10_000, 10_000, 10_000, 0])
  expect(result.months[1]).toMatchObject({ pipelineLo: 0, pipelineHi: expect.closeTo(32_198, -1), gap: null })
  expect(result).toMatchObject({ unscheduled: { count: 1, weighted: 5000 }, pipelineTotal: { mean: 35_500 } })
  expect(inHand({ leads: [april, someday], pipeline: 'p1' }).pipelineTotal.mean).toBe(5000)
})

test('the biggest gap is the earliest of the largest', () => {
  const capacity = new Map([
    ['2026-03', 40_000],
    ['2026-04', 90_000],
    ['2026-05', 90_000],
    ['2026-06', 0],
  ])
  const jobs = [{ contract: 110_000, claimed: 0, start: '2026-03-01', end: '2026-04-30' }]
  expect(inHand({ jobs, capacity: new Map([...capacity, ['2026-04', 145_000]]) })).toMatchObject({
    biggestGap: { month: '2026-04', label: 'Apr 26', gap: 90_000 },
    monthsSecured: 110_000 / (275_000 / 3),
  })
  expect(inHand({ jobs })).toMatchObject({ biggestGap: null, monthsSecured: null })
})

test('months go on over the turn of the year, and end after ten years', () => {
  expect([addMonthKeys('2026-12', 1), addMonthKeys('2026-01', -1), addMonthKeys('2026-03', -27)]).toEqual([
    '2027-01',
    '2025-12',
    '2023-12',
  ])
  expect(monthsBetween('2026-11-30', '2027-01-01')).toEqual(['2026-11', '2026-12', '2027-01'])
  expect(monthsBetween('2026-11-30', '2026-01-01')).toEqual(['2026-11'])
  expect(monthsBetween('1990-01-01', '2026-01-01')).toHaveLength(120)
})
