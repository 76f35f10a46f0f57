import { addFastener, type DeckDraft } from '@/domain/outdoor/decks/deck-draft'
import type { DeckZone } from '@/domain/outdoor/decks/deck-record'
import type { DeckSection } from '@/domain/outdoor/decks/deck-sections'

/** Deeper joists hang in it too. */
const TALLEST_HANGER = 140

export const joistHanger = ({ b, d }: DeckSection): string => `Joist hanger ${b}×${Math.min(d, TALLEST_HANGER)}`

/** The hanger of a joist on the waling plate. */
export const plateHanger = (joist: DeckSection): string =>
  joist.family === 'steel' ? 'Boxspan joist hanger bracket (to the waling plate)' : joistHanger(joist)

/** One more joist on the zone's plate, where there is one. */
export function hangOnPlate(draft: DeckDraft, { ledger, joistSection }: DeckZone): void {
  if (!ledger) return
  ledger.hangers += 1
  addFastener(draft, plateHanger(joistSection), 'hanger', 1)
}
