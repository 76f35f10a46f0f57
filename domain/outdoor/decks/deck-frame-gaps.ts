import { POINT_LOAD } from '@/domain/outdoor/decks/deck-bearer-layout'
import { boardKPa } from '@/domain/outdoor/decks/deck-brief'
import { FREE_OVERHANG } from '@/domain/outdoor/decks/deck-cantilever'
import { checkFloorMember } from '@/domain/outdoor/decks/deck-member-checks'
import type { DeckDesign, DeckZone } from '@/domain/outdoor/decks/deck-record'
import { type HeldJoist, heldJoists } from '@/domain/outdoor/decks/held-joists'
import { counted } from '@/domain/shared/texts'

/**
 * The frame of a zone is checked as it lies in the middle of it. A chamfer, an arc or an opening may take a bearer away
 * from some joists. Each way in which it does is one sentence that names the joists, the worst first.
 */

export type FrameOfDeck = Pick<DeckDesign, 'board' | 'pieces' | 'footings'>

/** A member that isn't held as its check has it. */
interface Doubt {
  key: string
  /** What it carries or how far it reaches, for what it may. */
  ratio: number
  measure: string
}

const worstFirst = (doubts: readonly Doubt[]): Doubt[] => [...doubts].sort((one, other) => other.ratio - one.ratio)

const named = (doubts: readonly Doubt[]): string =>
  worstFirst(doubts)
    .map(({ key, measure }) => `${key} (${measure})`)
    .join(', ')

// Joists that hang out

/** Null where neither end hangs over farther than it may. */
function hangsOut(
  { flush, cantilever, joistSpans }: DeckZone,
  { piece, start, end, supports }: HeldJoist,
): Doubt | null {
  const [first = start] = supports
  const last = supports.at(-1) ?? end
  const behind = last - first
  // Joists that hang between the bearers have no span behind them to hold their ends
  const usual = flush ? FREE_OVERHANG : Math.max(FREE_OVERHANG, Math.min(behind, ...joistSpans) / 4)
  // What was checked for the whole zone also holds here, unless the joist is so short that it would tip
  const allowedAt = (checked: number): number => Math.max(usual, Math.min(checked, behind))
  const ends = [
    { overhang: first - start, allowed: allowedAt(cantilever.back) },
    { overhang: end - last, allowed: allowedAt(cantilever.front) },
  ]
  const doubts = ends
    .filter(({ overhang, allowed }) => overhang > allowed + 1)
    .map(({ overhang, allowed }) => ({
      key: piece.key,
      ratio: overhang / allowed,
      measure: `${Math.round(overhang)} mm, ${Math.round(allowed)} allowed`,
    }))
  return worstFirst(doubts)[0] ?? null
}

// Joists without a bearer in the middle

/** Null where the joist holds all the same. */
function spansTooFar({ board }: FrameOfDeck, zone: DeckZone, { piece, supports }: HeldJoist): Doubt | null {
  const span = Math.max(...supports.slice(1).map((at, index) => at - (supports[index] ?? at)))
  if (span <= Math.max(...zone.joistSpans) + 1) return null
  const { ratio } = checkFloorMember({
    id: piece.key,
    subject: piece.label,
    role: 'joist',
    section: zone.joistSection,
    span,
    loadWidth: zone.joistSpacing,
    g: boardKPa(board),
    q: zone.liveKPa,
    P: POINT_LOAD,
    continuous: supports.length > 2 && !zone.flush,
  })
  if (ratio <= 1) return null
  return { key: piece.key, ratio, measure: `${Math.round(span)} mm, ${Math.round(ratio * 100)} %` }
}

// All

/** By a chamfer, an arc or an opening. */
const WHERE_CUT = 'where the deck is cut away'

/** Where no bearer holds at all, the design says so itself, and all that lies on them waits for the engineer's. */
const lacksBearers = ({ supports, bearerLines, ledger, pedestal }: DeckZone): boolean =>
  !pedestal && bearerLines.filter(({ step }) => !step).length < supports.length - (ledger ? 1 : 0)

export function frameGaps(design: FrameOfDeck, zone: DeckZone): string[] {
  if (lacksBearers(zone)) return []
  const gaps: string[] = []
  const tell = (what: string, members: string) => gaps.push(`Zone ${zone.key}: ${what}: ${members}.`)

  const joists = heldJoists(design, zone)
  const loose = joists.filter(({ supports }) => supports.length < 2)
  if (loose.length > 0) {
    const what = counted(loose.length, zone.pedestal ? 'batten' : 'joist')
    const keys = loose.map(({ piece }) => piece.key).join(', ')
    tell(`${what} on a single support ${WHERE_CUT} — the engineer carries the other end`, keys)
  }
  if (zone.pedestal) return gaps

  const held = joists.filter(({ supports }) => supports.length >= 2)
  const tooLong = held.flatMap((joist) => spansTooFar(design, zone, joist) ?? [])
  if (tooLong.length > 0) {
    const checked = Math.max(...zone.joistSpans)
    const what = `${counted(tooLong.length, 'joist')} without the bearer that an opening cuts short, checked at a span of ${checked} mm`
    tell(`${what} — the engineer adds a bearer or sizes them`, named(tooLong))
  }
  const hanging = held.flatMap((joist) => hangsOut(zone, joist) ?? [])
  if (hanging.length > 0) {
    const what = `${counted(hanging.length, 'joist')} too far past the last support ${WHERE_CUT}`
    tell(`${what} — the engineer carries the ends`, named(hanging))
  }
  return gaps
}
