import { expect, test } from 'vitest'
import { compareTasks, groupTasksByBucket, taskBucket, taskDaysOverdue, taskProgress } from '@/domain/tasks/buckets'

const TODAY = '2025-03-10'

test.each([
  ['2025-03-09', null, 'overdue'],
  ['2025-03-10', null, 'today'],
  ['2025-03-17', null, 'week'],
  ['2025-03-18', null, 'later'],
  [null, null, 'none'],
  ['2025-03-01', '2025-03-11', 'upcoming'],
  ['2025-03-01', '2025-03-10', 'overdue'],
])('due %s and starting %s is %s', (due_date, starts_on, bucket) => {
  expect(taskBucket({ due_date, starts_on }, TODAY)).toBe(bucket)
})

test('only an open task is overdue', () => {
  expect(taskDaysOverdue({ status: 'waiting', due_date: '2025-03-07' }, TODAY)).toBe(3)
  expect(taskDaysOverdue({ status: 'done', due_date: '2025-03-07' }, TODAY)).toBe(0)
  expect(taskDaysOverdue({ status: 'todo', due_date: '2025-03-11' }, TODAY)).toBe(0)
})

test('tasks go by urgency, then by day, then by age', () => {
  const order = [
    { title: 'a', priority: 'urgent', due_date: '2025-03-11', created_at: '2' },
    { title: 'b', priority: 'urgent', due_date: null, created_at: '1' },
    { title: 'c', priority: 'medium', due_date: null, created_at: '1' },
    { title: 'd', priority: 'medium', due_date: null, created_at: '2' },
    { title: 'e', due_date: '2025-03-01' },
  ]
  expect([...order].reverse().sort(compareTasks)).toEqual(order)
  const groups = groupTasksByBucket([...order].reverse(), TODAY)
  expect(groups.none.map(({ title }) => title)).toEqual(['b', 'c', 'd'])
  expect(groups.upcoming).toEqual([])
})

test('progress counts sub-tasks, else the checklist', () => {
  const task = { checklist: [{ done: true }, { done: false }, {}] }
  expect(taskProgress(task)).toEqual({ done: 1, total: 3 })
  expect(taskProgress(task, [{ status: 'done' }, { status: 'dismissed' }, { status: 'todo' }])).toEqual({
    done: 1,
    total: 2,
  })
  expect(taskProgress(task, [{ status: 'dismissed' }])).toEqual({ done: 0, total: 0 })
  expect(taskProgress({ checklist: [] })).toBeNull()
})
