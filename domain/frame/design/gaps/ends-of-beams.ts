import type { DesignGap } from '@/domain/frame/design/gaps/design-gap'
import { isNear, labelOf } from '@/domain/frame/design/gaps/drawn-beams'
import type { DesignPass } from '@/domain/frame/design/pass/design-pass'
import { distToSeg } from '@/domain/frame/design/pass/segment-distance'
import { isStoreyHigh, UNDER_POINT } from '@/domain/frame/design/sizing/point-loads'
import type { FrameMember, PlanPoint } from '@/domain/frame/records/frame-records'
import { dist } from '@/domain/plans/geometry'

/** Whether there is something under the ends of beams. What also reaches the footings stands apart. */

/** Beams of several depths may meet on one post, which ends under the deepest. */
const PACKING = 300

/** Beams over the floor that count a post under it among their supports. */
const overShortPosts = (pass: DesignPass): string[] =>
  pass.storeys.flatMap((storey) => {
    const short = storey.posts.filter((post) => !isStoreyHigh(post))
    return storey.beams
      .filter(({ role, a, b }) => role !== 'floor-bearer' && short.some(({ p }) => distToSeg(p, a, b) <= UNDER_POINT))
      .flatMap(({ id }) => labelOf(pass, storey, id))
  })

/** The ends of drawn beams under which neither a post nor a wall is drawn. */
function looseBeamEnds(pass: DesignPass): string[] {
  const { storeys } = pass
  return storeys.flatMap((storey, at) =>
    storey.beams.flatMap(({ id, role, a, b }) => {
      const lines = role === 'floor-bearer' ? (storeys[at - 1]?.fp.walls ?? []) : storey.fp.walls
      const isHeld = (end: PlanPoint) =>
        storey.posts.some(({ p }) => distToSeg(end, p, p) <= UNDER_POINT) ||
        lines.some((line) => line.wallId !== `beam:${id}` && isNear(end, line, UNDER_POINT))
      return isHeld(a) && isHeld(b) ? [] : labelOf(pass, storey, id)
    }),
  )
}

/** Connections are designed where a beam meets a post. Of the beams under upper walls the design states it. */
function beamsWithoutConnection({ beams, posts }: DesignPass): string[] {
  const isOnPost = ({ level, y }: FrameMember, end: PlanPoint) =>
    posts.some(
      (post) => post.level === level && post.y + post.length >= y - PACKING && dist(end, post.a) <= UNDER_POINT,
    )
  return beams
    .filter((beam) => !beam.transfer && [beam.a, beam.b].some((end) => !isOnPost(beam, end)))
    .map(({ label }) => label)
}

export const beamGaps = (pass: DesignPass): DesignGap[] => [
  {
    matter:
      'The ends of beams count as supported, also where neither a post nor a wall is drawn under them — the engineer confirms what carries them',
    members: looseBeamEnds(pass),
  },
  {
    matter:
      'Posts that end under the floor count as supports of the beams over it, which have longer spans than they are sized for — the engineer sizes them, or posts are added',
    members: overShortPosts(pass),
  },
  {
    matter:
      'No connection and no stud pack is designed for the ends of beams that stand on no post — the engineer details them',
    members: beamsWithoutConnection(pass),
  },
]
