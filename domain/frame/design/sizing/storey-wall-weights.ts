import type { DesignPass, WallLineWeight } from '@/domain/frame/design/pass/design-pass'
import { PARTITION_ALLOWANCE_KNM } from '@/domain/frame/design/pass/frame-defaults'
import { wallMakeUpWeight } from '@/domain/frame/footing-loads/wall-weight'
import { frameKey } from '@/domain/frame/records/frame-key'
import type { FramedWall, FrameStorey, MasonryBoundary } from '@/domain/frame/records/frame-records'

/** What a wall of a storey weighs; each is weighed once in a pass. */
export function weightOf(
  { wallWeights, spec }: Pick<DesignPass, 'wallWeights' | 'spec'>,
  { index, plan, walls }: FrameStorey,
  { wallId, external, structure }: Pick<FramedWall | MasonryBoundary, 'wallId' | 'external' | 'structure'>,
): WallLineWeight {
  const key = frameKey(index, wallId)
  const weighed = wallWeights.get(key)
  if (weighed) return weighed

  const panels = walls.panels.filter((panel) => panel.wallId === wallId)
  const drawn = plan.walls.find(({ id }) => id === wallId)?.h || plan.level.ceilingH || null
  const height = panels.length > 0 ? Math.max(...panels.map((panel) => panel.height)) : drawn
  const { construction, cladding } = structure
  const makeUp = wallMakeUpWeight(panels, { external, construction, cladding, sections: spec.sections })
  const { kPa, veneerKPa, detail } = makeUp
  const weight: WallLineWeight = {
    kPa,
    veneerKPa,
    detail,
    height,
    kNm: height === null ? PARTITION_ALLOWANCE_KNM : (kPa * height) / 1000,
    veneerKNm: height === null ? 0 : (veneerKPa * height) / 1000,
  }
  wallWeights.set(key, weight)
  return weight
}
