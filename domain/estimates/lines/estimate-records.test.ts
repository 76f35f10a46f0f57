import { describe, expect, it } from 'vitest'
import { estimateLineCost } from '@/domain/estimates/lines/estimate-line-cost'
import {
  estimateLineValue,
  isApprovedLine,
  REVISION_LINE_COLUMNS,
  REVISION_SECTION_COLUMNS,
  sectionOfLine,
} from '@/domain/estimates/lines/estimate-records'

const built = { qty: 10, rate: 12, labour_hrs: 2, labour_rate: 60 }

describe('what a line costs', () => {
  it.each([
    ['a discount', { line_kind: 'discount', total_direct_cost: 500 }, 0, 0],
    ['a given cost', { total_direct_cost: '500', ...built }, 500, 500],
    ['a credit', { total_direct_cost: -40 }, -40, -40],
    ['material and labour amounts alone', { total_direct_cost: 0, mat_amount: 100, labour_amount: 50 }, 0, 150],
    ['rates, in the older columns', built, 240, 240],
    ['a material rate of 0, which is a rate', { ...built, mat_rate: 0 }, 120, 120],
    ['a material rate beside an older one', { qty: 1, mat_rate: 30, rate: 40 }, 30, 30],
    ['an empty hourly rate, which is not missing', { ...built, hr_rate: '' }, 120, 120],
    ['a total alone', { total: 99 }, 99, 99],
    ['nothing', {}, 0, 0],
  ])('%s', (_, line, inTotals, inBudget) => {
    expect(estimateLineValue(line)).toBe(inTotals)
    expect(estimateLineCost(line)).toBe(inBudget)
  })

  it('is 0 in the budget for no line at all', () => {
    expect(estimateLineCost(null)).toBe(0)
  })
})

describe('reading lines and sections', () => {
  it('holds back only what is exactly pending', () => {
    expect(
      [undefined, null, 'Pending', 'pending'].map((status) => isApprovedLine({ approval_status: status })),
    ).toEqual([true, true, true, false])
  })

  it('leaves a line with a blank section in no section', () => {
    expect(sectionOfLine({ section: '   ' })).toBe('')
    expect(sectionOfLine({ section: ' Framing ' })).toBe('Framing')
  })

  it('keeps each column once in a revision', () => {
    expect(new Set(REVISION_LINE_COLUMNS).size).toBe(44)
    expect(new Set(REVISION_SECTION_COLUMNS).size).toBe(9)
  })
})
