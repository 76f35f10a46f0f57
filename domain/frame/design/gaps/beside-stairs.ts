import { type DesignGap, lookTooWeak, type MemberUse } from '@/domain/frame/design/gaps/design-gap'
import type { DesignPass } from '@/domain/frame/design/pass/design-pass'
import { standsOn } from '@/domain/frame/design/sizing/stacked-loads'
import { sectionFor } from '@/domain/frame/members/member-capacity'
import { uprightMoment } from '@/domain/frame/members/moments-held'
import { K1_GUST } from '@/domain/frame/records/design-loads'
import type { FramedWall, FramePart, FrameStorey } from '@/domain/frame/records/frame-records'
import { isTopPlate, wallMemberOf } from '@/domain/joinery/model/frames/wall-members'
import { dist, dot, norm, sub } from '@/domain/plans/geometry'
import type { PlanVoid } from '@/domain/plans/plan-record'
import { sum } from '@/domain/shared/numbers'

/**
 * A floor holds the outer walls upright in the wind. Where a stair or a void lies beside one, none does: there the plates
 * under and over the floor hold the wall alone, from one end of the opening to the other.
 */

/** A narrower strip of floor between the wall and the opening holds nothing. */
const NARROW = 300
/** Studs keep plates from buckling. */
const HELD = 600

/** How long an opening lies beside a wall. */
function lengthBeside({ seg, outward, wallType }: FramedWall, { rect }: PlanVoid): number {
  const { x0, x1, y0, y1 } = rect
  const corners = [
    [x0, y0],
    [x0, y1],
    [x1, y0],
    [x1, y1],
  ].map(([x = 0, y = 0]) => sub([x, y], seg.a))
  const along = norm(sub(seg.b, seg.a))
  const [, nearSide = 0] = corners.map((corner) => dot(corner, outward)).sort((one, other) => other - one)
  if (Math.abs(nearSide) > wallType.t / 2 + NARROW) return 0
  const places = corners.map((corner) => dot(corner, along))
  return Math.max(0, Math.min(dist(seg.a, seg.b), Math.max(...places)) - Math.max(0, Math.min(...places)))
}

/** How much the wind uses of the plates beside a stair or a void. They may be joined at its ends. */
function platesBesideStairs({ storeys, panels, wind, spec }: DesignPass): MemberUse[] {
  const framesOf = ({ index }: FrameStorey, { wallId }: FramedWall) =>
    panels.filter((panel) => panel.level === index && panel.wallId === wallId)
  const strengthOf = (plates: readonly FramePart[]): number =>
    sum(plates.map(({ material, h, d }) => uprightMoment(sectionFor(material, [h, d], spec.sections), K1_GUST, HELD)))

  return storeys.slice(1).flatMap((upper, at) => {
    const lower = storeys[at]
    if (!lower) return []
    return lower.walls.walls.flatMap((wall) => {
      const above = upper.walls.walls.find(({ seg }) => standsOn(seg, wall.seg))
      const [under] = framesOf(lower, wall)
      const [over] = above ? framesOf(upper, above) : []
      if (!wall.external || !under || !over) return []
      const strength =
        strengthOf(under.parts.filter(isTopPlate)) +
        strengthOf(over.parts.filter((part) => wallMemberOf(part) === 'bottom-plate'))
      if (strength === 0) return []
      // kPa over mm are N/m.
      const line = (wind.wallU * (under.height + over.height)) / 2 / 1000
      return upper.voids.map((opening) => ({
        name: `${lower.prefix}${wall.wallId} at ${opening.kind} ${opening.id}`,
        use: (line * lengthBeside(wall, opening) ** 2) / 8 / strength,
      }))
    })
  })
}

export const wallsBesideStairs = (pass: DesignPass): DesignGap =>
  lookTooWeak(
    'plates',
    'No floor holds outer walls beside a stair or a void, and here their plates look too weak for the wind — the engineer sizes them, or a beam goes along the wall',
    platesBesideStairs(pass),
  )
