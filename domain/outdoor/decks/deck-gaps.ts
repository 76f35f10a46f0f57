import { frameGaps } from '@/domain/outdoor/decks/deck-frame-gaps'
import type { DeckDesign } from '@/domain/outdoor/decks/deck-record'
import { stairGaps } from '@/domain/outdoor/decks/deck-stair-gaps'

/**
 * What a deck's design leaves out on the unsafe side, for the engineer. Certificates hold the members, checks and stairs
 * as they are, so these stay; whoever asks whether the deck may be built learns here what they don't cover.
 */
export const deckGaps = (design: DeckDesign): string[] => [
  ...design.zones.flatMap((zone) => frameGaps(design, zone)),
  ...stairGaps(design),
]
