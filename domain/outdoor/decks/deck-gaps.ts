import { type FrameOfDeck, frameGaps } from '@/domain/outdoor/decks/deck-frame-gaps'
import type { DeckDesign } from '@/domain/outdoor/decks/deck-record'
import { openStairs, type StairsOfDeck, stairFaults, undesignedStairs } from '@/domain/outdoor/decks/deck-stair-gaps'

/** What may fall though no check fails. Whoever builds the deck can mend it, so its warnings begin with this. */
export const deckFaults = (deck: FrameOfDeck & StairsOfDeck): string[] => [
  ...deck.zones.flatMap((zone) => frameGaps(deck, zone)),
  ...deck.stairs.flatMap((stair) => stairFaults(deck, stair)),
]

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
  ...openStairs(design),
  ...undesignedStairs(design),
  ...undesignedPosts(design),
]
