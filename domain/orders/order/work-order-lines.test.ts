import { describe, expect, test } from 'vitest'
import {
  lineKindFor,
  lineRowsFor,
  normaliseLines,
  reconcileLineSets,
  sumLines,
  type WorkOrderLineInput,
} from '@/domain/orders/order/work-order-lines'

const clean = (line: WorkOrderLineInput) => normaliseLines([line])[0]

describe('cleaning lines', () => {
  test('a description alone is enough', () => {
    expect(normaliseLines([{ description: 'Slab' }, { description: ' Pump\n\thire ' }])[1]).toEqual({
      estimate_item_id: null,
      unit_material_id: null,
      estimate_section_id: null,
      budget_line_id: null,
      description: 'Pump hire',
      qty: 1,
      unit: null,
      unit_price: 0,
      amount: 0,
      supply_by: null,
      line_kind: 'supply_install',
      cost_code_id: null,
      sort_order: 1,
    })
    expect(normaliseLines(null)).toEqual([])
  })

  test.each([
    ['an hourly rate is labour', { rate_kind: 'overtime' }, { line_kind: 'labour', rate_kind: 'overtime' }],
    ['a rate kind can be cleared', { rate_kind: '' }, { line_kind: 'supply_install', rate_kind: null }],
    ['quantities have 3 decimals', { qty: '2.3456', unit_price: 10 }, { qty: 2.346, amount: 23.46 }],
    ['prices have 2', { qty: 1000, unit_price: 0.126 }, { unit_price: 0.13, amount: 130 }],
    ['a given amount stands', { qty: 2, unit_price: 10, amount: 99 }, { amount: 99 }],
    ['a credit', { line_kind: 'variation', unit_price: -50 }, { unit_price: -50, amount: -50 }],
    ['an empty place is the first', { sort_order: '' }, { sort_order: 0 }],
  ])('%s', (_, given, expected) => {
    expect(clean({ description: 'Crane', ...given })).toMatchObject(expected)
  })

  test.each([
    [null, 'description is required'],
    [{ rate_kind: 'night' }, 'rate_kind must be one of normal, overtime, after_hours, day'],
    [
      { line_kind: 'gift' },
      'line_kind must be one of supply_install, install_only, supply_only, labour, adjustment, variation (got "gift")',
    ],
    [{ qty: -1 }, 'qty must be a non-negative number'],
    [{ unit_price: -1 }, 'unit_price must be a non-negative number'],
    [{ amount: 'ten' }, 'amount must be a number'],
    [
      { line_kind: 'supply_only', amount: -50 },
      'a supply_only line cannot be negative — use an adjustment or a variation line',
    ],
    [
      { supply_by: 'in_house' },
      "supply_by must be one of subcontractor, builder, client — an in-house line is never on anyone's order",
    ],
  ])('%j is refused', (given, reason) => {
    const lines = [{ description: 'Sound' }, given && { description: 'Crane', ...given }]
    expect(() => normaliseLines(lines)).toThrow(
      expect.objectContaining({ message: `line 2: ${reason}`, code: 'invalid', httpStatus: 400 }),
    )
  })
})

test.each([
  ['builder', 'purchase_order', 'supply_only'],
  ['client', 'work_order', 'install_only'],
  ['subcontractor', 'work_order', 'supply_install'],
  [null, null, 'supply_install'],
])('supplied by %s on a %s: %s', (supplier, orderType, kind) => {
  expect(lineKindFor(supplier, orderType)).toBe(kind)
})

test('a line belongs to the section and the budget line of its order, unless it has its own', () => {
  const order = {
    id: 'order',
    organisation_id: 'firm',
    project_id: 'job',
    budget_line_id: 'slab',
    estimate_section_id: 's1',
  }
  const lines = normaliseLines([
    { description: 'Pump', rate_kind: null },
    { description: 'Crane', budget_line_id: 'lifting', rate_kind: 'day' },
  ])
  const [pump, crane] = lineRowsFor(order, lines)
  expect(pump).toMatchObject({ work_order_id: 'order', budget_line_id: 'slab', estimate_section_id: 's1' })
  expect(pump).not.toHaveProperty('rate_kind')
  expect(crane).toMatchObject({ budget_line_id: 'lifting', estimate_section_id: 's1', rate_kind: 'day' })
})

describe('saving the lines of an order anew', () => {
  const outcome = (
    stored: Parameters<typeof reconcileLineSets>[0],
    lines: WorkOrderLineInput[],
  ): Record<string, string[]> => {
    const { update, insert, remove } = reconcileLineSets(stored, normaliseLines(lines))
    return {
      update: update.map(({ row, line }) => `${row.id}: ${line.description}`),
      insert: insert.map((line) => line.description),
      remove: remove.map((row) => row.id),
    }
  }

  test('each line continues the row that it is most likely the same as', () => {
    const stored = [
      { id: 'A', unit_material_id: 'P', description: 'Panels' },
      { id: 'B', estimate_item_id: 'Q', description: 'Quoins' },
      { id: 'C', description: 'Freight' },
      { id: 'D', description: 'Crane' },
    ]
    const lines = [
      { estimate_item_id: 'Q', description: 'Corner stones' },
      { description: 'Crane hire' },
      { description: 'Freight' },
      { unit_material_id: 'R', description: 'Rails' },
    ]
    expect(outcome(stored, lines)).toEqual({
      update: ['B: Corner stones', 'C: Freight', 'D: Crane hire'],
      insert: ['Rails'],
      remove: ['A'],
    })
  })

  test('received goods become another line only at the same unit and price', () => {
    const stored = [{ id: 'A', description: 'Sand', received_qty: 2, unit: 't', unit_price: 40 }]
    expect(outcome(stored, [{ description: 'River sand', unit: 't', unit_price: 40 }]).update).toEqual([
      'A: River sand',
    ])
    for (const other of [
      { unit: 'm3', unit_price: 40 },
      { unit: 't', unit_price: 45 },
    ]) {
      expect(outcome(stored, [{ description: 'Gravel', ...other }])).toEqual({
        update: [],
        insert: ['Gravel'],
        remove: ['A'],
      })
    }
  })

  test('a variation approved since the lines were read stays, with its amount', () => {
    const stored = [
      { id: 'A', description: 'Deck', amount: 2000, unit_price: 2000 },
      { id: 'B', description: 'VO-1 Bracing', line_kind: 'variation', amount: 500, unit_price: 500 },
      { id: 'C', description: 'Rebate', line_kind: 'variation', amount: -50, unit_price: -50 },
    ]
    const lines = [{ description: 'Deck' }, { description: 'Handrail' }, { description: 'Stair' }]
    expect(outcome(stored, lines)).toEqual({
      update: ['A: Deck', 'C: Handrail', 'B: VO-1 Bracing'],
      insert: ['Stair'],
      remove: [],
    })
    const kept = reconcileLineSets(stored, []).update
    expect(kept.map(({ line }) => [line.line_kind, line.amount])).toEqual([['variation', 500]])
    const renamed = [{ description: 'VO-1 Extra bracing', line_kind: 'variation' }]
    expect(outcome(stored, renamed).update).toEqual(['B: VO-1 Extra bracing'])
  })
})

test('the sum of lines leaves out what is no number', () => {
  expect(sumLines([{ amount: 10.1 }, { amount: '20.20' }, {}, { amount: 'x' }])).toBe(30.3)
})
