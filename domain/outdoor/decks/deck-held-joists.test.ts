import { expect, test } from 'vitest'
import type { ZoneBrief } from '@/domain/outdoor/decks/deck-brief'
import { designDeck } from '@/domain/outdoor/decks/design-deck'

const looseJoists = (zone: ZoneBrief, pattern = 'straight') =>
  designDeck({ height: 900, pattern, zones: [{ length: 4800, width: 3600, ...zone }] }).engineer.flatMap(
    (text) => text.match(/^Zone A: no support near an end of (.*) that/)?.[1] ?? [],
  )

test.each<[string, ZoneBrief, string[]]>([
  ['a plain deck', {}, []],
  // The last bearer ends at the chamfer, a joist further in than the corner
  ['a small chamfer', { chamfer: { x1z1: 300 } }, ['1 joist']],
  ['a larger one', { chamfer: { x1z1: 900 } }, ['2 joists']],
  ['an arc, which gets bearers of its own', { arc: { edge: 'front', rise: 600 } }, []],
])('joists without support at %s', (_, zone, loose) => {
  expect(looseJoists(zone)).toEqual(loose)
})

test('the second joists under pattern bands come after the bearers at an arc', () => {
  const zone = { width: 1500, arc: { edge: 'front', rise: 900 } }
  expect(looseJoists(zone)).toEqual([])
  expect(looseJoists(zone, 'chevron')).toEqual(['1 joist'])
})
