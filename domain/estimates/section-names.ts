import { numberOrNull } from '@/domain/shared/numbers'
import { asText, oneLine } from '@/domain/shared/texts'

/**
 * Estimate sections, budget lines, orders, tender packages and scope trades are tied together by name, and people
 * number and word those names as they like: "3.1 Electrical", "electrical", "Electrical Services". The key is for
 * matching, the label for showing, and the trade words for names that differ only in filler.
 */

const KEY_NUMBERING = /^\s*\d+(?:\.\d+)*[.)]?\s+/

/** "3. ", "3.1." and "2)". The point must end the numbering: the one inside "3.1 Electrical" doesn't. */
const CLOSED_NUMBERING = /^\s*\d+(?:\.\d+)*(?:\)|\.(?!\d))\s*/

/** "03 " and "3.1 ". A plain "3 " stays, for it may belong to the name: "2 Storey extension". */
const OPEN_NUMBERING = /^\s*(?:0\d+(?:\.\d+)*|\d+(?:\.\d+)+)\s+/

const FILLER = /\b(?:services?|works?|installations?|install|package|trade|general|and)\b|&amp;|&|[^a-z0-9 &]+/g

/** The key by which names of sections and trades are matched. */
export function sectionKey(name: unknown): string {
  return oneLine(asText(name).replace(KEY_NUMBERING, '')).toLowerCase()
}

/** The name without its leading number, as shown to people. */
export function sectionLabel(name: unknown): string {
  const text = asText(name)
  const unnumbered = text.replace(CLOSED_NUMBERING, '')
  return oneLine(unnumbered === text ? text.replace(OPEN_NUMBERING, '') : unnumbered)
}

/** The key without filler words and signs: "electrical" for "3. Electrical Services". */
export function tradeWords(name: unknown): string {
  return oneLine(sectionKey(name).replace(FILLER, ' '))
}

interface NumberedSection {
  name?: string | null
  section_number?: number | string | null
}

/**
 * The existing section that a wanted one means: the one with its key, else the only one with its number and its trade
 * words. Null when there is none, or when several could be meant.
 */
export function existingSectionMeant(sections: readonly NumberedSection[], wanted: NumberedSection): string | null {
  const key = sectionKey(wanted.name)
  if (!key) return null
  const named = sections.filter((section) => section.name)
  const sameKey = named.find((section) => sectionKey(section.name) === key)
  if (sameKey) return sameKey.name ?? null

  const number = numberOrNull(wanted.section_number)
  const words = tradeWords(wanted.name)
  if (number === null || !words) return null
  const meant = named.filter(
    // Number() and not numberOrNull(): a stored null counts as section 0.
    (section) => Number(section.section_number) === number && tradeWords(section.name) === words,
  )
  return meant.length === 1 ? (meant[0]?.name ?? null) : null
}
