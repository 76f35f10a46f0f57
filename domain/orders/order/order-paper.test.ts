import { describe, expect, test } from 'vitest'
import {
  billInvoiceRefusal,
  cleanQuoteDocumentIds,
  orderNeedsQuote,
  orderQuoteRefusal,
  paperTypeRefusal,
} from '@/domain/orders/order/order-paper'

const id = (last: number) => `0A0b0c0d-0000-4000-8000-00000000000${last}`

describe('the quotes of an order', () => {
  test('are cleaned, each once, eight at most', () => {
    expect(cleanQuoteDocumentIds(null)).toEqual([])
    const eight = [1, 2, 3, 4, 5, 6, 7, 8].map(id)
    expect(cleanQuoteDocumentIds([` ${id(1)} `, ...eight])).toEqual(eight)
    expect(() => cleanQuoteDocumentIds([...eight, id(9)])).toThrow('An order holds at most 8 quote documents')
    expect(() => cleanQuoteDocumentIds(id(1))).toThrow('quote_document_ids must be a list of document ids')
    expect(() => cleanQuoteDocumentIds([' x'])).toThrow(
      'quote_document_ids holds something that is not a document id (" x")',
    )
  })

  test.each([
    [{ order_type: 'purchase_order', po_number: ' PO-7 ' }, "supplier's quote to PO-7 before"],
    [{ assignee_type: 'supplier' }, "supplier's quote to this order before"],
    [{ order_type: 'work_order' }, "subcontractor's quote to this order before"],
  ])('are asked for: %j', (order, words) => {
    expect(orderQuoteRefusal({ quote_document_ids: [' '], ...order })).toContain(`Attach the ${words}`)
  })

  test('are not asked for when there is one, in the accounts, or in an older database', () => {
    expect(orderQuoteRefusal({ quote_document_ids: [id(1)] })).toBeNull()
    const orders = [null, {}, { quote_document_ids: [], origin: 'xero' }, { quote_document_ids: [], source: 'xero' }]
    expect(orders.filter(orderNeedsQuote)).toEqual([])
  })
})

describe('the invoice of a bill', () => {
  test.each([
    [{ type: 'other', supplier_name: 'Acme', invoice_number: '42' }, ' for Acme #42'],
    [{ type: 'supplier_invoice', invoice_number: ' 42 ' }, ' for #42'],
    [{ type: 'supplier_invoice', source: 'manual' }, ''],
  ])('is asked for: %j', (bill, name) => {
    expect(billInvoiceRefusal(bill)).toBe(
      `Attach the invoice${name} before it is approved: a bill is paid from its invoice. Use Attach invoice on its row under Job Costs → Cost Entries.`,
    )
  })

  test.each([
    [{ type: 'other' }],
    [{ type: 'supplier_invoice', source: 'receipt' }],
    [{ type: 'supplier_invoice', source: 'xero' }],
    [{ type: 'supplier_invoice', file_url: 'bills/1.pdf' }],
    [{ type: 'subcontractor_invoice', source: 'work_order' }],
    [{ type: 'subcontractor_invoice', approval_basis: 'certified_claim' }],
    [{ type: 'labour_timesheet' }],
    [null],
  ])('is there or not needed: %j', (bill) => {
    expect(billInvoiceRefusal(bill)).toBeNull()
  })

  test('may be a receipt that is linked', () => {
    expect(billInvoiceRefusal({ type: 'supplier_invoice' }, { receiptLinked: true })).toBeNull()
  })
})

test('a document counts by the type it is filed as', () => {
  expect(paperTypeRefusal('quote', { type: ' price list ' })).toBeNull()
  expect(paperTypeRefusal('invoice', { type: 'Quote', name: 'Q1.pdf' })).toBe(
    "Q1.pdf is filed as Quote — a cost's paper must be an invoice (or a receipt, credit note or claim). Re-file it with the right type, or attach the invoice itself.",
  )
  expect(paperTypeRefusal('quote', {})).toBe(
    "That file is filed as no type — a cost's paper must be a quote (or a tender, proposal or price list). Re-file it with the right type, or attach the quote itself.",
  )
})
