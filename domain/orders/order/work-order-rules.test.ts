import { describe, expect, test } from 'vitest'
import { WorkOrderError } from '@/domain/orders/order/work-order-record'
import {
  assertWorkOrderTransition,
  hasRecordedAcceptance,
  keepRecordedAcceptance,
  sanitiseWorkOrderPatch,
} from '@/domain/orders/order/work-order-rules'

const QUOTE = '0a0b0c0d-0000-4000-8000-00000000000F'

describe('cleaning an edit', () => {
  test.each([
    [{ value: '1234.567' }, { value: 1234.57 }],
    [{ deposit_amount: '' }, { deposit_amount: null }],
    [{ retention_pct: '' }, { retention_pct: 0 }],
    [{ retention_pct: null }, { retention_pct: null }],
    [{ due_date: '2026-03-10T22:00:00Z' }, { due_date: '2026-03-10' }],
    [{ pricing_basis: '' }, { pricing_basis: 'lump_sum' }],
    [{ tax_type: ' input ' }, { tax_type: 'INPUT' }],
    [{ accepted_at: '2026-03-10T10:00:00+10:00' }, { accepted_at: '2026-03-10T00:00:00.000Z' }],
    [{ quote_document_ids: [` ${QUOTE}`, QUOTE] }, { quote_document_ids: [QUOTE] }],
    [{ quote_document_ids: null }, { quote_document_ids: [] }],
    [{ accepted_via: '' }, { accepted_via: null }],
    [{ section: ' Roofing' }, { section: ' Roofing' }],
    [
      { budget_line_id: '', notes: '' },
      { budget_line_id: null, notes: '' },
    ],
    [{ scope: undefined }, {}],
  ])('%j becomes %j', (input, patch) => {
    expect(sanitiseWorkOrderPatch(input)).toEqual({ patch, ignored: [] })
  })

  test.each([
    [{ value: '' }, 'value must be a number'],
    [{ value: -5 }, 'value must be a non-negative number (got -5)'],
    [{ deposit_amount: 'some' }, 'deposit_amount must be a non-negative number (got "some")'],
    [{ retention_pct: 101 }, 'retention_pct must be between 0 and 100 (got 101)'],
    [{ due_date: '10/03/2026' }, 'due_date must be a YYYY-MM-DD date (got "10/03/2026")'],
    [{ need_by_date: '2026-02-30' }, 'need_by_date must be a YYYY-MM-DD date (got "2026-02-30")'],
    [{ pricing_basis: 'guess' }, 'pricing_basis must be lump_sum or schedule_of_rates (got "guess")'],
    [
      { tax_type: 'NOPE' },
      'tax_type must be a Xero tax type (INPUT, EXEMPTEXPENSES, BASEXCLUDED…) or null (got "NOPE")',
    ],
    [{ accepted_at: 'soon' }, 'accepted_at must be an ISO timestamp (got "soon")'],
    [{ quote_document_ids: 'one' }, 'quote_document_ids must be a list of document ids'],
    [{ accepted_via: 'fax' }, 'accepted_via must be one of email_reply, portal, manual, agent, esign (got "fax")'],
    [{ status: null }, 'status must be one of draft, issued, accepted, in_progress, completed, cancelled (got null)'],
    [{ order_type: 'gift' }, 'order_type must be one of work_order, purchase_order, supply_and_install'],
    [{ section: '  ' }, 'section cannot be empty'],
    [{ section: '', value: -1 }, 'value must be a non-negative number (got -1)'],
  ])('%j is refused', (input, message) => {
    expect(() => sanitiseWorkOrderPatch(input)).toThrow(
      expect.objectContaining({ message, code: 'invalid', httpStatus: 400 }),
    )
  })

  test('what no edit can change is named, apart from the ids', () => {
    const input = { id: 'a', work_order_id: 'a', po_number: 'PO-9', constructor: 'x' }
    expect(sanitiseWorkOrderPatch(input)).toEqual({ patch: {}, ignored: ['po_number', 'constructor'] })
    expect(sanitiseWorkOrderPatch(null)).toEqual({ patch: {}, ignored: [] })
  })
})

test('cancelled is final, and a completed order is no draft again', () => {
  for (const [from, to] of [
    ['cancelled', 'cancelled'],
    ['completed', 'in_progress'],
    ['completed', 'cancelled'],
    ['issued', 'draft'],
    ['draft', 'completed'],
  ] as const) {
    expect(() => assertWorkOrderTransition(from, to)).not.toThrow()
  }
  const refusal = (sentence: string) => expect.objectContaining({ message: sentence, httpStatus: 409 })
  expect(() => assertWorkOrderTransition('cancelled', 'draft')).toThrow(
    refusal('This purchase order is cancelled, and cancelled is final — create a new purchase order instead.'),
  )
  expect(() => assertWorkOrderTransition('completed', 'draft')).toThrow(
    refusal('A completed purchase order cannot go back to draft — reopen it as in_progress, or cancel it.'),
  )
})

describe('recorded acceptance', () => {
  const order = { accepted_at: '2026-03-10T00:00:00+00:00', accepted_via: 'email_reply', acceptance_note: null }

  test('stands against an edit, which tells what it would have changed', () => {
    const patch = { accepted_via: 'portal', accepted_at: '2026-03-10T00:00:00.000Z', acceptance_note: 'ok', notes: 'n' }
    expect(keepRecordedAcceptance(order, patch)).toEqual(['accepted_via', 'acceptance_note'])
    expect(patch).toEqual({ notes: 'n' })
  })

  test('an order without one takes the evidence', () => {
    const patch = { accepted_via: 'portal' }
    expect(hasRecordedAcceptance({ accepted_at: null, accepted_via: '' })).toBe(false)
    expect(keepRecordedAcceptance({}, patch)).toEqual([])
    expect(patch).toEqual({ accepted_via: 'portal' })
  })
})

test('a code that the library does not know is a fault of the server', () => {
  expect(new WorkOrderError('odd', 'Odd')).toMatchObject({ name: 'WorkOrderError', code: 'odd', httpStatus: 500 })
})
