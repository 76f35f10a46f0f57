import { expect, test } from 'vitest'
import { canReceiveGoods, newReceiptKey, outstandingQty, receiptLines } from '@/domain/procurement/goods-receipt'

test.each([
  [{ assignee_type: 'supplier', order_type: 'work_order', status: 'issued' }, true],
  [{ assignee_type: 'subcontractor', order_type: 'supply_and_install', status: 'completed' }, true],
  [{ assignee_type: 'subcontractor', order_type: 'work_order', status: 'issued' }, false],
  [{ assignee_type: 'supplier', status: 'draft' }, false],
  [{ assignee_type: 'supplier', status: 'cancelled' }, false],
])('%j takes goods: %s', (order, takes) => expect(canReceiveGoods(order)).toBe(takes))

test.each([
  [100, 40, 60],
  ['1,5', null, 1.5],
  [0.3, 0.1, 0.2],
  [10, 12, 0],
  ['many', 0, 0],
])('of %s ordered and %s received, %s is to come', (qty, received_qty, left) =>
  expect(outstandingQty({ qty, received_qty })).toBe(left),
)

test('a receipt has what was typed above nothing, in the order of the paper', () => {
  const typed = { f: '0.0004', e: '1,000.5', d: '-2', c: '1,000', b: ' 1,5 ', a: '2.3456', other: '9' }
  expect(
    receiptLines(
      [...'abcdefg'].map((id) => ({ id })),
      typed,
    ),
  ).toEqual([
    { work_order_line_id: 'a', qty_received: 2.346 },
    { work_order_line_id: 'b', qty_received: 1.5 },
    { work_order_line_id: 'c', qty_received: 1 },
  ])
})

test('each receipt has a key of its own', () => {
  const now = Date.UTC(2026, 2, 10)
  const keys = Array.from({ length: 50 }, () => newReceiptKey(now))
  expect(new Set(keys).size).toBe(50)
  for (const key of keys) expect(key).toMatch(new RegExp(`^r${now.toString(36)}[a-z0-9]{16}$`))
})
