import type { DeckDraft } from '@/domain/outdoor/decks/deck-draft'
import type { DeckZone } from '@/domain/outdoor/decks/deck-record'

export function layZoneBoards(_draft: DeckDraft, _zone: DeckZone): void {}
