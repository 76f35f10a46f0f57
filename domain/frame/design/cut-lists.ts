import type { CutPiece } from '@/domain/frame/frame-records'
import type { TakeoffGroup } from '@/domain/frame/house-frame-design'
import type { FrameSection } from '@/domain/joinery/frame-sections'

/** The cut list of each section, packed into stock lengths. */
export function takeoffGroups(_cuts: readonly CutPiece[], _sections?: readonly FrameSection[]): TakeoffGroup[] {
  return [] // not built yet
}
