import { expect, test } from 'vitest'
import { gravestFirst, withSharedAdvice } from '@/domain/frame/design/pass/brief-warnings'

test('what several walls ask for is said once', () => {
  expect(
    withSharedAdvice([
      'wall N: 500 at its start — a corner wants 900.',
      'Wall S is freestanding.',
      'wall E: 600 at its end — a corner wants 900.',
      'wall W: a wide door — plan a portal frame — or a pier.',
    ]),
  ).toEqual([
    'wall N: 500 at its start; wall E: 600 at its end — a corner wants 900.',
    'Wall S is freestanding.',
    'wall W: a wide door — plan a portal frame — or a pier.',
  ])
})

test('what keeps a house from being built comes first, and no warning twice', () => {
  const [rust, beam, roof, stop] = [
    'Surf: stainless screws.',
    'Beam B: FAILS at 4000 span.',
    'Roof R1 is low.',
    'Not for construction: no wind class.',
  ]
  expect(gravestFirst([roof, rust, beam, `Engineer design: ${rust}`, stop])).toEqual([
    stop,
    `Engineer design: ${rust}`,
    beam,
    roof,
  ])
})
