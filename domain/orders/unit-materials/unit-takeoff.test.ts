import { expect, test } from 'vitest'
import { bomStatusRefusal, materialStageOf } from '@/domain/orders/unit-materials/unit-material-stages'
import { jobNestBomChanges, netTakeoffAgainstHeld } from '@/domain/orders/unit-materials/unit-takeoff'

const row = (status: string, work_order_id: string | null = null) => ({ status, work_order_id })

test.each([
  ['nothing', [], null],
  ['cancelled rows only', [row('cancelled')], null],
  ['all received but a cancelled one', [row('received'), row('cancelled')], 'materials_received'],
  ['some received', [row('received'), row('planned')], 'materials_ordered'],
  ['ordered on an order that is out', [row('ordered', 'live')], 'materials_ordered'],
  ['ordered on no order', [row('ordered')], 'materials_ordered'],
  ['ordered on a draft', [row('ordered', 'draft')], 'not_started'],
])('a unit with %s', (_, rows, stage) => {
  expect(materialStageOf(rows, new Set(['live']))).toBe(stage)
})

test.each([
  [row('planned'), 'lost', /^status must be one of planned, ordered, received, cancelled$/],
  [{ ...row('ordered'), source: 'stock' }, 'ordered', null],
  [{ ...row('planned'), source: 'stock' }, 'ordered', /^That row was taken from stock/],
  [row('planned'), 'ordered', /^A row is ordered by putting it on a purchase order/],
  [row('ordered'), 'received', null],
  [row('ordered', 'live'), 'received', /record the delivery against the order/],
  [row('ordered', 'live'), 'planned', /cancel the order, or take the line off it/],
])('%o set to %s by hand', (stored, wanted, refusal) => {
  const answer = bomStatusRefusal(stored, wanted)
  if (refusal) expect(answer).toMatch(refusal)
  else expect(answer).toBeNull()
})

test('a take-off buys what is not held, the first row first', () => {
  const ply = { material_key: 'ply18', description: 'Ply', qty: 10, unit_cost: 50 }
  const screws = { description: 'Screws', unit: 'Box', qty: 0.3 }
  const held = [
    { material_key: 'ply18', qty: '4' },
    { description: ' SCREWS', unit: 'box ', qty: 0.1 },
    { description: 'screws', unit: 'box', qty: 0.2 },
  ]
  expect(netTakeoffAgainstHeld([{ ...ply, notes: 'Oak face' }, ply, screws], held)).toEqual({
    rows: [{ ...ply, qty: 6, total_cost: 300, notes: 'Oak face · less 4 already ordered or in hand' }, ply],
    netted: [
      { description: 'Ply', held: 4, dropped: false },
      { description: 'Screws', held: 0.3, dropped: true },
    ],
  })
})

test.each([
  { sheets: 5, free: [2, 2, 2], taken: 0, to: [2, 2, 1] },
  { sheets: 6, free: [2, 2, 2], taken: 0, to: [2, 2, 2] },
  { sheets: 9, free: [2, 2, 2], taken: 0, to: [2, 2, 2] },
  { sheets: 5, free: [1, 4, 3], taken: 3, to: [0, 1, 1] },
  { sheets: 5, free: [2, 2, 2], taken: 0.5, to: [2, 2, 1] },
  { sheets: 2, free: [3, 1], taken: 4, to: [0, 0] },
])('$sheets sheets over $free with $taken taken', ({ sheets, free, taken, to }) => {
  const sheet = { unit_id: 'unit', material_key: 'ply18', status: 'planned' }
  const rows = [
    { ...sheet, id: 'stock', source: 'stock', qty: taken },
    { ...sheet, id: 'gone', status: 'cancelled', qty: 50 },
    ...free.map((qty, at) => ({ ...sheet, id: `${at}`, qty })),
  ]
  const changes = free.flatMap((from, at) =>
    from === to[at] ? [] : [{ id: `${at}`, unit_id: 'unit', from, to: to[at], cancel: to[at] === 0 }],
  )
  expect(
    jobNestBomChanges(
      [
        { key: 'ply18', sheets },
        { key: 'other', sheets: 0 },
      ],
      rows,
    ),
  ).toEqual(changes)
})
