import { CLEARLY, type MemberUse } from '@/domain/frame/design/gaps/design-gap'
import { framedLintel, lintelUse } from '@/domain/frame/design/gaps/framed-lintels'
import type { DesignPass } from '@/domain/frame/design/pass/design-pass'
import { type PointLoad, spanMoment } from '@/domain/frame/design/roof-loads/moments'
import { roofOnPanels } from '@/domain/frame/design/roof-loads/truss-heels'
import { roofLiveKPa } from '@/domain/frame/records/design-loads'
import { frameKey, openingName } from '@/domain/frame/records/frame-key'
import type { FrameOpening } from '@/domain/joinery/model/build-model'

/** How much those of a panel's trusses that stand over an opening bend its lintel, in N·mm. */
export function momentOver({ x: start, w }: FrameOpening, heels: readonly PointLoad[] = []): number {
  const over = heels.filter(({ x }) => x > start && x < start + w)
  return spanMoment(
    w,
    over.map(({ x, P }) => ({ x: x - start, P })),
  )
}

/**
 * Lintels are checked for an even load. Over a small opening stands one truss, or none: in the middle it bends the
 * lintel twice as much as its load would if it were spread.
 */
export function lintelsUnderTrusses(pass: DesignPass): MemberUse[] {
  const { spec, loads, roof, rlw } = pass
  if (!roof) return []
  const uses = [...roofOnPanels(pass, 1)].flatMap(([panel, heels]) => {
    const width = rlw.get(frameKey(panel.level ?? 0, panel.wallId)) ?? 0
    return (panel.params.openings ?? []).flatMap((opening, index) => {
      const lintel = framedLintel(panel, index, spec.sections)
      if (!lintel) return []
      // The even load that bends it as much, in kN/m for each kPa on the roof.
      const line = (8 * momentOver(opening, heels)) / opening.w ** 2
      const live = roofLiveKPa((width * opening.w) / 1_000_000, loads.roofQ)
      const load = { g: loads.roofG[roof.cladding] * line, q: live * line }
      return [{ name: openingName(panel, index), use: lintelUse(pass, panel, lintel, opening.w, load) }]
    })
  })
  return uses.filter(({ use }) => use > CLEARLY)
}
