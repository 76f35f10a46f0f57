import type { DeckDraft } from '@/domain/outdoor/decks/deck-draft'
import type { CornerWrapLedger, DeckLedger } from '@/domain/outdoor/decks/deck-record'
import type { LaidOutZone } from '@/domain/outdoor/decks/deck-zone-frame'

/** Null for a zone that isn't fixed to the house. */
export function layLedger(_draft: DeckDraft, _frame: LaidOutZone): DeckLedger | null {
  return null
}

/** Null without a corner wrap. */
export function layCornerWrap(_draft: DeckDraft, _frame: LaidOutZone): CornerWrapLedger | null {
  return null
}
