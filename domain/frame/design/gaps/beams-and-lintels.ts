import { isUnder } from '@/domain/frame/connections/connection-context'
import { type DesignGap, usedUp } from '@/domain/frame/design/gaps/design-gap'
import { isNear, labelOf } from '@/domain/frame/design/gaps/drawn-beams'
import { lintelsUnderTrusses } from '@/domain/frame/design/gaps/lintels-under-trusses'
import { weakTrimmers } from '@/domain/frame/design/gaps/stair-trimmers'
import { overloadedLintels } from '@/domain/frame/design/gaps/whole-loads'
import type { DesignPass } from '@/domain/frame/design/pass/design-pass'
import { distToSeg } from '@/domain/frame/design/pass/segment-distance'
import { isOverOpenings } from '@/domain/frame/design/roof-loads/down-the-storeys'
import { isStoreyHigh, UNDER_POINT } from '@/domain/frame/design/sizing/point-loads'
import { frameKey } from '@/domain/frame/records/frame-key'
import type { FrameMember, FramePanel, PlanPoint } from '@/domain/frame/records/frame-records'
import type { FrameOpening } from '@/domain/joinery/model/build-model'
import { dist, dot, sub } from '@/domain/plans/geometry'

/** What the checks of beams and lintels leave out. What also reaches the footings stands apart. */

/** A load this far past the side of an opening still bears over it. */
const BESIDE_OPENING = 50
/** Beams of several depths may meet on one post, which ends under the deepest. */
const PACKING = 300

const isOnBeam = (key: string): boolean => key.includes('/beam:')

const openingNames = (panel: FramePanel): string[] =>
  panel.openingIds.map((_, index) => `${panel.label} opening ${index + 1}`)

/** Openings over which a beam, a post or, storeys higher, a girder truss stands: no lintel's check knows of it. */
const underPointLoads = ({ panels, transfers, girders }: DesignPass): string[] =>
  panels.flatMap((panel) => {
    const { level = 0, wallId, origin, dir } = panel
    // Those over an upper opening come down by the studs beside it.
    const above = girders.filter(({ key, p }) => {
      const storey = Number.parseInt(key, 10)
      return !isOnBeam(key) && storey > level && isUnder(panel, level + 1, p) && !isOverOpenings(panels, storey, p)
    })
    const places = [
      ...transfers.filter(({ key }) => key === frameKey(level, wallId)).map(({ at }) => at),
      ...above.map(({ p }) => p),
    ].map((point) => dot(sub(point, origin), dir))
    const isLoaded = ({ x, w }: FrameOpening) =>
      places.some((place) => place > x - BESIDE_OPENING && place < x + w + BESIDE_OPENING)
    const openings = panel.params.openings ?? []
    return openingNames(panel).filter((_, index) => openings[index] && isLoaded(openings[index]))
  })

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
      'Joists are checked, but not the headers and the doubled joists around stairs and voids, and these look too weak — the engineer sizes them',
    members: usedUp(weakTrimmers(pass)),
  },
  {
    matter:
      'Lintels are checked for an even load, but a truss stands over the middle of these and bends them more — the engineer sizes them, or the truss is moved aside',
    members: usedUp(lintelsUnderTrusses(pass)),
  },
  {
    matter:
      'Lintels are checked without the walls that stand over them, with the floor on one side of the wall, and under a girder truss for one live load at a time; with all of it these look too weak — the engineer sizes them',
    members: usedUp(overloadedLintels(pass)),
  },
  {
    matter:
      'Lintels are sized without the beams, the posts and the girder trusses of upper storeys that bear on the wall over them — the engineer checks them',
    members: underPointLoads(pass),
  },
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
