import { expect, test } from 'vitest'
import { quoteDetailFor, readQuoteLayout, sanitizeQuoteLayout } from '@/domain/estimates/quotes/quote-layout'

test('the stored layout', () => {
  expect(readQuoteLayout({ layout: { breakdown: 'detailed', group_by: 'colour' }, group_by: 'location' })).toEqual({
    breakdown: 'detailed',
  })
  expect(readQuoteLayout({ group_by: 'location' })).toEqual({ group_by: 'location' })
  expect(readQuoteLayout(null)).toEqual({})
})

const current = { breakdown: 'detailed', group_by: 'location' }
const refusal = (error: string) => ({ ok: false, error })

test.each([
  [{ group_by: '' }, { ok: true, value: { breakdown: 'detailed' } }],
  [{ breakdown: 'lump_sum' }, { ok: true, value: { breakdown: 'lump_sum', group_by: 'location' } }],
  [{ breakdown: 'weekly' }, refusal('breakdown must be one of detailed, section_summary, lump_sum')],
  [{ group_by: 1 }, refusal('group_by must be one of section, location')],
  [[], refusal('layout must be an object: { breakdown?, group_by? }')],
])('changing the layout with %j', (patch, result) => {
  expect(sanitizeQuoteLayout(patch, current)).toEqual(result)
})

test.each([
  ['section_summary', '[Unit]', undefined, 'sections'],
  ['none', '[Unit]', 'lump_sum', 'lump_sum'],
  [undefined, '[Unit]', undefined, 'lines'],
  [undefined, '[Amount]', undefined, 'sections'],
  [undefined, '<table data-schedule="sections">[Quantity]', undefined, 'sections'],
  [undefined, '<table DATA-SCHEDULE = "Lines">', undefined, 'lines'],
  [undefined, null, undefined, 'sections'],
])('the detail for %s and %s', (breakdown, template, usual, detail) => {
  expect(quoteDetailFor(breakdown, template, usual)).toBe(detail)
})
