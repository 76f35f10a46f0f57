import { describe, expect, it } from 'vitest'
import {
  type ClaimableItem,
  claimableItems,
  claimLineRows,
  type EnteredClaimLine,
  parseSubcontractorClaimLines,
  planClaimLines,
} from '@/domain/finance/subcontractor-claims/subcontractor-claim-lines'

const order = (id: string, po_number: string | null, value: number | null, status = 'issued') => ({
  id,
  po_number,
  value,
  status,
  section: ' Wall  framing ',
})
const line = (id: string, amount: number, more: object = {}) => ({ id, work_order_id: 'a', amount, ...more })

describe('what can be claimed', () => {
  it('goes by order, then by line, and leaves out credits and orders that are not running', () => {
    const items = claimableItems({
      orders: [
        order('z', null, 100),
        order('b', 'PO-10', 100),
        order('a', 'PO-2', 10_000),
        order('d', 'PO-1', 5, 'draft'),
      ],
      lines: [
        line('2', 8000, { sort_order: 2, description: 'Studs' }),
        line('1', 5000, { sort_order: 1, line_kind: 'variation' }),
        line('3', -1000, { sort_order: 3 }),
      ],
      variations: [],
      prior: [
        { kind: 'line', work_order_id: 'a', work_order_line_id: '2', this_claim: 3000 },
        { kind: 'total', work_order_id: 'a', this_claim: 500 },
        { kind: 'other', work_order_id: 'a', this_claim: 70 },
      ],
    })
    expect(items.map((item) => item.key)).toEqual(['wol:1', 'wol:2', 'wo:b', 'wo:z'])
    expect(items[0]).toMatchObject({ kind: 'variation', description: 'Wall framing', po_number: 'PO-2', value: 5000 })
    expect(items[1]).toMatchObject({
      kind: 'line',
      description: 'Studs',
      previously_claimed: 3000,
      remaining: 5000,
      order_value: 10_000,
      order_previously_claimed: 3500,
      order_remaining: 6500,
    })
  })

  it('splits an order without lines into what was issued and its applied variations', () => {
    const variation = (id: string, amount: number, applied_at: string | null) => ({
      id,
      work_order_id: 'a',
      amount,
      applied_at,
      status: 'approved',
      variation_number: 1,
      title: 'Extra wall',
    })
    const items = claimableItems({
      orders: [order('a', null, 15_000)],
      lines: [],
      variations: [variation('v', 3000, '2026-03-01'), variation('w', 900, null)],
      prior: [],
    })
    expect(items.map(({ key, description, value }) => [key, description, value])).toEqual([
      ['wo:a', 'Wall framing — the order as issued', 12_000],
      ['wov:v', 'VO-1 Extra wall', 3000],
    ])
  })
})

it.each([
  [undefined, null],
  ['  ', null],
  [[], null],
  ['[{"item":"wo:a","amount":"5"}]', [{ item: 'wo:a', amount: '5' }]],
  [[{ other: 'x'.repeat(1200), amount: 5 }], [{ other: 'x'.repeat(1000), amount: 5 }]],
  ['{', 'invalid'],
  [{ item: 'wo:a', amount: 5 }, 'invalid'],
  [Array(201).fill({ item: 'wo:a', amount: 5 }), 'invalid'],
  [[{ item: 'wo:a', other: 'b', amount: 5 }], 'invalid'],
  [[{ item: 'wo:a' }], 'invalid'],
  [[{ item: 'x'.repeat(101), amount: 5 }], 'invalid'],
  [[null], 'invalid'],
])('reads entered lines: %j', (entered, lines) => {
  expect(parseSubcontractorClaimLines(entered)).toEqual(lines)
})

describe('a claim against the orders', () => {
  const item = (key: string, value: number, previously_claimed: number): ClaimableItem => ({
    key,
    kind: 'line',
    work_order_id: 'a',
    work_order_line_id: key.slice(4),
    work_order_variation_id: null,
    description: key === 'wol:1' ? 'Studs' : 'Plates',
    po_number: 'PO-2',
    order_title: 'Framing',
    value,
    previously_claimed,
    remaining: value - previously_claimed,
    order_value: 14_000,
    order_previously_claimed: 2500,
    order_remaining: 11_500,
  })
  const items = [item('wol:1', 12_500, 2500), item('wol:2', 4000, 0)]

  it('takes what remains of an item to the cent, in the order of the items', () => {
    const plan = planClaimLines(items, [
      { other: '  Skip  bin ', amount: 99.95 },
      { item: 'wol:2', amount: '$1,250.50' },
      { item: 'wol:1', amount: 10_000 },
      { other: '', amount: '' },
    ])
    if (!plan.ok) throw new Error(plan.error)
    expect(plan.total).toBe(11_350.45)
    expect(plan.lines.map((one) => [one.sort_order, one.description, one.this_claim, one.claimed_to_date])).toEqual([
      [0, 'Studs', 10_000, 12_500],
      [1, 'Plates', 1250.5, 1250.5],
      [2, 'Skip bin', 99.95, 99.95],
    ])
    const owner = { organisation_id: 'o', project_id: 'p', claim_id: 'c' }
    expect(claimLineRows(plan.lines, owner)[2]).toEqual({
      ...owner,
      kind: 'other',
      work_order_id: null,
      work_order_line_id: null,
      work_order_variation_id: null,
      po_number: null,
      description: 'Skip bin',
      item_value: null,
      previously_claimed: 0,
      this_claim: 99.95,
      claimed_to_date: 99.95,
      sort_order: 2,
    })
  })

  const refusals: [string, EnteredClaimLine[], string][] = [
    [
      'an unknown item',
      [{ item: 'wol:9', amount: 1 }],
      'A line in this claim is not on one of your orders on this job',
    ],
    ['no amount', [{ item: 'wol:1', amount: 'ten' }], 'Check the amount for PO-2 · Studs.'],
    [
      'an item twice',
      [
        { item: 'wol:1', amount: 1 },
        { item: 'wol:1', amount: 0 },
      ],
      'PO-2 · Studs is in the claim twice.',
    ],
    [
      'a cent too much',
      [{ item: 'wol:1', amount: 10_000.01 }],
      'PO-2 · Studs is worth $12,500.00 ex GST and $2,500.00 of it is claimed already, so this claim can be at most $10,000.00 against it. Put anything beyond the order under Other work.',
    ],
    [
      'more than the order, credits taken off',
      [
        { item: 'wol:1', amount: 10_000 },
        { item: 'wol:2', amount: 1500.01 },
      ],
      'PO-2 · Framing is worth $14,000.00 ex GST in all, with its credits and adjustments, and $2,500.00 of it is claimed already, so this claim can be at most $11,500.00 across its lines.',
    ],
    [
      'other work that is negative',
      [{ other: 'Skip bin', amount: -1 }],
      'Check the amount for the other work (Skip bin).',
    ],
    ['other work without words', [{ other: ' x ', amount: 1 }], 'Say what the other work is, in 3 to 300 characters.'],
    [
      'nothing',
      [
        { item: 'wol:1', amount: 0 },
        { other: '', amount: 0 },
      ],
      'Enter what you are claiming against at least one line.',
    ],
  ]
  it.each(refusals)('refuses %s', (_, entered, error) => {
    expect(planClaimLines(items, entered)).toEqual({ ok: false, error: expect.stringContaining(error) })
  })
})
