import { BY_FAR, type MemberUse } from '@/domain/frame/design/gaps/design-gap'
import { framedLintel } from '@/domain/frame/design/gaps/framed-lintels'
import type { DesignPass } from '@/domain/frame/design/pass/design-pass'
import { type PointLoad, spanMoment } from '@/domain/frame/design/roof-loads/moments'
import { roofOnPanels } from '@/domain/frame/design/roof-loads/truss-heels'
import { checkBeam } from '@/domain/frame/members/beam-check'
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
 * lintel twice as much as its load would if it were spread. The top plate over a small lintel takes a fifth of that.
 */
export function lintelsUnderTrusses(pass: DesignPass): MemberUse[] {
  const { spec, loads, roof, limits } = pass
  if (!roof) return []
  const checked = new Set(pass.checks.map(({ id }) => id))
  const uses = [...roofOnPanels(pass, 1)].flatMap(([panel, heels]) =>
    (panel.params.openings ?? []).flatMap((opening, index) => {
      const section = framedLintel(panel, index, spec.sections)
      if (!section || !checked.has(`lintel:${panel.label}:${index + 1}`)) return []
      // The even load that bends it as much, in kN/m for each kPa on the roof.
      const line = (8 * momentOver(opening, heels)) / opening.w ** 2
      const load = { g: loads.roofG[roof.cladding] * line, q: loads.roofQ * line }
      return [{ name: `${panel.label} opening ${index + 1}`, use: checkBeam(section, opening.w, load, limits).ratio }]
    }),
  )
  return uses.filter(({ use }) => use > BY_FAR)
}
