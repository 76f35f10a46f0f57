import { PHI_B } from '@/domain/frame/members/lgs-buckling'
import { lgsMemberCapacity } from '@/domain/frame/members/lgs-capacity'
import { designStrength, flatModulus, lippedOf } from '@/domain/frame/members/lgs-section'
import { caps, weakMoment } from '@/domain/frame/members/member-capacity'
import type { FrameSection } from '@/domain/joinery/frame-sections'

/**
 * The moment that a member carries, in N·mm. `k1` is how long the load lasts, as a factor on the strength of timber. Of
 * steel other than lipped channels only a rough index is known.
 */

/** What stands on a member or is fixed to it holds the flange that is pressed at least this often. */
const HELD = 600

/** `free` is how far the pressed flange runs without anything that holds it sideways. */
export function uprightMoment(section: FrameSection, k1: number, span: number, free = Math.min(span, HELD)): number {
  const channel = lippedOf(section)
  if (!channel) return caps(section, k1, span, span).Mx
  return lgsMemberCapacity(channel, section.grade, { ex: span, ey: free, ez: free }).phiMb
}

/** Lying flat, as plates do: studs hold the lips wherever these are pressed. */
export function flatMoment(section: FrameSection, k1: number, span: number): number {
  const channel = lippedOf(section)
  if (!channel) {
    const upright = caps(section, k1, span, span)
    // The index takes tubes as solid.
    return Math.min(upright.Mx, weakMoment(upright, section))
  }
  const { fy } = designStrength(section.grade, channel.t)
  return PHI_B * fy * flatModulus(channel, fy)
}

/** A channel's flanges turn about its web where nothing holds the pressed lips. Those for walls then keep 81 to 88 %. */
const WITH_FREE_LIPS = 0.85

/** Bent sideways over an opening. */
export const sidewaysMoment = (section: FrameSection, k1: number, span: number): number =>
  flatMoment(section, k1, span) * (lippedOf(section) ? WITH_FREE_LIPS : 1)
