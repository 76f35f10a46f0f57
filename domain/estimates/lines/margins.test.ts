import { expect, test } from 'vitest'
import {
  blendedMarkupPct,
  itemsSell,
  lineCostSplit,
  lineSell,
  marginToMarkup,
  markupToMargin,
  netAfterOverheads,
  resolveMargins,
  sumCostSplit,
} from '@/domain/estimates/lines/margins'

const discount = { line_kind: 'discount', qty: 1, rate: 120 }

test.each([
  ['a stored amount', { mat_amount: 80, qty: 2, rate: 50 }, 80, 0],
  ['an empty amount: quantity times rate', { mat_amount: '', qty: '2', rate: '50' }, 100, 0],
  ['the material rate before the rate', { qty: 2, mat_rate: 30, rate: 50 }, 60, 0],
  ['estimated hours at the labour rate', { est_hours: 3, labour_rate: 60 }, 0, 180],
  [
    'an amount of 0 is not built up from rates',
    { mat_amount: 0, qty: 2, rate: 50, total_direct_cost: 70, total: 90 },
    70,
    0,
  ],
  ['only a total', { total_direct_cost: 0, total: 250 }, 250, 0],
  ['a credit', { mat_amount: -40 }, -40, 0],
  ['a discount', discount, 0, 0],
  ['no line', null, 0, 0],
])('cost of a line: %s', (_, line, material, labour) => {
  expect(lineCostSplit(line)).toEqual({ material, labour })
})

test('a discount is taken off the sell and never marked up', () => {
  const margins = { material: 10, labour: 10 }
  const lines = [{ mat_amount: 1000 }, discount]
  expect(sumCostSplit(lines)).toEqual({ material: 1000, labour: 0 })
  expect(lineSell(discount, margins)).toBe(-120)
  expect(itemsSell(lines, margins)).toBeCloseTo(980, 8)
})

test.each([
  [{ margin_pct: '' }, { margin_pct: 12 }, 12, 12],
  [{ margin_pct: 0 }, { margin_pct: 12, labour_margin_pct: 25 }, 0, 25],
  [{ labour_margin_pct: 30 }, null, 10, 30],
  [null, undefined, 10, 10],
])('mark-ups of section %j and project %j', (section, project, material, labour) => {
  expect(resolveMargins(section, project)).toEqual({ material, labour })
})

test('margins and mark-ups turn into each other', () => {
  expect(blendedMarkupPct({ material: 100, labour: 100 }, { material: 10, labour: 30 })).toBe(20)
  expect(blendedMarkupPct({ material: 0, labour: 0 }, { material: 10, labour: 30 })).toBe(10)
  expect([marginToMarkup(20), marginToMarkup(100), marginToMarkup(Number.NaN)]).toEqual([25, 0, 0])
  expect([markupToMargin(25), markupToMargin(-100)]).toEqual([20, 0])
})

test('net after overheads', () => {
  const job = { cost: 800, sell: '1000', recovery_pct: 15, basis: 'revenue' }
  expect(netAfterOverheads(job)).toEqual({
    overhead: 150,
    gross: 200,
    net: 50,
    gross_margin_pct: 20,
    net_margin_pct: 5,
  })
  expect(netAfterOverheads({ ...job, basis: 'cost' }).overhead).toBe(120)
  expect(netAfterOverheads({ ...job, sell: 0 })).toMatchObject({
    gross: -800,
    gross_margin_pct: null,
    net_margin_pct: null,
  })
})
