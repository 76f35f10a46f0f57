import { isUnder } from '@/domain/frame/connections/connection-context'
import { pressOnPlates, topPlateUse } from '@/domain/frame/design/gaps/bent-plates'
import { CLEARLY, type MemberUse } from '@/domain/frame/design/gaps/design-gap'
import type { DesignPass } from '@/domain/frame/design/pass/design-pass'
import { distToSeg } from '@/domain/frame/design/pass/segment-distance'
import { isOverOpenings } from '@/domain/frame/design/roof-loads/down-the-storeys'
import type { PointLoad } from '@/domain/frame/design/roof-loads/moments'
import { fullStuds, studHolds } from '@/domain/frame/design/roof-loads/panel-studs'
import { girderPress, heelsOnWalls } from '@/domain/frame/design/roof-loads/truss-heels'
import { UNDER_POINT } from '@/domain/frame/design/sizing/point-loads'
import { DEFAULT_LIMITS, HALF_LIVE_FACTOR } from '@/domain/frame/records/design-loads'
import type { FramePanel, PlanPoint } from '@/domain/frame/records/frame-records'
import type { FrameSection } from '@/domain/joinery/frame-sections'
import { dot, sub } from '@/domain/plans/geometry'
import { groupBy } from '@/domain/shared/lists'
import { sum } from '@/domain/shared/numbers'
import { fixed } from '@/domain/shared/rounding'

/**
 * A girder truss carries others, and brings their load to two points, and so do beams and posts. Studs stand at their
 * usual spacing all the same: such a point may meet one of them, or the top plate between two.
 */

/**
 * How much a load uses of what is under it: of the studs that it stands on, else of the top plate, with whatever else
 * presses on that. `P` in N.
 */
function useUnder(
  panel: FramePanel,
  { x, P }: PointLoad,
  others: readonly PointLoad[],
  sections?: readonly FrameSection[],
): number {
  // Lintels are searched with all that stands on them.
  if (panel.params.openings?.some((opening) => x > opening.x && x < opening.x + opening.w)) return 0
  const under = fullStuds(panel).filter((stud) => Math.abs(stud.x - x) <= 1.5 * stud.w)
  if (under.length === 0) {
    const before = topPlateUse(panel, others, sections)
    const together = topPlateUse(panel, [{ x, P }, ...others], sections)
    // Plates that the others bend too far are named for these, unless this load bends them clearly further.
    const isNamed = before > CLEARLY && together < CLEARLY * before
    return isNamed ? topPlateUse(panel, [{ x, P }], sections) : together
  }
  const holds = studHolds(panel, DEFAULT_LIMITS.k1Imposed, sections)
  return holds === null ? 0 : P / 1000 / (under.length * holds)
}

/** Finds the wall of a storey under a point. Where several meet, the one that holds it best has it. */
function wallsUnder(pass: DesignPass): (level: number, at: PlanPoint, P: number) => MemberUse[] {
  const pressing = pressOnPlates(pass)
  return (level, at, P) => {
    const uses = pass.panels
      .filter((panel) => isUnder(panel, level + 1, at))
      .map((panel): MemberUse => {
        const x = dot(sub(at, panel.origin), panel.dir)
        return {
          name: `${panel.label} at ${Math.round(x)}`,
          use: useUnder(panel, { x, P }, pressing.get(panel) ?? [], pass.spec.sections),
          figures: `${fixed(P / 1000, 1)} kN`,
        }
      })
    return uses.sort((one, other) => one.use - other.use).slice(0, 1)
  }
}

export function weakUnderGirders(pass: DesignPass): MemberUse[] {
  const { panels, storeys, loads, roof } = pass
  if (!roof) return []
  const wallUnder = wallsUnder(pass)
  const kPa = 1.2 * loads.roofG[roof.cladding] + 1.5 * loads.roofQ
  return heelsOnWalls(pass).flatMap(({ truss, type, at }) => {
    // Over an opening it comes down by the studs on both sides, and what these press on is searched for with them.
    if (!type.girder || isOverOpenings(panels, truss.level, at)) return []
    const P = girderPress(pass, type, kPa)
    // It comes down through every storey under it.
    return storeys
      .filter(({ index }) => index <= truss.level)
      .flatMap(({ index }) => wallUnder(index, at, P))
      .map((under) => ({ ...under, name: `${truss.mark} on ${under.name}` }))
  })
}

export function weakUnderBeams(pass: DesignPass): MemberUse[] {
  const { transfers, beams, posts } = pass
  const wallUnder = wallsUnder(pass)
  // Walls that stand on joists bring their load down all along them.
  const onPoints = transfers.filter(({ at }) =>
    [...beams, ...posts].some(({ a, b }) => distToSeg(at, a, b) <= UNDER_POINT),
  )
  // Several beams may end on one place.
  return [...groupBy(onPoints, ({ key, at }) => `${key} ${at}`).values()].flatMap((together) => {
    const [first] = together
    const P = HALF_LIVE_FACTOR * 1000 * sum(together.map(({ kN }) => kN))
    return first ? wallUnder(Number.parseInt(first.key, 10), first.at, P) : []
  })
}
