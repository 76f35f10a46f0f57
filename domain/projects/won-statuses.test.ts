import { expect, it } from 'vitest'
import { isWon } from '@/domain/projects/project-statuses'
import { isWonProjectStatus } from '@/domain/projects/won-statuses'

it.each([
  ['awarded', true],
  ['completed', true],
  ['quoting', false],
  ['on_hold', false],
  ['In_progress', false],
  [' awarded', false],
  [undefined, false],
])('a project that is %o counts as won: %s', (status, won) => {
  expect(isWonProjectStatus(status)).toBe(won)
})

it('counts a finished job as won, and none without a status', () =>
  expect(['completed', 'quoting', null].map(isWon)).toEqual([true, false, false]))
