import type { DeckDesign, DeckPiece, DeckZone } from '@/domain/outdoor/decks/deck-record'
import { counted } from '@/domain/shared/texts'

/** Longer ones need two supports. */
const LONGEST_STUB = 150

const isHeader = ({ kind, label }: DeckPiece): boolean => kind === 'rim' && label.startsWith('Header')

function looseIn({ joistAxis, rect, ledger }: DeckZone, pieces: readonly DeckPiece[]): DeckPiece[] {
  const [along, across] = joistAxis === 'z' ? ([2, 0] as const) : ([0, 2] as const)
  const holders = pieces.filter((piece) => piece.kind === 'bearer' || isHeader(piece))
  return pieces.filter(({ kind, section, length, a, b }) => {
    if (kind !== 'joist' || length <= LONGEST_STUB) return false
    const [start, end] = [Math.min(a[along], b[along]), Math.max(a[along], b[along])]
    const under = holders.filter((holder) => {
      // A joist ends beside its header.
      const reach = isHeader(holder) ? section.b : 1
      const [from, to] = [holder.a[across], holder.b[across]]
      const isBeside = holder.a[along] < start - reach || holder.a[along] > end + reach
      return !isBeside && a[across] >= Math.min(from, to) - 1 && a[across] <= Math.max(from, to) + 1
    })
    const isOnWall = ledger !== null && start <= rect.z + 1
    return under.length + Number(isOnWall) < 2
  })
}

/**
 * A chamfer, an arc or an opening may leave a joist on a single support. It is laid all the same, since certificates hold
 * a deck's pieces as they are; whoever asks whether the deck may be built learns of it here.
 */
export const looseJoists = ({ zones, pieces }: Pick<DeckDesign, 'zones' | 'pieces'>): string[] =>
  zones.flatMap((zone) => {
    const loose = looseIn(
      zone,
      pieces.filter((piece) => piece.zone === zone.key),
    )
    return !zone.pedestal && loose.length > 0
      ? `Zone ${zone.key}: ${counted(loose.length, 'joist')} cut short by a chamfer, an arc or an opening on a single support — the engineer details it.`
      : []
  })
