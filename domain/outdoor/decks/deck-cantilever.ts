import type { DeckDraft } from '@/domain/outdoor/decks/deck-draft'
import type { ZoneFrame } from '@/domain/outdoor/decks/deck-zone-frame'

export function checkJoistCantilever(_draft: DeckDraft, _frame: ZoneFrame): void {}
