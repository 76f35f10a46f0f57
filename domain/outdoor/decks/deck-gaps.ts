import { type FrameOfDeck, frameGaps } from '@/domain/outdoor/decks/deck-frame-gaps'
import type { DeckDesign } from '@/domain/outdoor/decks/deck-record'
import { openStairs, type StairsOfDeck, stairFaults, undesignedStairs } from '@/domain/outdoor/decks/deck-stair-gaps'

/** What may fall though no check fails. Whoever builds the deck can mend it, so its warnings name this too. */
export const deckFaults = (deck: FrameOfDeck & StairsOfDeck): string[] => [
  ...deck.zones.flatMap((zone) => frameGaps(deck, zone)),
  ...deck.stairs.flatMap((stair) => stairFaults(deck, stair)),
]

/** A table may pass what the calculation doubts; so far over, the design itself asks the engineer to look at it. */
export const DOUBTFUL_RATIO = 1.35
const CLEARLY_OVER = 1.1

function doubtedMembers({ checks }: DeckDesign): string[] {
  const named = checks.flatMap(({ subject, basis, status, calcRatio = 0 }) =>
    basis === 'table' && status === 'pass' && calcRatio > CLEARLY_OVER && calcRatio <= DOUBTFUL_RATIO
      ? [`${subject} (${Math.round(calcRatio * 100)} %)`]
      : [],
  )
  if (named.length === 0) return []
  return [`Members pass by their table, but not in the calculation — the engineer confirms them: ${named.join(', ')}.`]
}

/** Beside a high stair there is one too. */
function undesignedPosts({ balustrades, stairs }: DeckDesign): string[] {
  if (balustrades.length === 0 && stairs.every(({ balustradeLm }) => balustradeLm === 0)) return []
  return [
    'Balustrades: neither their posts nor how these are fixed to the deck is designed — the engineer designs both.',
  ]
}

/**
 * What a deck's design leaves out on the unsafe side, for the engineer. Certificates hold the members, checks and stairs
 * as they are, so these stay; whoever asks whether the deck may be built learns here what they don't cover.
 */
export const deckGaps = (design: DeckDesign): string[] => [
  ...deckFaults(design),
  ...doubtedMembers(design),
  ...openStairs(design),
  ...undesignedStairs(design),
  ...undesignedPosts(design),
]
