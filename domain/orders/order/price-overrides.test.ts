import { describe, expect, test } from 'vitest'
import { assertPriceOverrideAllowed, detectPriceOverride } from '@/domain/orders/order/price-overrides'

test.each([
  [1000.004, 1000, null],
  [1000.006, 1000, { reference: 1000, amount: 1000.006, delta: 0.01 }],
  ['950', 1000, { reference: 1000, amount: 950, delta: -50 }],
  [1200, null, null],
  [1200, 'about 900', null],
  [1200, '', { reference: 0, amount: 1200, delta: 1200 }],
])('%s where %s was agreed', (amount, reference, departure) => {
  expect(detectPriceOverride(amount, reference, 'tender')).toEqual(departure && { basis: 'tender', ...departure })
})

describe('who may depart from a price', () => {
  test('a person with the permission, who says why', () => {
    const reasonFor = (reason: string) => assertPriceOverrideAllowed({ basis: 'award' }, { allowed: true, reason }, 'x')
    expect(reasonFor(' 8 letter ')).toBe('8 letter')
    expect(reasonFor('x'.repeat(2500))).toHaveLength(2000)
    for (const reason of ['7 chars', '          ']) {
      expect(() => reasonFor(reason)).toThrow(expect.objectContaining({ code: 'override_reason_required' }))
    }
  })

  test.each([
    ['estimate', 'estimated'],
    ['award', 'tendered'],
  ] as const)('nobody else: %s', (basis, word) => {
    const act = () => assertPriceOverrideAllowed({ basis }, { reason: 'A good reason' }, 'issue this order')
    expect(act).toThrow(
      `You don't have permission to issue this order at a price other than the one ${word}. Ask an organisation admin to turn on "Subcontractors → Override the price" for you under Settings → Team Modules, or use the agreed figure.`,
    )
  })
})
