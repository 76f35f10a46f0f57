import { describe, expect, it } from 'vitest'
import {
  normaliseSupplierInvoice,
  SupplierInvoiceError,
  type SupplierInvoiceInput,
} from '@/domain/finance/costs/supplier-invoice'

const bill = { supplier_name: 'Timber Yard', amount: 100 }

it('cleans what the bill says', () => {
  const input = {
    supplier_name: ' \tTimber   Yard ',
    amount: 'AUD 1,234.50',
    type: ' ',
    invoice_number: 77,
    description: ' ',
    invoice_date: '5/3/2026',
  }
  expect(normaliseSupplierInvoice(input)).toEqual({
    supplier_name: 'Timber Yard',
    amount: 1234.5,
    gst_amount: 123.45,
    gst_basis: 'assumed_10',
    invoice_number: '77',
    invoice_date: '2026-03-05',
    description: null,
    type: 'supplier_invoice',
  })
})

describe('GST', () => {
  it.each<[Partial<SupplierInvoiceInput>, 'AU' | 'UK', [number, number, string]]>([
    [{ amount: '$ 1 234', gst_amount: '' }, 'UK', [1234, 246.8, 'assumed_standard']],
    [{ amount: 1.005, gst_amount: 0 }, 'AU', [1.01, 0, 'invoice']],
    [{ amount: 0 }, 'AU', [0, 0, 'assumed_10']],
    [{ gst_free: true, gst_amount: 'ten' }, 'AU', [100, 0, 'gst_free']],
    [{ amount_includes_gst: true }, 'AU', [90.91, 9.09, 'estimated']],
    [{ amount: 100.05, amount_includes_gst: true }, 'UK', [83.38, 16.67, 'estimated']],
    [{ amount: 110, amount_includes_gst: true, gst_amount: '10.00' }, 'AU', [100, 10, 'invoice']],
    [{ gst_amount: '.5' }, 'AU', [100, 0.5, 'invoice']],
  ])('%o (%s)', (input, tax, [amount, gst_amount, gst_basis]) => {
    expect(normaliseSupplierInvoice({ ...bill, ...input }, tax)).toMatchObject({ amount, gst_amount, gst_basis })
  })
})

it.each([
  ['2026-3-5', '2026-03-05'],
  ['2026/03/05', '2026-03-05'],
  ['2026-03-05T09:30:00Z', '2026-03-05'],
  [new Date('2026-03-05T23:30:00+10:00'), '2026-03-05'],
  ['29/2/2028', '2028-02-29'],
  ['  ', null],
])('reads the date %s', (invoice_date, day) => {
  expect(normaliseSupplierInvoice({ ...bill, invoice_date }).invoice_date).toBe(day)
})

it.each<[Partial<SupplierInvoiceInput>, string, string]>([
  [{ supplier_name: '\t ', amount: 'x' }, 'supplier_name', 'supplier_name is required'],
  [{ amount: null }, 'amount', 'amount is required and must be a number'],
  [{ amount: '12.' }, 'amount', 'amount is not a number: "12."'],
  [{ amount: '1e3' }, 'amount', 'amount is not a number: "1e3"'],
  [{ amount: '$' }, 'amount', 'amount is not a number: "$"'],
  [{ amount: Number.NaN }, 'amount', 'amount must be a finite number'],
  [{ amount: '-3' }, 'amount', 'amount cannot be negative'],
  [{ gst_amount: true }, 'gst_amount', 'gst_amount is required and must be a number'],
  [{ gst_amount: 120, amount_includes_gst: true }, 'gst_amount', 'gst_amount cannot exceed the gross amount'],
  [
    { type: 'Supplier_Invoice', invoice_date: 'x' },
    'type',
    'type must be one of subcontractor_invoice, supplier_invoice, labour_timesheet, variation_cost, preliminaries, equipment, other',
  ],
  [{ invoice_date: new Date('x') }, 'invoice_date', 'invoice_date is an invalid Date'],
  [{ invoice_date: ' 03-05-26 ' }, 'invoice_date', 'invoice_date is not a recognised date: "03-05-26"'],
  [{ invoice_date: '31/4/2026' }, 'invoice_date', 'invoice_date is not a real calendar date: 2026-04-31'],
  [{ invoice_date: '2026-13-01' }, 'invoice_date', 'invoice_date is not a real calendar date: 2026-13-01'],
])('names the field at fault: %o', (input, field, message) => {
  let error: unknown
  try {
    normaliseSupplierInvoice({ ...bill, ...input })
  } catch (thrown) {
    error = thrown
  }
  expect(error).toBeInstanceOf(SupplierInvoiceError)
  expect(error).toMatchObject({ name: 'SupplierInvoiceError', field, message })
})
