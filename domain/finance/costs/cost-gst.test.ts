import { describe, expect, it } from 'vitest'
import {
  type CostEntryRow,
  claimGst,
  costEntryGrossDue,
  costEntryGst,
  costEntryGstDue,
  costEntryGstPaid,
  gstFreeHint,
  type NewEntryGst,
  resolveEntryGstFields,
  taxTypeRate,
} from '@/domain/finance/costs/cost-gst'

it.each([
  ['INPUT2', 0.1],
  [' capexinput2 ', 0.1],
  ['BASEXCLUDED', 0],
  ['SRINPUT', 0.05],
  ['RRINPUT', 0],
  ['SOMETHING', null],
  ['', null],
])('the rate of code "%s"', (code, rate) => {
  expect(taxTypeRate(code)).toBe(rate)
})

describe('the GST of a stored cost of 100', () => {
  const cases: [string, CostEntryRow, 'AU' | 'UK', object][] = [
    ['nothing known', {}, 'AU', { gst: 10, basis: 'assumed_10', rate: 0.1, known: false }],
    ['nothing known', {}, 'UK', { gst: 20, basis: 'assumed_standard', known: false }],
    ['a stated 0', { gst_amount: 0 }, 'AU', { gst: 0, basis: 'invoice', rate: 0, known: true }],
    ['estimated', { gst_amount: 9.5, gst_basis: 'estimated' }, 'AU', { gst: 9.5, rate: 0.095, known: false }],
    ['an odd basis', { gst_amount: 10, gst_basis: 'guess' }, 'AU', { basis: 'invoice', known: true }],
    ['a code of rate 0', { tax_type: 'EXEMPTEXPENSES' }, 'AU', { gst: 0, basis: 'xero', known: true }],
    ['a code of two rates', { tax_type: 'INPUT2', gst_basis: 'order' }, 'UK', { gst: 20, basis: 'order', known: true }],
    ['a code of two rates', { tax_type: 'INPUT2' }, 'AU', { gst: 10, basis: 'xero', known: true }],
    ['a code nobody knows', { tax_type: 'WHAT' }, 'AU', { gst: 10, basis: 'assumed_10', known: false }],
    [
      'voided',
      { voided_at: '2026-03-01', gst_amount: 10, gst_basis: 'invoice' },
      'AU',
      { gst: 0, basis: 'invoice', known: true },
    ],
    ['a timesheet', { source: 'timesheet', gst_amount: 10 }, 'AU', { gst: 0, basis: 'labour', known: true }],
    ['GST-free', { gst_basis: 'gst_free', gst_amount: 10 }, 'AU', { gst: 0, basis: 'gst_free', known: true }],
  ]
  it.each(cases)('%s: %o (%s)', (_, entry, tax, gst) => {
    expect(costEntryGst({ amount: 100, ...entry }, tax)).toMatchObject(gst)
  })
})

it.each([
  ['40 paid', { amount_paid: 40 }, [4, 6, 66]],
  ['paid in full', { paid_at: '2026-03-01', amount_paid: 40 }, [10, 0, 0]],
  ['overpaid', { amount_paid: 150 }, [10, 0, 0]],
  ['voided', { voided_at: '2026-03-01' }, [0, 0, 0]],
  ['a credit', { amount: -100, gst_amount: -10 }, [0, 0, 0]],
])('GST paid, GST due and gross due of 100 plus 10: %s', (_, entry, amounts) => {
  const row = { amount: 100, gst_amount: 10, ...entry }
  expect([costEntryGstPaid(row), costEntryGstDue(row), costEntryGrossDue(row)]).toEqual(amounts)
})

describe('the GST columns of a new cost of 100', () => {
  const cases: [NewEntryGst, 'AU' | 'UK', [number, string, string | null]][] = [
    [{ source: 'order', tax_type: 'INPUT' }, 'AU', [10, 'order', 'INPUT']],
    [{ source: 'order', tax_type: 'NONE' }, 'AU', [0, 'bas_excluded', 'NONE']],
    [{ source: 'receipt' }, 'AU', [10, 'estimated', null]],
    [{ source: 'receipt', gst_amount: 0, gst_shown: false }, 'AU', [0, 'estimated', null]],
    [{ source: 'receipt', gst_amount: 9.09 }, 'AU', [9.09, 'receipt', null]],
    [{ source: 'xero', gst_amount: '8' }, 'AU', [8, 'xero', null]],
    [{ gst_amount: 0, tax_type: 'BASEXCLUDED' }, 'AU', [0, 'bas_excluded', 'BASEXCLUDED']],
    [{ gst_amount: 0 }, 'AU', [0, 'invoice', null]],
    [{ gst_amount: -3 }, 'AU', [0, 'invoice', null]],
    [{ gst_amount: '', tax_type: 'WHAT' }, 'UK', [20, 'assumed_standard', null]],
    [{ source: 'labour', gst_amount: 10 }, 'UK', [0, 'labour', 'NONE']],
    [{ is_labour: true }, 'AU', [0, 'labour', 'BASEXCLUDED']],
    [{ gst_free: true }, 'AU', [0, 'gst_free', 'EXEMPTEXPENSES']],
    [{ gst_free: true, tax_type: 'MINE' }, 'UK', [0, 'gst_free', 'MINE']],
    [{ amount: -100 }, 'AU', [0, 'assumed_10', null]],
  ]
  it.each(cases)('%o (%s)', (input, tax, [gst_amount, gst_basis, tax_type]) => {
    expect(resolveEntryGstFields({ amount: 100, ...input }, tax)).toEqual({ gst_amount, gst_basis, tax_type })
  })
})

it('takes the GST of a claim from its row, or works it out after retention', () => {
  expect(claimGst({ total_gst: 95, subtotal: 100 })).toEqual({ gst: 95, basis: 'invoice' })
  expect(claimGst({ total_gst: 0, subtotal: 100 })).toEqual({ gst: 0, basis: 'invoice' })
  expect(claimGst({ subtotal: 100, retention_held: 5 })).toEqual({ gst: 9.5, basis: 'assumed_10' })
})

it.each([
  ['This invoice is GST-free', true],
  ['NO GST', true],
  ['gstfree', true],
  ['Supplier is not registered for GST.', true],
  ['Input-taxed supply', true],
  ['gstfreezer', false],
  ['GST 10%', false],
])('"%s" says that there is no GST: %s', (text, free) => {
  expect(gstFreeHint(text)).toBe(free)
})
