import type { HouseFrameDesign, PlanCheck } from '@/domain/frame/house-frame-design'
import type { FloorPlan } from '@/domain/plans/plan-record'

/** The plan as whoever details the frame would look at it. `plans` are those of the framed storeys, the lowest first. */
export function planFramingChecks(_design: HouseFrameDesign, _plans: readonly FloorPlan[]): PlanCheck[] {
  return [] // not built yet
}
