import { describe, expect, it } from 'vitest'
import type { CostBreakdown } from '@/domain/costing/cost-types'
import {
  allocateOrder,
  computeLineExposure,
  type ExposureInputs,
  engagementsOnLines,
  orderCoverageByItem,
  tradeMatches,
} from '@/domain/costing/order-exposure'

const split = (amounts: Partial<CostBreakdown>): CostBreakdown => ({
  labour: 0,
  material: 0,
  subcontract: 0,
  equipment: 0,
  other: 0,
  ...amounts,
})

const order = { id: 'order', value: 6000, status: 'issued', order_type: 'work_order', assignee_id: 'sub' }
const engagement = { company_id: 'sub', contract_amount: 8000, contract_signed: true }
const bill = (amount: number, more = {}) => ({ amount, type: 'subcontractor_invoice', source: 'manual', ...more })
const onOrder = (amount: number) => bill(amount, { work_order_id: 'order' })
const exposureOf = (inputs: Partial<ExposureInputs>) =>
  computeLineExposure({ budget: 10_000, entries: [], orders: [order], ...inputs })

describe('the exposure of a line', () => {
  it('is what is spent, still to be invoiced on orders and engaged beyond them', () => {
    const exposure = exposureOf({
      engagements: [engagement],
      entries: [
        onOrder(4000),
        bill(1000, { type: 'supplier_invoice' }),
        bill(500, { source: 'ai', approved: false }),
        bill(70, { voided_at: '2026-03-01' }),
      ],
    })
    expect(exposure).toEqual({
      actual: 5000,
      actualByType: split({ subcontract: 4000, material: 1000 }),
      unapproved: 500,
      unapprovedByType: split({ subcontract: 500 }),
      committed: 6000,
      committedByType: split({ subcontract: 6000 }),
      invoicedByOrder: new Map([['order', 4000]]),
      remainingCommitment: 2000,
      remainingByType: split({ subcontract: 2000 }),
      engagedUncovered: 2000,
      extraSpend: 1000,
      exposure: 9000,
      uncommitted: 1000,
      overOnOrders: 0,
    })
  })

  it.each<[string, Partial<ExposureInputs>, object]>([
    [
      'invoiced beyond the order',
      { entries: [onOrder(7000)], engagements: [engagement] },
      { actual: 7000, remainingCommitment: 0, extraSpend: 1000, exposure: 9000 },
    ],
    [
      'a bill on no order uses up the commitment of its type',
      { entries: [bill(2500)] },
      { remainingCommitment: 3500, extraSpend: 0, exposure: 6000, uncommitted: 4000 },
    ],
    [
      'a bill on a draft order counts by its own type',
      { orders: [{ ...order, status: 'draft' }], entries: [onOrder(100)] },
      { committed: 0, actualByType: split({ subcontract: 100 }), invoicedByOrder: new Map([['order', 100]]) },
    ],
    [
      'a bill on an order is of the types the order covers',
      {
        orders: [{ ...order, value: 1000, estimate_item_ids: ['frame'] }],
        itemBreakdowns: new Map([['frame', split({ labour: 600, material: 400 })]]),
        entries: [onOrder(500)],
      },
      { actualByType: split({ labour: 300, material: 200 }), remainingByType: split({ labour: 300, material: 200 }) },
    ],
    [
      'a possible duplicate waits',
      { orders: [], entries: [bill(100, { hold_reason: 'Possible duplicate of INV-1' })] },
      { actual: 0, unapproved: 100 },
    ],
    ['over budget', { budget: 5000 }, { exposure: 6000, uncommitted: 0, overOnOrders: 1000 }],
  ])('%s', (_, inputs, expected) => {
    expect(exposureOf(inputs)).toMatchObject(expected)
  })

  it.each([
    [{ ...engagement, contract_signed: false }, 0],
    [{ ...engagement, contract_amount: 0 }, 0],
    [{ company_id: 'sub', contract_amount: 8000 }, 2000],
    [{ company_id: null, contract_amount: 8000 }, 8000],
  ])('engagement %j adds %d', (signed, expected) => {
    expect(exposureOf({ engagements: [signed] }).engagedUncovered).toBe(expected)
  })
})

it.each([
  ['work_order', 5000, { labour: 1000, material: 2000, subcontract: 2000 }],
  ['work_order', 3000, { labour: 750, material: 1500, subcontract: 750 }],
  ['purchase_order', 5000, { labour: 1000, material: 3000, subcontract: 1000 }],
  ['work_order', -100, {}],
])('a %s of %d takes the types of its estimate lines', (order_type, value, expected) => {
  const items = new Map([
    ['one', split({ labour: 1000, material: 2000 })],
    ['two', split({ subcontract: 1000 })],
  ])
  const covering = { order_type, estimate_item_ids: ['one', 'two', 'elsewhere'] }
  expect(allocateOrder(covering, value, items)).toEqual(split(expected))
})

it('an order without priced estimate lines is of its own type', () => {
  const order = { order_type: 'purchase_order', estimate_item_ids: ['one'] }
  expect(allocateOrder(order, 3000, new Map())).toEqual(split({ material: 3000 }))
})

it('orders cover their estimate lines in proportion to the estimate', () => {
  const covering = { ...order, value: 3000, estimate_item_ids: ['one', 'two', 'free'] }
  const totals = new Map([
    ['one', 1000],
    ['two', 3000],
    ['free', 0],
  ])
  const more = { ...covering, value: 400, estimate_item_ids: ['two'] }
  expect(orderCoverageByItem([covering, more, { ...covering, status: 'draft' }], totals)).toEqual(
    new Map([
      ['one', 750],
      ['two', 2650],
    ]),
  )
})

it.each([
  ['Electrical', ' electrical ', true],
  ['3. Electrical', 'Electrical', true],
  ['Steel  fixing', 'steel fixing', true],
  [' 3. Electrical', 'Electrical', false],
  ['2) Plumbing', 'Plumbing', false],
  ['', '', false],
  [null, 'Electrical', false],
])('trades %j and %j: %j', (one, other, expected) => {
  expect(tradeMatches(one, other)).toBe(expected)
})

describe('a company with several packages on a job', () => {
  const award = { id: 'a', assignee_id: 'sub', origin: 'award', status: 'issued' }
  const orders = [
    { ...award, budget_line_id: 'electrical', value: 20_000 },
    { ...award, budget_line_id: 'data', value: 10_000 },
    { ...award, budget_line_id: 'data', value: 500, origin: 'manual' },
    { ...award, budget_line_id: null, value: 700, status: 'draft' },
  ]
  const engaged = { company_id: 'sub', trade: 'Electrical', contract_amount: 30_000, created_at: '2026-03-01' }

  it('has an engagement for all of them, which counts on each line without the others', () => {
    const on = engagementsOnLines([engaged], orders)
    expect(on({ id: 'electrical', trade: '2. Electrical' })).toEqual([{ ...engaged, contract_amount: 20_000 }])
    expect(on({ id: 'data', trade: 'Data' })).toEqual([])
    expect(engaged.contract_amount).toBe(30_000)
  })

  it('is owed in full what it was engaged for besides', () => {
    const later = { company_id: 'sub', trade: 'Solar', contract_amount: 4000, created_at: '2026-04-01' }
    expect(engagementsOnLines([later, engaged], orders)({ id: 'solar', trade: 'Solar' })).toEqual([later])
  })
})
