import { expect, test } from 'vitest'
import { lossOutcome, parseLossPrice, priceGap } from '@/domain/crm/figures/loss-outcome'

test.each<[unknown, number | null]>([
  ['$1,150,000', 1_150_000],
  ['1.15M', 1_150_000],
  ['1150k', 1_150_000],
  ['950k ex GST', 950_000],
  ['1.2m inc GST', 1_200_000],
  ['900 ex', 900],
  ['1.2m inc', null],
  ['about 1m', null],
  ['0', null],
  ['10,000,000,000', null],
  ['', null],
  [0, 0],
  [1200.5, 1201],
  [-1, null],
  [null, null],
])('%o is %o', (typed, price) => {
  expect(parseLossPrice(typed)).toBe(price)
})

test('a form becomes a row only when it says who, how much or why', () => {
  expect(lossOutcome({ notes: 'They liked us', their_price: ' ' })).toEqual({ row: null })
  expect(lossOutcome({ competitor: ` ${'x'.repeat(250)}`, notes: ' ' }, 0)).toEqual({
    row: {
      outcome: 'lost',
      competitor: 'x'.repeat(200),
      their_price: null,
      our_price: null,
      price_known: 'unknown',
      debrief: null,
      notes: null,
    },
  })
  expect(lossOutcome({ debrief: false }).row).toMatchObject({ debrief: false })
  expect(lossOutcome({ their_price: '1m', price_known: 'known' }, 1_150_000.4).row).toMatchObject({
    their_price: 1_000_000,
    our_price: 1_150_000,
    price_known: 'known',
  })
  expect(lossOutcome({ their_price: 0 }).row).toMatchObject({ their_price: 0, price_known: 'estimated' })
})

test('a price that can’t be read is refused as it was typed', () => {
  expect(lossOutcome({ competitor: 'Acme', their_price: ' about 1m' })).toEqual({
    row: null,
    error: 'Couldn\'t read " about 1m" as a price. Type it like 1,150,000 or 1.15M.',
  })
})

test('the gap is a share of the winning price', () => {
  expect(priceGap(1_150_000, 1_000_000)).toBe(0.15)
  expect([priceGap(5, 0), priceGap(null, 5), priceGap(5, null)]).toEqual([null, null, null])
})
