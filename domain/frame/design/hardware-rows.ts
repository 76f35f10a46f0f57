import type { CavityUnit, FrameHardwareRow, FrameMember, FramePanel } from '@/domain/frame/frame-records'
import type { BracingDesign, FrameSpec, TieDownDesign } from '@/domain/frame/house-frame-design'

export interface HardwareInput {
  tieDown: TieDownDesign
  bracing: Pick<BracingDesign, 'elements'>
  panels: readonly FramePanel[]
  floors: readonly FrameMember[]
  spec: FrameSpec
  floorSpacing: number
  cavityUnits: readonly CavityUnit[]
}

/** What the frame needs besides its members. */
export function hardwareRows(_frame: HardwareInput): FrameHardwareRow[] {
  return [] // not built yet
}
