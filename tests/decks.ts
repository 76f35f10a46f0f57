import { type DeckBrief, settleDeck } from '@/domain/outdoor/decks/deck-brief'
import { addZone, type DeckDraft, startDraft } from '@/domain/outdoor/decks/deck-draft'
import { polygonArea, zoneOutline } from '@/domain/outdoor/decks/deck-geometry'
import type { DeckZone } from '@/domain/outdoor/decks/deck-record'
import { type DeckSection, deckSection } from '@/domain/outdoor/decks/deck-sections'
import { frameZone } from '@/domain/outdoor/decks/deck-zone-framing'
import { readDeckBrief } from '@/domain/outdoor/decks/read-deck-brief'

export function deckMember(key: string): DeckSection {
  const found = deckSection(key)
  if (!found) throw new Error(`No section ${key}`)
  return found
}

/**
 * A deck whose zones are there but not framed: plain outlines on flat ground, joists away from the house, one bearer at
 * the front, nothing on the wall. Each zone takes what is given for it.
 */
export function unframedDeck(brief: DeckBrief = {}, ...given: Partial<DeckZone>[]): DeckDraft {
  const draft = startDraft(settleDeck(readDeckBrief(brief)))
  for (const [index, settled] of draft.settledZones.entries()) {
    const { key, name, x, z, length, width, level, chamfer } = settled
    const rect = { x, z, length, width }
    const outline = zoneOutline(rect, chamfer ?? {})
    const joistSection = deckMember('tp-mgp10-140x45')
    const bearerSection = deckMember('tp-mgp10-190x45')
    const zone: DeckZone = {
      key,
      name,
      rect,
      outline,
      level,
      area: polygonArea(outline) / 1_000_000,
      liveKPa: 1.5,
      heightMax: level,
      heightMin: level,
      joistAxis: 'z',
      jdir: [0, 1],
      bdir: [1, 0],
      joistSection,
      joistSpacing: draft.joistSpacing,
      joistLines: [22.5, length - 22.5],
      doubleLines: [],
      supports: [60, width - 60],
      joistSpans: [width - 120],
      joistContinuous: false,
      cantilever: { back: 60, front: 60 },
      bearerSection,
      bearerLines: [
        { u: width - 60, posts: [100, length - 100], spans: [length - 200], flw: width / 2, continuous: false },
      ],
      postSection: null,
      flush: false,
      ledger: null,
      houseSupport: 'none',
      buildUp: draft.board.thickness + joistSection.d + bearerSection.d,
      pedestal: false,
      blocks: false,
      tallPost: 0,
      ...given[index],
    }
    addZone(draft, zone, settled)
  }
  return draft
}

/** A deck whose zones are framed, and nothing more. */
export function framedDeck(brief: DeckBrief = {}): DeckDraft {
  const draft = startDraft(settleDeck(readDeckBrief(brief)))
  for (const zone of draft.settledZones) frameZone(draft, zone)
  return draft
}
