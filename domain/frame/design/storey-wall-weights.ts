import type { DesignPass, WallLineWeight } from '@/domain/frame/design/design-pass'
import { PARTITION_ALLOWANCE_KNM } from '@/domain/frame/design/frame-defaults'
import { frameKey } from '@/domain/frame/frame-key'
import type { FramedWall, FrameStorey, MasonryBoundary } from '@/domain/frame/frame-records'

/** What a wall of a storey weighs; each is weighed once in a pass. */
export function weightOf(
  { wallWeights }: DesignPass,
  { index }: FrameStorey,
  { wallId }: Pick<FramedWall | MasonryBoundary, 'wallId' | 'external' | 'structure'>,
): WallLineWeight {
  const weighed = wallWeights.get(frameKey(index, wallId))
  // not built yet: the allowance for a wall of unknown height
  return weighed ?? { kPa: 0, veneerKPa: 0, detail: '', height: null, kNm: PARTITION_ALLOWANCE_KNM, veneerKNm: 0 }
}
