import { describe, expect, it } from 'vitest'
import { invoicedScope, invoicesInResource, linesNamedBy, matchWords } from '@/domain/costing/invoiced-scope'

it.each([
  ['Supply & install 3 x LED downlights', ['led', 'downlight']],
  ['Café tiles, glass, bus 90×45 and a 90', ['cafe', 'tile', 'glass', 'bus', '90x45']],
  [null, []],
])('%j has the words %j', (text, words) => {
  expect([...matchWords(text)]).toEqual(words)
})

describe('the lines that a description names', () => {
  const candidates = Object.entries({
    switchboard: 'Switchboard upgrade',
    downlights: 'LED downlight',
    kitchen: 'Kitchen oven circuit cable conduit breaker isolator',
    laundry: 'Laundry oven circuit cable conduit breaker isolator',
  }).map(([id, text]) => ({ id, words: matchWords(text) }))

  it.each([
    ['LED downlights and switchboard upgrade', ['switchboard', 'downlights']],
    ['Switchboard', []],
    ['Kitchen oven circuit', ['kitchen']],
    ['Oven circuit', []],
  ])('%s: %j', (text, expected) => {
    expect(linesNamedBy(text, candidates)).toEqual(expected)
  })
})

const NONE = { labour: 0, material: 0, subcontract: 0, equipment: 0, other: 0 }
const items = [
  { id: 'a', description: 'Switchboard upgrade', total: 1000, byType: { ...NONE, labour: 400, material: 600 } },
  { id: 'b', description: 'LED downlight', total: 2000, byType: { ...NONE, material: 2000 } },
  { id: null, description: 'Approved variations on this line', total: 50, byType: NONE },
]
const bill = (id: string, more = {}) => ({
  id,
  amount: 300,
  type: 'supplier_invoice',
  description: 'LED downlights, switchboard upgrade',
  ...more,
})

it('splits a bill over the estimate lines that it pays for', () => {
  const entries = [bill('one', { supplier_name: 'Sparks', amount_paid: 300 })]
  const { byItem, byEntry } = invoicedScope(entries, items)
  const record = {
    entry_id: 'one',
    supplier_name: 'Sparks',
    invoice_number: null,
    bill_amount: 300,
    lines: 2,
    cost_type: 'material',
    basis: 'matched',
    approved: true,
    paid: true,
  }
  expect(byItem).toEqual(
    new Map([
      ['a', [{ ...record, amount: 100 }]],
      ['b', [{ ...record, amount: 200 }]],
    ]),
  )
  expect(byEntry).toEqual(new Map([['one', { item_ids: ['a', 'b'], basis: 'matched' }]]))
})

it.each([
  ['a bill names its lines', { estimate_item_ids: ['b', 'b', 'gone'] }, { item_ids: ['b'], basis: 'linked' }],
  ['a covered line is still found by its id', { estimate_item_ids: ['a'] }, { item_ids: ['a'], basis: 'linked' }],
  ['a bill that names no line of these', { estimate_item_ids: [] }, { item_ids: [], basis: 'none' }],
  ['words miss a line that an order covers', {}, { item_ids: ['b'], basis: 'matched' }],
  ['a bill on an order that names no lines', { work_order_id: 'plain' }, { item_ids: ['b'], basis: 'matched' }],
  ['a bill on an order that names lines', { work_order_id: 'naming' }, undefined],
  ['a credit', { amount: -300 }, undefined],
  ['a bill that waits for approval', { source: 'ai' }, undefined],
  ['a voided bill', { voided_at: '2026-03-01' }, undefined],
])('%s', (_, more, expected) => {
  const options = { orderCoverage: new Map([['a', 1000]]), ordersNamingLines: new Set(['naming']) }
  expect(invoicedScope([bill('one', more)], items, options).byEntry.get('one')).toEqual(expected)
})

it('counts a bill in its own type, or in all when the line carries none of it', () => {
  const [item] = items
  const bills = invoicedScope(
    [bill('material', { estimate_item_ids: ['a'] }), bill('plant', { estimate_item_ids: ['a'], cost_type: 'plant' })],
    items,
  ).byItem.get('a')
  const counted = (type: 'labour' | 'material') =>
    item && invoicesInResource(bills, item, type).map(({ entry_id }) => entry_id)
  expect(counted('labour')).toEqual(['plant'])
  expect(counted('material')).toEqual(['material', 'plant'])
})
