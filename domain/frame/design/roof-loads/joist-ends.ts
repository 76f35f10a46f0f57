import { isUnder } from '@/domain/frame/connections/connection-context'
import type { DesignPass } from '@/domain/frame/design/pass/design-pass'
import type { PointLoad } from '@/domain/frame/design/roof-loads/moments'
import type { FramePanel } from '@/domain/frame/records/frame-records'
import { dot, sub } from '@/domain/plans/geometry'

/** What the ends of joists bring to each panel of the storey below, under a load on the floor in kPa. */
export function floorOnPanels({ panels, floors, floorSpacing }: DesignPass, kPa: number): Map<FramePanel, PointLoad[]> {
  const onPanels = new Map<FramePanel, PointLoad[]>()
  for (const { role, level, a, b, length } of floors) {
    if (role !== 'floor-joist') continue
    for (const end of [a, b]) {
      const panel = panels.find((candidate) => isUnder(candidate, level, end))
      if (!panel) continue
      const load = { x: dot(sub(end, panel.origin), panel.dir), P: (kPa * floorSpacing * length) / 2000 }
      onPanels.set(panel, [...(onPanels.get(panel) ?? []), load])
    }
  }
  return onPanels
}
