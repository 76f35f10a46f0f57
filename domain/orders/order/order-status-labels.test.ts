import { expect, test } from 'vitest'
import { fmtQty } from '@/domain/orders/order/order-status-labels'

test.each([
  [2, '2'],
  [2.5, '2.5'],
  [0.1 + 0.2, '0.3'],
  [1.23456, '1.235'],
  [3.0004, '3'],
  [0.0004, '0'],
  [1200, '1200'],
])('%s reads %s', (quantity, text) => expect(fmtQty(quantity)).toBe(text))
