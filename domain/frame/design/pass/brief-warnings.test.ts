import { expect, test } from 'vitest'
import { withSharedAdvice } from '@/domain/frame/design/pass/brief-warnings'

test('what several walls ask for is said once', () => {
  expect(
    withSharedAdvice([
      'wall N: 500 at its start — a corner wants 900.',
      'Wall S is freestanding.',
      'wall E: 600 at its end — a corner wants 900.',
      'wall W: a wide door — plan a portal frame — or a pier.',
      'G.N: the lintel is too deep — lower the head.',
      'G.S: the lintel is too deep — lower the head.',
    ]),
  ).toEqual([
    'wall N: 500 at its start; wall E: 600 at its end — a corner wants 900.',
    'Wall S is freestanding.',
    'wall W: a wide door — plan a portal frame — or a pier.',
    'G.N; G.S: the lintel is too deep — lower the head.',
  ])
})
