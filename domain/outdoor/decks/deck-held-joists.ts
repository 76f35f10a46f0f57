import { bearerChord } from '@/domain/outdoor/decks/deck-bearer-layout'
import {
  addEngineer,
  type DeckDraft,
  type HeldPiece,
  type JoistPiece,
  partsOf,
} from '@/domain/outdoor/decks/deck-draft'
import { ledgerRuns } from '@/domain/outdoor/decks/deck-ledgers'
import type { DeckZone } from '@/domain/outdoor/decks/deck-record'
import type { LaidOutZone } from '@/domain/outdoor/decks/deck-zone-frame'
import { counted } from '@/domain/shared/texts'

/** Which bearers and plates hold a joist, and which joists are left with too few. */

type Stretch = readonly [number, number]

interface Support {
  u: number
  covers: readonly Stretch[]
}

function bearerSupports(zone: LaidOutZone): Support[] {
  return zone.lines
    .map(({ u, ranges }) => {
      const chord = ranges ? null : bearerChord(zone, u)
      return { u, covers: ranges ?? (chord ? [chord] : []) }
    })
    .sort((one, other) => one.u - other.u)
}

const reaches = ({ covers }: Support, v: number): boolean => covers.some(([s, e]) => v >= s - 1 && v <= e + 1)

function supportsOf(
  zone: LaidOutZone,
  lines: readonly Support[],
  ledger: Support | null,
  v: number,
  piece: JoistPiece,
) {
  const bearing = zone.bearer.b / 2 - 10
  const under = lines.filter((line) => line.u >= piece.ua + bearing && line.u <= piece.ub - bearing && reaches(line, v))
  const isOnLedger = ledger && Math.abs(piece.ua) <= 1 && reaches(ledger, v)
  return [...(isOnLedger ? [0] : []), ...under.map(({ u }) => u)]
}

export function heldPieces(zone: LaidOutZone, joistLines: readonly number[]): HeldPiece[] {
  const { houseSupport, vOf } = zone
  const lines = bearerSupports(zone)
  const runs = houseSupport === 'ledger' ? ledgerRuns(zone) : null
  const ledger = runs && { u: 0, covers: runs.map(({ a, b }): Stretch => [vOf(a), vOf(b)]) }
  return joistLines.flatMap((v, index) =>
    zone.joistPieces(v).map((piece) => ({ index, v, piece, supports: supportsOf(zone, lines, ledger, v, piece) })),
  )
}

/** On one it would tip. */
export const isHeldTwice = ({ piece: { hA, hB }, supports }: HeldPiece, more = 0): boolean =>
  supports.length + Number(hA) + Number(hB) + more >= 2

// What hangs loose

/** Any joist may hang over its last support this far, and a quarter of the span behind it. */
export const FREE_OVERHANG = 150
const SHARE_OF_SPAN = 0.25

function isLoose({ cantilever }: DeckZone, held: HeldPiece): boolean {
  const { ua, ub, hA, hB } = held.piece
  if (!isHeldTwice(held)) return ub - ua > FREE_OVERHANG
  const places = [...(hA ? [ua] : []), ...held.supports, ...(hB ? [ub] : [])].sort((one, other) => one - other)
  const [first = ua, second = first] = places
  const [last = ub, beforeLast = last] = places.toReversed()
  const most = (planned: number, span: number): number => Math.max(FREE_OVERHANG, planned, SHARE_OF_SPAN * span) + 1
  return first - ua > most(cantilever.back, second - first) || ub - last > most(cantilever.front, last - beforeLast)
}

/**
 * Bearers are stepped only to arcs and openings, and only for the joists that are there by then. Joists that a chamfer
 * cuts short, and the second joists of borders, bands and breakers, take what they find.
 */
export function reportLooseJoists(draft: DeckDraft, zone: DeckZone): void {
  const { key, joistLines, doubleLines, bearerLines, supports, ledger, arc, cutOuts } = zone
  const planned = supports.length - Number(ledger !== null)
  // Without its bearers the whole zone is the engineer's, which is said already
  if (bearerLines.filter(({ step }) => !step).length < planned) return
  const lines = arc || cutOuts ? doubleLines : [...joistLines, ...doubleLines]
  const held = partsOf(draft, zone).aids?.heldPieces(lines) ?? []
  const loose = new Set(held.filter((one) => isLoose(zone, one)).map(({ v }) => Math.round(v))).size
  if (loose === 0) return
  addEngineer(
    draft,
    `Zone ${key}: no support near an end of ${counted(loose, 'joist')} that a chamfer, an arc or an opening cuts short — the engineer details it.`,
  )
}
