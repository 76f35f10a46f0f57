import { describe, expect, it } from 'vitest'
import { checkBillMoney } from '@/domain/finance/costs/bill-money-check'
import {
  type BillRow,
  doorWords,
  invoiceNumberKey,
  isPossibleDuplicate,
  likelyDuplicate,
  possibleDuplicateApprovalRefusal,
  possibleDuplicateHold,
  possibleDuplicateItemCopy,
  sameSupplierLoose,
  supplierKey,
} from '@/domain/finance/costs/possible-duplicates'

describe("a bill's money", () => {
  it.each([
    [{ amount: 1000, gst_amount: 100, total: 1100.05 }, 0.1, []],
    [{ amount: 7.5, gst_amount: 0.5, total: '8.05' }, 0.1, []],
    [
      { amount: 1000, gst_amount: 100, total: 1100.06 },
      0.1,
      [
        "The amounts don't add up: $1,000.00 ex GST plus $100.00 GST is $1,100.00, not the $1,100.06 total on the invoice.",
      ],
    ],
    [{ amount: 1000, gst_amount: 100.05, total: '' }, 0.1, []],
    [{ amount: 1000, gst_amount: 50 }, 0.1, []],
    [{ amount: 1000, gst_amount: 100.06 }, 0.1, ['GST of $100.06 is more than 10% of $1,000.00 ($100.00).']],
    [{ amount: 1000, gst_amount: 0.05 }, 0, []],
    [{ amount: 1000, gst_amount: 0.06 }, 0, ['GST of $0.06 is shown where no tax applies.']],
    [{ amount: 1000, gst_amount: -5 }, 0, ['GST of $-5.00 is below zero.']],
  ])('%o at a rate of %d', (bill, rate, problems) => {
    expect(checkBillMoney(bill, rate).problems).toEqual(problems)
  })

  it('has one note for all problems', () => {
    const check = checkBillMoney({ amount: 100, gst_amount: 20, total: 110 }, 0.1)
    expect(check).toMatchObject({ ok: false, subtotal: 100, gst: 20, total: 110 })
    expect(check.note).toBe(
      "The amounts don't add up: $100.00 ex GST plus $20.00 GST is $120.00, not the $110.00 total on the invoice. GST of $20.00 is more than 10% of $100.00 ($10.00). Saved unapproved with the GST marked as estimated — check the invoice before it is approved.",
    )
    expect(checkBillMoney({ amount: 100, gst_amount: 10 }, 0.1)).toMatchObject({ ok: true, total: 110, note: null })
  })
})

it('knows a supplier and an invoice number in other spellings', () => {
  const smiths = ['Smith & Sons Pty Ltd', 'SMITH AND SONS', 'Smith and Sons Trading Co', 'Smith & Sons P/L']
  expect(smiths.map(supplierKey)).toEqual(smiths.map(() => 'smithandsons'))
  expect(supplierKey('Trust Pty Ltd')).toBe('trust')
  expect(sameSupplierLoose('', null)).toBe(false)
  expect(['INV-00123', 'inv 123', '000', '102', '0102', 'INV-2026-0012'].map(invoiceNumberKey)).toEqual([
    'inv123',
    'inv123',
    '0',
    '102',
    '102',
    'inv20260012',
  ])
})

describe('a second copy', () => {
  const bill = (values: BillRow = {}): BillRow => ({
    type: 'supplier_invoice',
    supplier_name: 'Acme Pty Ltd',
    amount: 500,
    invoice_date: '2026-03-01',
    ...values,
  })

  it.each<[string, BillRow, BillRow, string | undefined]>([
    [
      'one number',
      { invoice_number: 'INV-0012' },
      { invoice_number: 'inv 12', amount: 9, invoice_date: null },
      'invoice_number',
    ],
    ['one number that came as a number', { invoice_number: 12 as never }, { invoice_number: '12' }, 'invoice_number'],
    ['two numbers', { invoice_number: '1' }, { invoice_number: '2' }, undefined],
    [
      'two numbers in one file',
      { invoice_number: '1', file_url: 'a' },
      { invoice_number: '2', file_url: 'a ' },
      'file',
    ],
    ['21 days and 90 cents apart', { invoice_number: '1' }, { amount: 500.9, invoice_date: '2026-03-22' }, 'amount'],
    ['exactly a dollar apart', { amount: 2.01 }, { amount: 1.01 }, 'amount'],
    ['more than a dollar apart', {}, { amount: 501.01 }, undefined],
    ['22 days apart', {}, { invoice_date: '2026-03-23' }, undefined],
    ['a number that says nothing', { invoice_number: 'N/A' }, { invoice_number: 'none' }, 'amount'],
    ['undated', { invoice_date: null }, {}, undefined],
    ['one amount, another supplier', {}, { supplier_name: 'Bolt' }, undefined],
    ['two companies of one name', { company_id: 'a' }, { company_id: 'b' }, undefined],
    ['one company of two names', { company_id: 'a' }, { company_id: 'a', supplier_name: 'Bolt' }, 'amount'],
    ['a voided bill', {}, { voided_at: '2026-03-02' }, undefined],
    ['a held copy', {}, { duplicate_of: 'a' }, undefined],
    ['itself', { id: 'a' }, { id: 'a' }, undefined],
    ['a timesheet', { type: 'labour_timesheet' }, {}, undefined],
    ['a credit', { amount: -500 }, { amount: -500 }, undefined],
    ['a later version in the accounts', { xero_bill_id: 'a' }, { xero_bill_id: 'a' }, undefined],
    [
      'entered twice in the accounts',
      { xero_bill_id: 'a' },
      { xero_bill_id: 'b', invoice_date: '2026-03-02' },
      'amount',
    ],
    ['two days apart there', { xero_bill_id: 'a' }, { xero_bill_id: 'b', invoice_date: '2026-03-03' }, undefined],
  ])('%s', (_, one, other, why) => {
    expect(likelyDuplicate(bill(one), [null, bill(other)])?.why).toBe(why)
  })

  it('is told to people', () => {
    const copy = bill({ invoice_number: ' 12 ', amount: 1100 })
    const hold = possibleDuplicateHold(copy, 'invoice_number', { jobName: 'Bay St' })
    expect(hold).toBe(
      "Possible duplicate: Acme Pty Ltd's bill 12 for $1,100.00 ex GST is already recorded on Bay St, with the same invoice number. This copy counts nowhere and cannot be approved or paid until someone keeps one — void this copy on Job Costs, or mark it as not a duplicate.",
    )
    expect(isPossibleDuplicate({ hold_reason: hold })).toBe(true)
    expect(possibleDuplicateApprovalRefusal({ hold_reason: hold })).toContain('cannot be approved or paid')
    expect(possibleDuplicateApprovalRefusal({ hold_reason: 'possible duplicate' })).toBeNull()
    expect(possibleDuplicateItemCopy({ amount: 5 }, 'file', doorWords('receipt'))).toEqual({
      title: "A supplier's bill for $5.00 ex GST looks like one already recorded",
      why: 'It came in again through a scanned receipt with the same file, so the copy was held: it counts nowhere and nobody can approve or pay it. If they are the same bill, void the copy on Job Costs; if they are two bills, mark the new one as not a duplicate.',
    })
    expect(doorWords(null)).toBe('a person')
  })
})
