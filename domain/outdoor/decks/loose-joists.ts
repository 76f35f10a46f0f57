import type { DeckDesign, DeckPiece, DeckZone } from '@/domain/outdoor/decks/deck-record'
import { counted } from '@/domain/shared/texts'

/** Longer ones need two supports. */
const LONGEST_STUB = 150

const isHeader = ({ kind, label }: DeckPiece): boolean => kind === 'rim' && label.startsWith('Header')

/** What holds joists or battens: where along them, from and to across them, and how far past their end. */
interface Support {
  at: number
  across: readonly [number, number]
  reach: number
}

const needsSupports = ({ kind, length }: DeckPiece): boolean =>
  (kind === 'joist' || kind === 'batten') && length > LONGEST_STUB

type Laid = Pick<DeckDesign, 'pieces' | 'footings'>

function looseIn({ key, joistAxis, joistSection, rect, ledger }: DeckZone, { pieces, footings }: Laid): DeckPiece[] {
  const [along, across] = joistAxis === 'z' ? ([2, 0] as const) : ([0, 2] as const)
  const own = pieces.filter(({ zone }) => zone === key)
  const supports: Support[] = [
    ...own
      .filter((piece) => piece.kind === 'bearer' || isHeader(piece))
      .map((piece): Support => {
        const [from, to] = [piece.a[across], piece.b[across]]
        // A joist ends beside its header.
        const reach = isHeader(piece) ? joistSection.b : 1
        return { at: piece.a[along], across: [Math.min(from, to), Math.max(from, to)], reach }
      }),
    ...footings
      .filter(({ zone, type }) => zone === key && type === 'pedestal')
      .map(({ at }): Support => ({ at: at[along], across: [at[across], at[across]], reach: 1 })),
  ]
  return own.filter(needsSupports).filter(({ a, b }) => {
    const [start, end] = [Math.min(a[along], b[along]), Math.max(a[along], b[along])]
    const under = supports.filter(
      ({ at, across: [from, to], reach }) =>
        at >= start - reach && at <= end + reach && a[across] >= from - 1 && a[across] <= to + 1,
    )
    const isOnWall = ledger !== null && start <= rect.z + 1
    return under.length + Number(isOnWall) < 2
  })
}

/**
 * A chamfer, an arc or an opening may leave a joist or a batten on a single support. It is laid all the same, since
 * certificates hold a deck's pieces as they are; whoever asks whether the deck may be built learns of it here.
 */
export function looseJoists({ zones, ...laid }: Pick<DeckDesign, 'zones'> & Laid): string[] {
  if (!laid.pieces.some(needsSupports)) return []
  return zones.flatMap((zone) => {
    const loose = looseIn(zone, laid)
    if (loose.length === 0) return []
    const what = counted(loose.length, zone.pedestal ? 'batten' : 'joist')
    return `Zone ${zone.key}: ${what} cut short by a chamfer, an arc or an opening on a single support — the engineer details it.`
  })
}
