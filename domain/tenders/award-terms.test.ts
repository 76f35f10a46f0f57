import { expect, test } from 'vitest'
import { termFields, withTermsFallback } from '@/domain/tenders/award-terms'

test.each([
  [{ deposit_amount: 250 }, { deposit_amount: 250, payment_basis: 'deposit' }],
  [{ deposit_amount: 0 }, { deposit_amount: 0 }],
  [
    { deposit_amount: '99.999', payment_basis: 'on_account' },
    { deposit_amount: 100, payment_basis: 'on_account' },
  ],
  [{ deposit_amount: -1, payment_basis: 'barter', pricing_basis: 'guess' }, {}],
  [{ retention_pct: 101 }, {}],
  [{ retention_pct: '' }, {}],
  [
    { retention_pct: 0, pricing_basis: 'schedule_of_rates' },
    { retention_pct: 0, pricing_basis: 'schedule_of_rates' },
  ],
  [{ payment_terms: ` ${'x'.repeat(501)}` }, { payment_terms: 'x'.repeat(500) }],
  [{ payment_terms: '  ' }, {}],
  [null, {}],
])('of the terms %j, %j hold', (terms, fields) => {
  expect(termFields(terms)).toEqual(fields)
})

test('a write is tried once more, without the terms that the database does not know', async () => {
  const tried: object[] = []
  const row = { price: 100, payment_basis: 'deposit', deposit_amount: 10 }
  const writeTo = (message: string) => async (values: object) => {
    tried.push(values)
    return { error: { message } }
  }
  const first = { error: { message: 'column "payment_basis" does not exist' } }
  expect(await withTermsFallback(row, writeTo(first.error.message))).toEqual(first)
  expect(tried).toEqual([row, { price: 100, deposit_amount: 10 }])

  tried.length = 0
  await withTermsFallback(row, writeTo('column "scope_version_id" does not exist'))
  expect(tried).toEqual([row])
})
