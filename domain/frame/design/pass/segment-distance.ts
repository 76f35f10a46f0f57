type Point = readonly [number, number]

/** The distance from a point to the nearest point of a stretch of line. */
export function distToSeg(point: Point, a: Point, b: Point): number {
  const [dx, dy] = [b[0] - a[0], b[1] - a[1]]
  const squared = dx * dx + dy * dy
  const along = squared < 1e-9 ? 0 : ((point[0] - a[0]) * dx + (point[1] - a[1]) * dy) / squared
  const t = Math.min(1, Math.max(0, along))
  return Math.hypot(point[0] - a[0] - t * dx, point[1] - a[1] - t * dy)
}
