import { expect, it, test } from 'vitest'
import { pricingLinesInScope, stripPricingFromScope } from '@/domain/estimates/scope/scope-pricing'

it.each([
  ['Supply and install skirting $1,200', 'Supply and install skirting'],
  ['Allowances $300', 'Allowances'],
  ['Paint @ $12.50 per m²', 'Paint'],
  ['Tiles at $45/m²', 'Tiles at'],
  ['Tiles $45 per square metre', 'Tiles per square metre'],
  ['Chairs $45 person', 'Chairs person'],
  ['Demolition ($3,000)', 'Demolition'],
  ['Electrical: $1,500 + GST', 'Electrical + GST'],
  ['Carpet (approx. $2,000)', 'Carpet (approx.'],
  ['Bins AUD  7', 'Bins'],
  ['Bins aud5 each', 'Bins each'],
  ['Skips = $450 - ', 'Skips'],
  ['$500', ''],
  ['- ($500) -', ''],
])('%o shows a price, and reads %o without it', (before, after) => {
  expect(pricingLinesInScope(before)).toEqual([before.trim()])
  expect(stripPricingFromScope(before)).toMatchObject({ text: after, changed: true })
})

it.each(['PC sum for tapware $800', 'Allowance: AUD 500', 'P.C. item $20', 'Rate $  1', 'laud 5', 'USD 40', '', null])(
  '%o shows no price',
  (text) => {
    expect(pricingLinesInScope(text)).toEqual([])
    expect(stripPricingFromScope(text)).toEqual({ text: text ?? '', changed: false, edits: [], remaining: [] })
  },
)

test('a text keeps its other lines, its breaks and its indents', () => {
  const text = 'Site\r\n  - Bins = $450\r\n$500\r\nPC sum $20\rEnd $5\n'
  expect(stripPricingFromScope(text)).toEqual({
    text: 'Site\r\n  - Bins\r\nPC sum $20\rEnd\n',
    changed: true,
    edits: [
      { before: '- Bins = $450', after: '- Bins' },
      { before: '$500', after: '' },
      { before: 'End $5', after: 'End' },
    ],
    remaining: [],
  })
  expect(pricingLinesInScope('One\rTwo $5')).toEqual(['One\rTwo $5'])
})
