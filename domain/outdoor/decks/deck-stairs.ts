import type { StairBrief } from '@/domain/outdoor/decks/deck-brief'
import type { DeckDraft } from '@/domain/outdoor/decks/deck-draft'
import type { DeckStair } from '@/domain/outdoor/decks/deck-record'

/** The index is the request's place in the brief, from 0. */
export function layStair(_draft: DeckDraft, _request: StairBrief, _index: number): void {}

export function layStringers(_draft: DeckDraft, _stair: DeckStair): void {}
