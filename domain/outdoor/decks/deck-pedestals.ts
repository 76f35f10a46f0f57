import type { DeckDraft } from '@/domain/outdoor/decks/deck-draft'
import type { ZoneGround } from '@/domain/outdoor/decks/deck-zone-frame'

export function framePedestalZone(_draft: DeckDraft, _ground: ZoneGround): void {}
