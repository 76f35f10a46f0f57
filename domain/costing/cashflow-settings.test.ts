import { expect, test } from 'vitest'
import {
  cashflowTermsAreDefaults,
  cashflowTermsFromSettings,
  openingBalanceFromSettings,
} from '@/domain/costing/cashflow-settings'

test.each([
  [undefined, 10],
  [0, 10],
  ['soon', 10],
  [1.4, 1],
  [75, 60],
])('%s business days to answer a payment claim are %d', (sopa_response_business_days, expected) => {
  const terms = cashflowTermsFromSettings({ finance: { sopa_response_business_days, payment_terms_days: 21 } })
  expect(terms).toMatchObject({ client_days: 21, supplier: { subcontract: 30 }, sopa_business_days: expected })
})

test.each([
  [null, true],
  [{ finance: { payment_terms: [] } }, true],
  [{ finance: { payment_terms: {} } }, true],
  [{ finance: { payment_terms: { labour: 3 } } }, false],
])('supplier terms of %j are the defaults: %s', (settings, expected) => {
  expect(cashflowTermsAreDefaults(settings)).toBe(expected)
})

test.each([
  [
    { amount: 1234.567, as_of: '2026-06-30T00:00:00Z' },
    { amount: 1234.57, as_of: '2026-06-30', source: 'entered balance' },
  ],
  [{ amount: 0 }, { amount: 0, as_of: null, source: 'entered balance' }],
  [{ amount: 'much' }, null],
  [undefined, null],
])('an entered balance of %j', (balance_manual, expected) => {
  expect(openingBalanceFromSettings({ finance: { bank: { balance_manual } } })).toEqual(expected)
})
