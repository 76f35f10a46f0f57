import { expect, test } from 'vitest'
import { planLink, planReorder, planUnlink, storedDependencies } from '@/domain/programme/dependency-edits'

const after = (...ids: string[]) => ids.map((id) => ({ id, type: 'FS' as const, lag_days: 0 }))
const refused = (error: string) => ({ ok: false, error })

test('older and odd links are read', () => {
  const read = (predecessors: unknown) => storedDependencies({ id: 'T', predecessors, predecessor_ids: ['A', ''] })
  expect(read([])).toEqual(after('A'))
  expect(read([{ id: 'B', type: 'SS', lag_days: '2' }, { id: 'C', type: 'SF' }, { id: 7 }, null])).toEqual([
    { id: 'B', type: 'SS', lag_days: 2 },
    ...after('C'),
  ])
  expect(read(['A'])).toEqual([])
})

test('what cannot be linked is refused', () => {
  const tasks = [{ id: 'A', predecessors: after('C') }, { id: 'B' }, { id: 'C', predecessors: after('B') }]
  expect(planLink(tasks, 'gone', 'gone')).toEqual(refused('A task cannot depend on itself.'))
  expect(planLink(tasks, 'gone', 'A')).toEqual(refused('The task is not on this programme.'))
  expect(planLink(tasks, 'A', 'gone')).toEqual(refused('The predecessor is not on this programme.'))
  expect(planLink(tasks, 'B', 'A')).toEqual(
    refused('That link would make a loop: the predecessor already follows this task.'),
  )
  expect(planUnlink(tasks, 'A', 'B')).toEqual(refused('Those two tasks are not linked.'))
})

test('a link is added, replaced in its place, or left as it is', () => {
  const tasks = [{ id: 'A' }, { id: 'B' }, { id: 'C' }, { id: 'T', predecessor_ids: ['A', 'B'] }]
  const link = { id: 'C', type: 'SS', lag_days: 2 }
  expect(planLink(tasks, 'T', 'C', 'SS', 2)).toEqual({
    ok: true,
    predecessors: [...after('A', 'B'), link],
    predecessor_ids: ['A', 'B', 'C'],
    changed: true,
  })
  expect(planLink(tasks, 'T', 'A', 'FS', '5' as never)).toMatchObject({ predecessors: after('A', 'B'), changed: false })
  expect(planLink(tasks, 'T', 'A', 'FS', 3)).toMatchObject({
    predecessors: [{ id: 'A', type: 'FS', lag_days: 3 }, ...after('B')],
    changed: true,
  })
})

test('an unlinked task is taken out wherever it stands', () => {
  expect(planUnlink([{ id: 'T', predecessors: after('A', 'B', 'A') }], 'T', 'A')).toEqual({
    ok: true,
    predecessors: after('B'),
    predecessor_ids: ['B'],
    changed: true,
  })
})

test('a moved task joins the phase of its neighbour, and all are numbered again', () => {
  const tasks = [
    { id: 'C', sort_order: 30, phase: 'finishes' },
    { id: 'A', sort_order: 10, phase: 'structure' },
    { id: 'B', sort_order: 20, phase: 'structure' },
  ]
  expect(planReorder(tasks, 'C', 'A')).toEqual({
    ok: true,
    updates: [
      { id: 'C', sort_order: 0, phase: 'structure' },
      { id: 'A', sort_order: 1 },
      { id: 'B', sort_order: 2 },
    ],
    phase_changed: true,
    phase: 'structure',
  })
  const numbered = [
    { id: 'A', sort_order: 0 },
    { id: 'B', sort_order: 1 },
    { id: 'C', sort_order: 2 },
  ]
  expect(planReorder(numbered, 'B', 'C', 'after')).toMatchObject({
    updates: [
      { id: 'C', sort_order: 1 },
      { id: 'B', sort_order: 2 },
    ],
    phase_changed: false,
  })
  expect(planReorder(tasks, 'A', 'A')).toEqual(refused('Pick a different task to move it next to.'))
  expect(planReorder(tasks, 'A', 'gone')).toEqual(refused('The task to move it next to is not on this programme.'))
})
