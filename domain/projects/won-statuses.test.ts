import { expect, it } from 'vitest'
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
