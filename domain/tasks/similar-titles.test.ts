import { expect, test } from 'vitest'
import { similarTaskTitles, taskTitleWords } from '@/domain/tasks/similar-titles'

test('the words of a title', () => {
  expect(taskTitleWords('Order the bricks, gas & glass; order tasks')).toEqual([
    'order',
    'brick',
    'gas',
    'glass',
    'task',
  ])
  expect(taskTitleWords(null)).toEqual([])
})

test.each([
  ['Call the plumber', 'please call plumber', true],
  ['Order bricks', 'order brick', true],
  ['Book crane', 'Crane: book', true],
  ['Book crane', 'Book crane hire', false],
  ['Chase council permit approval', 'Chase council permit', true],
  ['Chase council permit approval now', 'Chase council permit', false],
  ['Chase council permit approval', 'Chase council plan approval', false],
  ['Level 2 slab', 'Level 3 slab', false],
  ['Remind me', 'Remind me', false],
])('%s / %s: %s', (one, other, similar) => {
  expect(similarTaskTitles(one, other)).toBe(similar)
  expect(similarTaskTitles(other, one)).toBe(similar)
})
