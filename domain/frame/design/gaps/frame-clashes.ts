import type { FramePanel, PlanPoint } from '@/domain/frame/records/frame-records'
import { add, dot, scale, sub } from '@/domain/plans/geometry'

/** Lengths are rounded, and a frame gives way to another by a little. */
const TOUCH = 5

interface Footprint {
  panel: FramePanel
  middle: PlanPoint
}

/** Half of a panel's extent in a direction. */
const reach = ({ dir, faceA, length, depth }: FramePanel, towards: PlanPoint): number =>
  (length * Math.abs(dot(dir, towards)) + depth * Math.abs(dot(faceA, towards))) / 2

/** How far two frames stand in each other; 0 or less when they are apart. */
function overlap(one: Footprint, other: Footprint): number {
  const between = sub(other.middle, one.middle)
  const axes = [one.panel.dir, one.panel.faceA, other.panel.dir, other.panel.faceA]
  return Math.min(
    ...axes.map((axis) => reach(one.panel, axis) + reach(other.panel, axis) - Math.abs(dot(between, axis))),
  )
}

/**
 * Panels that can't both stand where they were drawn. A frame is cut at the face of the first wall that runs through
 * the node: where that one goes on on another line, as a thick outer wall does into a thin inner one, or the frames
 * meet at an angle, it is too long.
 */
export function frameClashes(panels: readonly FramePanel[]): string[] {
  const footprints = panels.map((panel): Footprint => {
    return { panel, middle: add(panel.origin, scale(panel.dir, panel.length / 2)) }
  })
  return footprints.flatMap((one, index) =>
    footprints.slice(index + 1).flatMap((other) => {
      if (one.panel.level !== other.panel.level) return []
      const by = overlap(one, other)
      return by > TOUCH ? [`${one.panel.label} and ${other.panel.label} by ${Math.round(by)}`] : []
    }),
  )
}
