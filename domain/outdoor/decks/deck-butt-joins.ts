import { addFastener, addMember, type DeckDraft, partsOf } from '@/domain/outdoor/decks/deck-draft'
import { clipLine } from '@/domain/outdoor/decks/deck-geometry'
import { hangOnPlate } from '@/domain/outdoor/decks/deck-hangers'
import type { DeckZone, PlanPoint } from '@/domain/outdoor/decks/deck-record'
import { zoneAxes } from '@/domain/outdoor/decks/deck-zone-axes'
import { sum } from '@/domain/shared/numbers'

/** What boards end on: second joists beside the breakers, and blocks where the maker wants them under every join. */

interface Joist {
  a: PlanPoint
  b: PlanPoint
  length: number
}

/** The stretches of a new joist, and whether one of them hangs on the wall's plate. */
function joistsAt(draft: DeckDraft, zone: DeckZone, v: number): { joists: Joist[]; atWall: boolean } {
  const { L, toXZ, jdir } = zoneAxes(zone)
  if (!zone.arc && !zone.cutOuts) {
    const chord = clipLine(zone.outline, toXZ(L / 2, v), jdir)
    if (!chord) return { joists: [], atWall: false }
    const [a, b] = chord
    return { joists: [{ a, b, length: Math.hypot(b[0] - a[0], b[1] - a[1]) }], atWall: true }
  }
  const pieces = partsOf(draft, zone).aids?.joistPieces(v) ?? []
  return {
    joists: pieces.map(({ a, b, ua, ub }) => ({ a, b, length: ub - ua })),
    atWall: pieces.some(({ ua, hA }) => ua < 1 && !hA),
  }
}

function layDoubleJoists(draft: DeckDraft, zone: DeckZone): void {
  const { key, level, joistSection: section } = zone
  const { members } = partsOf(draft, zone)
  const { vOf } = zoneAxes(zone)
  const laid = members.filter(({ kind }) => kind === 'joist')
  const built = new Set(laid.map(({ a }) => Math.round(vOf([a[0], a[2]]))))
  const y = level - draft.board.thickness - section.d / 2
  let count = laid.length
  for (const v of zone.doubleLines) {
    if (built.has(Math.round(v))) continue
    const { joists, atWall } = joistsAt(draft, zone, v)
    if (joists.length === 0) continue
    for (const { a, b, length } of joists) {
      count += 1
      addMember(draft, zone, {
        key: `${key}-J${count}`,
        kind: 'joist',
        zone: key,
        section,
        a: [a[0], y, a[1]],
        b: [b[0], y, b[1]],
        length,
        label: 'Double joist (breaker / join line)',
      })
    }
    if (atWall) hangOnPlate(draft, zone)
    built.add(Math.round(v))
  }
}

function addBlocks(draft: DeckDraft, zone: DeckZone): void {
  const { board } = draft
  const { d, b } = zone.joistSection
  const joins = sum(partsOf(draft, zone).boards.map(({ cuts }) => Math.max(0, cuts.length - 1)))
  if (board.buttJoin !== 'double' || joins === 0) return
  draft.notes.push(
    `Zone ${zone.key}: ${joins} butt join(s) in ${board.label} — each lands on a double joist or a laminated block (maker's rule); block pieces are in the fixings.`,
  )
  addFastener(draft, `Laminated joist block ${d}×${b} × 600 (composite butt join)`, 'connector', joins)
}

export function layButtJoins(draft: DeckDraft, zone: DeckZone): void {
  layDoubleJoists(draft, zone)
  addBlocks(draft, zone)
}
