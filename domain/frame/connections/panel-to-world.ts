import type { FramePanel } from '@/domain/frame/records/frame-records'

type Triple = [number, number, number]

/**
 * Turns a place in a panel into one in the building: [plan x, height, plan y]. z is 0 at the frame's face B and its
 * depth at face A. A part's own `pos` counts from the outside of the linings on face B: take their thickness off first.
 */
export function panelToWorld(
  { origin, dir, faceA, depth, baseY }: Pick<FramePanel, 'origin' | 'dir' | 'faceA' | 'depth' | 'baseY'>,
  [x, y, z]: Readonly<Triple>,
): Triple {
  const across = z - depth / 2
  return [origin[0] + dir[0] * x + faceA[0] * across, baseY + y, origin[1] + dir[1] * x + faceA[1] * across]
}
