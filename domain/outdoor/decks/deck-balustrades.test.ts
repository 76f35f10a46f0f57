import { expect, test } from 'vitest'
import type { DeckBrief } from '@/domain/outdoor/decks/deck-brief'
import { designDeck } from '@/domain/outdoor/decks/design-deck'

/** "front 3000: 4 posts" */
const runsOf = (brief: DeckBrief): string[] =>
  designDeck({ length: 3000, width: 3000, ...brief }).balustrades.map(
    ({ edge, length, posts }) => `${edge} ${length}: ${posts.length} posts`,
  )

test.each<[DeckBrief, number]>([
  [{ board: 'pine-90x22' }, 4],
  [{}, 3],
  [{ balustrade: { type: 'glass' } }, 4],
])('a high edge of 3000 with %j has %d posts', (brief, posts) => {
  expect(runsOf({ height: 1000, ...brief })).toContain(`front 3000: ${posts} posts`)
})

test.each<[DeckBrief, string[]]>([
  [{ height: 999 }, []],
  [{ height: 1000, balustrade: { type: 'none' } }, []],
  [{ height: 500, balustrade: { type: 'glass' } }, ['right', 'front', 'left']],
  [{ height: 500, balustrade: { type: 'glass', edges: ['front'] } }, ['front']],
  [{ height: 500, balustrade: { type: 'glass', edges: [] } }, []],
  [{ height: 900, site: { slopeAway: 40 } }, ['right', 'front', 'left']],
  [{ zones: [{ level: 1200 }, { x: 3000, level: 500 }], balustrade: { type: 'glass' } }, ['front', 'left']],
])('%j has balustrades at %j', (brief, edges) => {
  expect(runsOf(brief).map((run) => run.split(' ')[0])).toEqual(edges)
})

test('a stair leaves a gap, and no stub beside it', () => {
  const front = (offset?: number) =>
    runsOf({ height: 1200, stairs: [{ offset }] }).filter((run) => run.startsWith('front'))
  expect(front()).toEqual(['front 1000: 2 posts', 'front 1000: 2 posts'])
  expect(front(30)).toEqual(['front 1970: 3 posts'])
})
