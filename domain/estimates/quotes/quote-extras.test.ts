import { expect, it, test } from 'vitest'
import { normaliseQuoteExtra, quoteExtraKey, withQuoteExtra } from '@/domain/estimates/quotes/quote-extras'

it('keeps labels short, and matches them whatever their case and spacing', () => {
  expect(normaliseQuoteExtra(' Solar \n panels ')).toBe('Solar panels')
  expect([null, undefined, ' '].map(normaliseQuoteExtra)).toEqual([null, null, null])
  expect(normaliseQuoteExtra('x'.repeat(200))).toHaveLength(160)
  expect(normaliseQuoteExtra(`${'x'.repeat(159)} y`)).toHaveLength(159)
  expect(quoteExtraKey('solar  panels')).toBe(quoteExtraKey('Solar Panels'))
})

test.each([
  ['both columns', [], 'qty, quote_extra, line_kind'],
  ['no kinds', ['line_kind'], 'qty, quote_extra'],
  ['no extras', ['quote_extra'], 'qty, line_kind'],
  ['neither', ['line_kind', 'quote_extra'], 'qty'],
  ['neither, told in the other order', ['quote_extra', 'line_kind'], 'qty'],
])('reads lines from a database with %s', async (_, missing, read) => {
  const run = async (columns: string) => {
    const column = missing.find((name) => columns.includes(name))
    if (column) return { data: null, error: { code: '42703', message: `column ${column} does not exist` } }
    return { data: [columns], error: null }
  }
  expect(await withQuoteExtra(run, 'qty')).toEqual({ data: [read], error: null })
})

it('hands any other error back', async () => {
  const failed = { data: null, error: { code: '500', message: 'quote_extra' } }
  expect(await withQuoteExtra(async () => failed, 'qty')).toBe(failed)
})
