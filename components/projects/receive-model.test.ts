import { expect, test } from 'vitest'
import type { Order, OrderLine } from '@/client/orders-api'
import { filterOrders, whyOnWeb } from './orders-model'
import {
  areQuantities,
  changedMeanwhile,
  dayChoice,
  dayRefusal,
  EMPTY_RECEIPT,
  isInFull,
  lineStatus,
  newReceipt,
  quantitiesShown,
  receivedOn,
  resultText,
  saysWhatArrived,
  whyNoReceipt,
} from './receive-model'

const TODAY = '2026-03-10'
const line = (id: string, qty: number, received_qty: number, line_kind = 'supply_only'): OrderLine => ({
  id,
  description: id,
  unit: 'm',
  line_kind,
  qty,
  received_qty,
})
const LINES = [line('studs', 100, 40), line('nails', 2, 2), line('rounding', 1, 0, 'adjustment')]
const order = (values: Partial<Order>): Order =>
  ({ id: '', status: 'issued', assignee_type: 'supplier', ...values }) as Order

test('each line is offered what is to come of it, until something else is typed', () => {
  expect(quantitiesShown(LINES, {}, true)).toEqual({ studs: '60', nails: '', rounding: '1' })
  expect(quantitiesShown(LINES, { studs: '', nails: '1' }, true)).toEqual({ studs: '', nails: '1', rounding: '1' })
  expect(quantitiesShown(LINES, { studs: '5' }, false)).toEqual({ studs: '5', nails: '', rounding: '' })
  expect([
    isInFull(LINES, { studs: '60 m', rounding: '1' }),
    isInFull(LINES, { studs: '59,9' }),
    isInFull([], {}),
  ]).toEqual([true, false, true])
  expect(LINES.map((one) => lineStatus(one).text)).toEqual([
    'ordered 100 m · in 40',
    'ordered 2 m · in 2',
    'received with the goods',
  ])
})

test('lines in another order are the same lines', () => {
  const view = (lines: readonly OrderLine[]) => ({ order: order({}), lines, deliveries: [] })
  expect(changedMeanwhile(view(LINES), view([...LINES].reverse()), 'key')).toBeNull()
  expect(changedMeanwhile(view(LINES), view([...LINES.slice(1), line('battens', 100, 40)]), 'key')).not.toBeNull()
})

test.each<[string, Partial<Order>, boolean]>([
  ['under its new name', { assignee_id: 'a', assignee_name: 'Acme Timber' }, true],
  ['another one of the same name', { assignee_id: 'b', assignee_name: 'Acme' }, false],
])('the supplier of an order, %s', (_, values, isSame) => {
  const view = (of: Partial<Order>) => ({ order: order(of), lines: LINES, deliveries: [] })
  const changed = changedMeanwhile(view({ assignee_id: 'a', assignee_name: 'Acme' }), view(values), 'key')
  expect(changed === null).toBe(isSame)
})

test('what was "today" when it was filled in stays that day', () => {
  const filled = (filledOn: string | null, when: 'today' | 'yesterday', today = TODAY) =>
    receivedOn(dayChoice({ filledOn, when, otherDay: '' }, today), today)
  expect(filled(null, 'today')).toBe(TODAY)
  expect(filled(TODAY, 'yesterday')).toBe('2026-03-09')
  expect(filled('2026-03-09', 'today')).toBe('2026-03-09')
  expect(filled('2026-03-09', 'yesterday')).toBe('2026-03-08')
  expect(dayChoice({ filledOn: '2026-03-09', when: 'today', otherDay: '' }, TODAY).when).toBe('yesterday')
})

test.each([
  ['2026-03-10', null],
  ['2026-03-11', 'The goods cannot have arrived after today.'],
  ['2026-13-01', 'Enter the day as YYYY-MM-DD.'],
  ['', 'Enter the day as YYYY-MM-DD.'],
])('the day "%s" is refused: %s', (day, refusal) => expect(dayRefusal(day, TODAY)).toBe(refusal))

test('a receipt says nothing of lines where the order has none, and leaves completion open until it is chosen', () => {
  const form = { ...EMPTY_RECEIPT, docket: ' ', notes: ' Wet ', quantities: { studs: '1,5' }, key: 'r1' }
  expect(newReceipt(LINES, form, TODAY)).toEqual({
    received_on: TODAY,
    docket_ref: null,
    notes: 'Wet',
    document_id: null,
    lines: [{ work_order_line_id: 'studs', qty_received: 1.5 }],
    complete: null,
    client_key: 'r1',
  })
  expect(newReceipt([], form, TODAY)).not.toHaveProperty('lines')
  expect(newReceipt(LINES, { ...form, quantities: { studs: '1,200', nails: '2k' } }, TODAY).lines).toEqual([
    { work_order_line_id: 'studs', qty_received: 1200 },
    { work_order_line_id: 'nails', qty_received: 2000 },
  ])
  expect([areQuantities(LINES, { studs: '1,200' }), areQuantities(LINES, { studs: '5', nails: 'all' })]).toEqual([
    true,
    false,
  ])
  expect([saysWhatArrived([], {}), saysWhatArrived(LINES, { studs: '0' })]).toEqual([true, false])
})

test('the person is told what came of it', () => {
  const none = { repeat: false, complete: false, over_received: [], bom_rows_received: 0 }
  const over = [{ description: 'Studs', qty: 100, received_qty: 100.5 }]
  expect(resultText({ ...none, complete: true, over_received: over, bom_rows_received: 2 })).toBe(
    'Order received in full · over-received: Studs (100.5 of 100) · 2 joinery materials marked received',
  )
  expect(resultText({ ...none, bom_rows_received: 1 })).toBe(
    'Partial receipt recorded · 1 joinery material marked received',
  )
})

test('a draft subcontract is a draft first', () => {
  expect(whyNoReceipt(order({}))).toBeNull()
  expect(whyNoReceipt(order({ assignee_type: 'subcontractor', status: 'draft' }))).toMatch(/^A draft order/)
  expect(whyNoReceipt(order({ assignee_type: 'subcontractor' }))).toMatch(/^This is a subcontract/)
  expect(whyOnWeb(order({ assignee_type: 'subcontractor', status: 'draft' }))).toBe('subcontract · on the web')
})

test('an order that came in full counts as received, whatever became of it', () => {
  const orders = [
    order({ id: 'waits' }),
    order({ id: 'draft', status: 'draft' }),
    order({ id: 'cancelled', status: 'cancelled', delivered_date: TODAY }),
    order({ id: 'subcontract', assignee_type: 'subcontractor', delivered_date: TODAY }),
  ]
  expect(filterOrders(orders, 'receive').map(({ id }) => id)).toEqual(['waits'])
  expect(filterOrders(orders, 'received').map(({ id }) => id)).toEqual(['cancelled', 'subcontract'])
})
