import type { DesignPass } from '@/domain/frame/design/design-pass'
import { nearestLine } from '@/domain/frame/design/floor-framing'
import { standingLines } from '@/domain/frame/design/storeys'
import { frameKey } from '@/domain/frame/frame-key'
import type { FrameStorey, PlanPoint } from '@/domain/frame/frame-records'
import { roundTo } from '@/domain/shared/rounding'

/** What stands no farther from a point on the plan counts as under it. */
export const UNDER_POINT = 150

export const wholePoint = ([x, y]: PlanPoint): PlanPoint => [roundTo(x, 0), roundTo(y, 0)]

/** Any wall, loadbearing or not. */
export const wallUnder = ({ walls }: FrameStorey, point: PlanPoint): string | null =>
  nearestLine(standingLines(walls), point, UNDER_POINT)

/**
 * Hands a load at a point to the wall under it, and on through the walls below that one, so that it reaches the footings:
 * these read the lowest storey's entries only. It ends where no wall stands under it. `at` is the place among the framed
 * storeys of the first wall that could take it.
 */
export function bringDown(pass: DesignPass, at: number, point: PlanPoint, load: number, what: string): void {
  const kN = roundTo(load, 1)
  if (kN === 0) return
  for (const storey of pass.storeys.slice(0, at + 1).reverse()) {
    const wallId = wallUnder(storey, point)
    if (!wallId) return
    const key = frameKey(storey.index, wallId)
    pass.transfers.push({ key, at: wholePoint(point), kN, label: `${what} on ${wallId}` })
  }
}
