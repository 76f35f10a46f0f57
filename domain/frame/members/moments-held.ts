import { PHI_B } from '@/domain/frame/members/lgs-buckling'
import { lgsMemberCapacity } from '@/domain/frame/members/lgs-capacity'
import { designStrength, flatModulus, lippedOf } from '@/domain/frame/members/lgs-section'
import { caps, weakMoment } from '@/domain/frame/members/member-capacity'
import type { FrameSection } from '@/domain/joinery/frame-sections'

/**
 * The moment that a member carries, in N·mm. `k1` is how long the load lasts, as a factor on the strength of timber. Of
 * steel other than lipped channels only a rough index is known.
 */

/** Something holds its flanges at least this often. */
const HELD = 600

export function uprightMoment(section: FrameSection, k1: number, span: number): number {
  const channel = lippedOf(section)
  if (!channel) return caps(section, k1, span, span).Mx
  const held = Math.min(span, HELD)
  const { phiMs, distortional } = lgsMemberCapacity(channel, section.grade, { ex: span, ey: held, ez: held })
  return Math.min(phiMs, distortional.bending.design)
}

/** Lying flat, or bent sideways. */
export function flatMoment(section: FrameSection, k1: number, span: number): number {
  const channel = lippedOf(section)
  if (!channel) return weakMoment(caps(section, k1, span, span), section)
  const { fy } = designStrength(section.grade, channel.t)
  return PHI_B * fy * flatModulus(channel, fy)
}
