import { isUnder } from '@/domain/frame/connections/connection-context'
import { topPlateUse } from '@/domain/frame/design/gaps/bent-plates'
import type { MemberUse } from '@/domain/frame/design/gaps/design-gap'
import type { DesignPass } from '@/domain/frame/design/pass/design-pass'
import { isOverOpenings } from '@/domain/frame/design/roof-loads/down-the-storeys'
import { fullStuds, studHolds } from '@/domain/frame/design/roof-loads/panel-studs'
import { girderPress, heelsOnWalls } from '@/domain/frame/design/roof-loads/truss-heels'
import { DEFAULT_LIMITS } from '@/domain/frame/records/design-loads'
import type { FramePanel } from '@/domain/frame/records/frame-records'
import type { FrameSection } from '@/domain/joinery/frame-sections'
import { dot, sub } from '@/domain/plans/geometry'
import { groupBy } from '@/domain/shared/lists'
import { fixed } from '@/domain/shared/rounding'

/**
 * A girder truss carries others, and brings their load to two points. Studs stand at their usual spacing all the same:
 * it may meet one of them, or the top plate between two.
 */

/** How much a heel uses of what is under it: of the studs that it stands on, else of the top plate. `P` in N. */
export function heelUse(panel: FramePanel, x: number, P: number, sections?: readonly FrameSection[]): number {
  // Lintels are checked with their girders.
  if (panel.params.openings?.some((opening) => x > opening.x && x < opening.x + opening.w)) return 0
  const under = fullStuds(panel).filter((stud) => Math.abs(stud.x - x) <= 1.5 * stud.w)
  if (under.length === 0) return topPlateUse(panel, [{ x, P }], sections)
  const holds = studHolds(panel, DEFAULT_LIMITS.k1Imposed, sections)
  return holds === null ? 0 : P / 1000 / (under.length * holds)
}

const storeyOf = ({ level = 0 }: FramePanel): number => level

export function weakUnderGirders(pass: DesignPass): MemberUse[] {
  const { panels, loads, roof, spec } = pass
  if (!roof) return []
  const kPa = 1.2 * loads.roofG[roof.cladding] + 1.5 * loads.roofQ
  return heelsOnWalls(pass).flatMap(({ truss, type, at }) => {
    // Over an opening it comes down by the studs on both sides, and what these press on is searched for with them.
    if (!type.girder || isOverOpenings(panels, truss.level, at)) return []
    const P = girderPress(pass, type, kPa)
    // It comes down through every storey under it. Where walls meet, the one that holds it best has it.
    const under = panels.filter((panel) => storeyOf(panel) <= truss.level && isUnder(panel, storeyOf(panel) + 1, at))
    return [...groupBy(under, storeyOf).values()].flatMap((meeting) => {
      const uses = meeting.map((panel): MemberUse => {
        const x = dot(sub(at, panel.origin), panel.dir)
        return {
          name: `${truss.mark} on ${panel.label} at ${Math.round(x)}`,
          use: heelUse(panel, x, P, spec.sections),
          figures: `${fixed(P / 1000, 1)} kN`,
        }
      })
      return uses.sort((one, other) => one.use - other.use).slice(0, 1)
    })
  })
}
