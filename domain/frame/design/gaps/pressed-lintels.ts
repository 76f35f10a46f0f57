import { sidewaysUse } from '@/domain/frame/design/gaps/beams-in-wind'
import type { BracingPushes } from '@/domain/frame/design/gaps/bracing-pushes'
import { CLEARLY, type MemberUse } from '@/domain/frame/design/gaps/design-gap'
import { framedLintel } from '@/domain/frame/design/gaps/framed-lintels'
import type { DesignPass } from '@/domain/frame/design/pass/design-pass'
import { spanMoment } from '@/domain/frame/design/roof-loads/moments'
import { uprightMoment } from '@/domain/frame/members/moments-held'
import { FLOOR_IN_A_STORM, K1_GUST } from '@/domain/frame/records/design-loads'
import { frameKey, openingName } from '@/domain/frame/records/frame-key'
import { groupBy } from '@/domain/shared/lists'

/**
 * Where bracing of an upper storey ends over an opening, its push comes down on the lintel, beside floor and walls, while
 * the same wind bends it sideways.
 */

export function pressedLintels(pass: DesignPass, bracing: BracingPushes): MemberUse[] {
  const { loads, flw, wallsAbove, spec } = pass
  const uses = [...bracing].flatMap(([panel, pushes]) => {
    const key = frameKey(panel.level ?? 0, panel.wallId)
    const floorKPa = 1.2 * loads.floorG + FLOOR_IN_A_STORM * loads.floorQ
    const line = (floorKPa * (flw.get(key) ?? 0)) / 1000 + 1.2 * (wallsAbove.get(key) ?? 0)
    return (panel.params.openings ?? []).flatMap((opening, index) => {
      const lintel = framedLintel(panel, index, spec.sections)
      if (!lintel) return []
      const { x: start, w } = opening
      const sideways = sidewaysUse(pass, panel, opening, lintel)
      const holds = uprightMoment(lintel, K1_GUST, w)
      const over = pushes.filter(({ x }) => x > start && x < start + w)
      return [...groupBy(over, ({ gust }) => gust).values()].map((together) => {
        const loads = together.map(({ x, kN }) => ({ x: x - start, P: 1000 * kN }))
        return { name: openingName(panel, index), use: sideways + spanMoment(w, loads, line) / holds }
      })
    })
  })
  return uses.filter(({ use }) => use > CLEARLY)
}
