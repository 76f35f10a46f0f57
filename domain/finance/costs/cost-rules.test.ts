import { describe, expect, it } from 'vitest'
import {
  claimAmountPaid,
  claimDueDate,
  costEntryAmountDue,
  costEntryAmountPaid,
  costEntryCostType,
  costEntryDueDate,
  countableCostEntry,
  internalCostKind,
  resolveClientTermsDays,
  resolveSupplierTerms,
  taxContextOf,
} from '@/domain/finance/costs/cost-rules'
import { addDays, bucketFor, daysBetween, withinPeriod } from '@/domain/finance/finance-days'

describe('a cost entry', () => {
  it.each([
    ['a fetched bill that nobody approved', { source: 'xero' }, false],
    ['an approved one', { source: 'xero', approved: true }, true],
    ['a typed-in cost, not approved', { source: 'manual', approved: false }, true],
    ['a cost without a source', {}, true],
    ['a voided cost', { source: 'manual', voided_at: '2026-03-01' }, false],
    ['a held copy, by its reason', { approved: true, hold_reason: ' Possible duplicate: Acme' }, false],
    ['a held copy, by what it copies', { approved: true, duplicate_of: 'a' }, false],
    ['a cost on hold for another reason', { hold_reason: 'possible duplicate' }, true],
  ])('counts: %s', (_, entry, counts) => {
    expect(countableCostEntry(entry)).toBe(counts)
  })

  it.each([
    [{ amount: 100, amount_paid: 30 }, 30, 70],
    [{ amount: 100, amount_paid: 150 }, 100, 0],
    [{ amount: 100, amount_paid: -5 }, 0, 100],
    [{ amount: 100, paid_at: '2026-03-01' }, 100, 0],
    [{ amount: 100, voided_at: '2026-03-01' }, 0, 0],
    [{ amount: -40 }, -40, 0],
  ])('paid and due: %o', (entry, paid, due) => {
    expect([costEntryAmountPaid(entry), costEntryAmountDue(entry)]).toEqual([paid, due])
  })

  it.each([
    [{ cost_type: 'Plant ' }, 'equipment'],
    [{ cost_type: 'freight', source: 'stock' }, 'material'],
    [{ source: 'plant', cost_codes: { cost_type: 'labour' } }, 'equipment'],
    [{ type: 'supplier_invoice', cost_codes: { cost_type: 'subcontract' } }, 'subcontract'],
    [{ type: 'supplier_invoice', cost_codes: null }, 'material'],
    [{ type: 'constructor' }, 'other'],
  ])('type: %o is %s', (entry, type) => {
    expect(costEntryCostType(entry)).toBe(type)
  })

  it('is internal by its source first', () => {
    expect(internalCostKind({ source: 'manual', type: 'labour_timesheet' })).toBe('labour')
    expect(internalCostKind({ source: 'plant', type: 'labour_timesheet' })).toBe('plant')
    expect(internalCostKind({ source: 'manual', type: 'supplier_invoice' })).toBeNull()
    expect(internalCostKind(null)).toBeNull()
  })

  it('is due on its own day, or by its terms', () => {
    expect(costEntryDueDate({ due_date: '2026-03-09T00:00:00Z', invoice_date: '2026-01-01' }, 7)).toBe('2026-03-09')
    expect(costEntryDueDate({ created_at: '2026-03-05T23:30:00+10:00' }, 1)).toBe('2026-03-06')
    expect(costEntryDueDate({}, 7)).toBeNull()
  })
})

it('a claim marked paid without an amount is paid in full, credits or not', () => {
  const claim = { status: 'paid', total: 110, amount_paid: 0, amount_credited: 10 }
  expect(claimAmountPaid(claim)).toBe(110)
  expect(claimAmountPaid({ ...claim, total: 0, subtotal: 100 }, 'UK')).toBe(120)
  expect(claimAmountPaid({ ...claim, status: 'approved', amount_paid: 50 })).toBe(50)
  expect(claimDueDate({ claim_date: '2026-03-01' }, 0)).toBe('2026-03-01')
})

it.each([
  [45.6, 46],
  ['45', 45],
  [-3, 0],
  [400, 365],
  ['soon', 14],
  ['', 14],
  [null, 14],
])('client terms of %o are %i days', (payment_terms_days, days) => {
  expect(resolveClientTermsDays({ finance: { payment_terms_days } })).toBe(days)
})

it('supplier terms are replaced one by one', () => {
  const defaults = { labour: 7, material: 0, subcontract: 30, equipment: 14, other: 14 }
  const stored = { subcontract: 45, labour: null, material: 'x', freight: 3 }
  expect(resolveSupplierTerms({ finance: { payment_terms: stored } })).toEqual({ ...defaults, subcontract: 45 })
  expect(resolveSupplierTerms({ finance: { payment_terms: 30 } })).toEqual(defaults)
  expect(resolveSupplierTerms(null)).toEqual(defaults)
  expect(resolveClientTermsDays(undefined, 21)).toBe(21)
})

it('days that may be missing, and that roll over', () => {
  expect(addDays('2026-01-31', 30)).toBe('2026-03-02')
  expect(addDays('2026-02-30', 0)).toBe('2026-03-02')
  expect(addDays('', 5)).toBeNull()
  expect(addDays(new Date(Number.NaN), 5)).toBeNull()
  expect(addDays(new Date('2026-03-05T23:30:00+10:00'), 1)).toBe('2026-03-06')
  expect(daysBetween('2026-01-01', '2025-12-25')).toBe(-7)
  expect(daysBetween('1 March', '2025-12-25')).toBe(0)
  expect(withinPeriod(null)).toBe(true)
  expect(withinPeriod(null, '2026-01-01')).toBe(false)
  expect(withinPeriod('2026-01-01', '2026-01-01', '2026-01-31')).toBe(true)
  expect(withinPeriod('2026-02-01', null, '2026-01-31')).toBe(false)
  expect([0, 1, 30, 31, 60, 61, 90, 91].map(bucketFor)).toEqual([
    'current',
    '1-30',
    '1-30',
    '31-60',
    '31-60',
    '61-90',
    '61-90',
    '90+',
  ])
})

it('the tax of a firm without a known country is Australian', () => {
  expect(taxContextOf({ org_country: null }).regime).toBe('AU')
  expect(taxContextOf({ org_country: 'GB' }).regime).toBe('UK')
})
