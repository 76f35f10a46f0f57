import { isUnder } from '@/domain/frame/connections/connection-context'
import type { MemberUse } from '@/domain/frame/design/gaps/design-gap'
import { isOnBeam } from '@/domain/frame/design/gaps/drawn-beams'
import { framedLintel } from '@/domain/frame/design/gaps/framed-lintels'
import { momentOver } from '@/domain/frame/design/gaps/lintels-under-trusses'
import { lintelsUnderAll } from '@/domain/frame/design/gaps/whole-loads'
import type { DesignPass } from '@/domain/frame/design/pass/design-pass'
import { isOverOpenings } from '@/domain/frame/design/roof-loads/down-the-storeys'
import type { PointLoad } from '@/domain/frame/design/roof-loads/moments'
import { checkBeam } from '@/domain/frame/members/beam-check'
import { frameKey, openingName } from '@/domain/frame/records/frame-key'
import type { FramePanel } from '@/domain/frame/records/frame-records'
import { dot, sub } from '@/domain/plans/geometry'

/** What beams, posts and, storeys higher, girder trusses bring to a wall from above, by places along it: G and Q in N. */
function pointLoadsOn({ panels, transfers, girders }: DesignPass, panel: FramePanel): PointLoad[] {
  const { level = 0, wallId, origin, dir } = panel
  // Those over an upper opening come down by the studs beside it.
  const above = girders.filter(({ key, p }) => {
    const storey = Number.parseInt(key, 10)
    return !isOnBeam(key) && storey > level && isUnder(panel, level + 1, p) && !isOverOpenings(panels, storey, p)
  })
  return [
    ...transfers.filter(({ key }) => key === frameKey(level, wallId)).map(({ at, kN }) => ({ at, kN })),
    ...above.map(({ p, kN }) => ({ at: p, kN })),
  ].map(({ at, kN }) => ({ x: dot(sub(at, origin), dir), P: 1000 * kN }))
}

/** No lintel's check knows of such loads. */
export function lintelsUnderPoints(pass: DesignPass): MemberUse[] {
  const { panels, spec, limits } = pass
  const evenly = new Map(lintelsUnderAll(pass).map(({ name, use }) => [name, use]))
  return panels.flatMap((panel) => {
    const points = pointLoadsOn(pass, panel)
    return (panel.params.openings ?? []).flatMap((opening, index): MemberUse[] => {
      const moment = momentOver(opening, points)
      if (moment === 0) return []
      const name = openingName(panel, index)
      const lintel = framedLintel(panel, index, spec.sections)
      if (!lintel) return [{ name, use: Number.POSITIVE_INFINITY, figures: 'no lintel' }]
      // The even load that bends it as much, beside the one that is there.
      const load = { g: 0, q: (8 * moment) / opening.w ** 2 }
      return [{ name, use: (evenly.get(name) ?? 0) + checkBeam(lintel, opening.w, load, limits).ratio }]
    })
  })
}
