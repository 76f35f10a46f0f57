import type { DeckDraft } from '@/domain/outdoor/decks/deck-draft'
import type { ZoneFrame } from '@/domain/outdoor/decks/deck-zone-frame'
import { roundTo } from '@/domain/shared/rounding'

/** Any joist that holds may hang over this far. */
export const FREE_OVERHANG = 150

/** Joists may hang over their outer supports by a quarter of the span behind them. */
export function checkJoistCantilever(draft: DeckDraft, frame: ZoneFrame): void {
  const { settled, joist, joistSpan, joistOk, cantilever } = frame
  const overhang = Math.max(cantilever.back, cantilever.front)
  if (!joistOk || overhang <= FREE_OVERHANG) return
  const allowance = joistSpan / 4
  draft.checks.push({
    id: `${settled.key}-cantilever`,
    subject: `Zone ${settled.key} joist cantilever`,
    role: 'cantilever',
    section: joist.key,
    sectionLabel: joist.label,
    span: overhang,
    loadWidth: draft.joistSpacing,
    status: overhang <= allowance + 1 ? 'pass' : 'fail',
    ratio: roundTo(overhang / Math.max(1, allowance), 2),
    governing: 'cantilever ≤ ¼ backspan',
    basis: 'table',
    source: 'TQ TDS 4 note 2 / AWC DCA 6 (cantilever ≤ 25 % of the backspan, backspan ≥ 2×)',
    detail: [`Cantilever ${overhang} vs ¼ of the ${Math.round(joistSpan)} backspan`],
    pinned: false,
  })
}
