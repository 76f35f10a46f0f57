import { expect, it } from 'vitest'
import { removedScopeByItem, withoutRemovedScope } from '@/domain/costing/removed-scope'

const variation = (status: string, items: unknown[], id = status) => ({
  id,
  variation_number: `V-${id}`,
  status,
  estimate_lines: items.map((estimate_item_id) => ({ kind: 'remove', estimate_item_id })),
})

it('a decided removal wins over a pending one, whichever comes first', () => {
  const removals = removedScopeByItem([
    variation('approved', ['a']),
    variation('draft', ['a', 'b', 'c', null]),
    variation('absorbed', ['a', 'b']),
    variation('on_hold', ['c']),
    variation('rejected', ['d']),
    { id: 'none', status: 'approved', estimate_lines: null },
    { id: 'other', status: 'approved', estimate_lines: [{ kind: 'add', estimate_item_id: 'e' }, null] },
  ])
  expect([...removals].map(([id, { status, pending, kept }]) => [id, status, pending, kept])).toEqual([
    ['a', 'approved', false, false],
    ['b', 'absorbed', false, true],
    ['c', 'on_hold', true, false],
  ])
})

it('takes removed lines off the list and marks those that may go', () => {
  const groups = [
    { unspent: 10, items: [{ id: 'a' }, { id: 'b', amount: 5 }, { id: null }] },
    { unspent: 20, items: [{ id: 'z' }] },
  ]
  const removals = removedScopeByItem([variation('approved', ['a']), variation('on_hold', ['b'])])
  const removal = { variation_id: 'on_hold', variation_number: 'V-on_hold', status: 'on_hold' }
  expect(withoutRemovedScope(groups, removals)).toEqual([
    { unspent: 10, items: [{ id: 'b', amount: 5, removal }, { id: null }], removed_items: 1 },
    { unspent: 20, items: [{ id: 'z' }], removed_items: 0 },
  ])
  expect(withoutRemovedScope(groups, new Map())).toEqual(groups)
})
