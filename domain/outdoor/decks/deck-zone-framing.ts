import type { SettledZone } from '@/domain/outdoor/decks/deck-brief'
import type { DeckDraft } from '@/domain/outdoor/decks/deck-draft'

/** Frames a zone and adds it to the deck, or says why it can't. */
export function frameZone(_draft: DeckDraft, _settled: SettledZone): void {}
