import { describe, expect, it } from 'vitest'
import {
  discountAmount,
  discountLineFields,
  isDiscountLine,
  withLineKind,
} from '@/domain/estimates/lines/estimate-line-kinds'

describe('discount lines', () => {
  it.each([
    [{ line_kind: 'discount' }, true],
    [{ line_kind: 'Discount' }, false],
    [{ line_kind: 'item' }, false],
    [{}, false],
    [null, false],
    ['discount', false],
  ])('%o is a discount: %s', (line, expected) => {
    expect(isDiscountLine(line)).toBe(expected)
  })

  it.each([
    ['quantity times rate', { qty: 2, rate: 50 }, -100],
    ['whatever the sign of the rate', { qty: 1, rate: -30 }, -30],
    ['the total when there is no quantity', { total: 80 }, -80],
    ['the total when the quantity is 0', { qty: 0, rate: 50, total: 80 }, -80],
    ['the material rate when there is no rate', { qty: 2, rate: null, mat_rate: 15 }, -30],
    ['no material rate when the rate is an empty text', { qty: 2, rate: '', mat_rate: 15 }, 0],
    ['half a cent rounded on the signed value', { qty: 1, rate: -0.125 }, -0.12],
    ['nothing', {}, 0],
  ])('takes off %s', (_, money, expected) => {
    expect(discountAmount({ line_kind: 'discount', ...money })).toBe(expected)
  })

  it('takes nothing off for an item', () => {
    expect(discountAmount({ line_kind: 'item', qty: 1, rate: 50 })).toBe(0)
    expect(discountAmount(50)).toBe(0)
  })

  it.each([
    [250, -250],
    [-250, -250],
    ['a lot', 0],
  ])('writes a discount of %s with the rate %s', (dollars, rate) => {
    expect(discountLineFields(dollars)).toMatchObject({ line_kind: 'discount', qty: 1, unit: 'item', rate })
  })
})

describe('withLineKind', () => {
  const missing = (column: string) => ({ code: '42703', message: `column estimate_items.${column} does not exist` })

  it.each([
    ['once where the column is there', null, 1],
    ['again where it is missing', missing('line_kind'), 2],
    ['once when another column is missing', missing('plan_ref'), 1],
    ['once when the network fails', { message: 'fetch failed' }, 1],
  ])('reads %s', async (_, error, calls) => {
    const asked: string[] = []
    const result = await withLineKind(async (columns) => {
      asked.push(columns)
      return asked.length === 1 && error ? { data: null, error } : { data: [{ id: 'a' }], error: null }
    }, 'id, qty')
    expect(asked).toEqual(['id, qty, line_kind', 'id, qty'].slice(0, calls))
    expect(result.error).toBe(calls === 2 ? null : error)
  })
})
