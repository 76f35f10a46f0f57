import type { DeckDraft } from '@/domain/outdoor/decks/deck-draft'
import type { DeckEdge, DeckZone } from '@/domain/outdoor/decks/deck-record'

/** The edge is one of the zone's. */
export function layBalustrade(_draft: DeckDraft, _zone: DeckZone, _edge: DeckEdge): void {}
