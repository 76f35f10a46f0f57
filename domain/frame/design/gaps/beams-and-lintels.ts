import { isUnder } from '@/domain/frame/connections/connection-context'
import { type DesignGap, type MemberUse, usedUp } from '@/domain/frame/design/gaps/design-gap'
import { isNear, isOnBeam, labelOf } from '@/domain/frame/design/gaps/drawn-beams'
import { framedLintel } from '@/domain/frame/design/gaps/framed-lintels'
import { lintelsUnderTrusses, momentOver } from '@/domain/frame/design/gaps/lintels-under-trusses'
import { weakTrimmers } from '@/domain/frame/design/gaps/stair-trimmers'
import { overloadedLintels } from '@/domain/frame/design/gaps/whole-loads'
import type { DesignPass } from '@/domain/frame/design/pass/design-pass'
import { distToSeg } from '@/domain/frame/design/pass/segment-distance'
import { isOverOpenings } from '@/domain/frame/design/roof-loads/down-the-storeys'
import type { PointLoad } from '@/domain/frame/design/roof-loads/moments'
import { isStoreyHigh, UNDER_POINT } from '@/domain/frame/design/sizing/point-loads'
import { checkBeam } from '@/domain/frame/members/beam-check'
import { frameKey } from '@/domain/frame/records/frame-key'
import type { FrameMember, FramePanel, PlanPoint } from '@/domain/frame/records/frame-records'
import { dist, dot, sub } from '@/domain/plans/geometry'

/** What the checks of beams and lintels leave out. What also reaches the footings stands apart. */

/** Beams of several depths may meet on one post, which ends under the deepest. */
const PACKING = 300

/** What beams, posts and, storeys higher, girder trusses bring to a wall from above, by places along it: G and Q in N. */
function pointLoadsOn({ panels, transfers, girders }: DesignPass, panel: FramePanel): PointLoad[] {
  const { level = 0, wallId, origin, dir } = panel
  // Those over an upper opening come down by the studs beside it.
  const above = girders.filter(({ key, p }) => {
    const storey = Number.parseInt(key, 10)
    return !isOnBeam(key) && storey > level && isUnder(panel, level + 1, p) && !isOverOpenings(panels, storey, p)
  })
  return [
    ...transfers.filter(({ key }) => key === frameKey(level, wallId)).map(({ at, kN }) => ({ at, kN })),
    ...above.map(({ p, kN }) => ({ at: p, kN })),
  ].map(({ at, kN }) => ({ x: dot(sub(at, origin), dir), P: 1000 * kN }))
}

/** No lintel's check knows of such loads. */
function lintelsUnderPoints(pass: DesignPass): MemberUse[] {
  const { panels, checks, spec, limits } = pass
  const evenly = new Map(overloadedLintels(pass).map(({ name, use }) => [name, use]))
  const checked = new Map(checks.map(({ id, ratio }) => [id, ratio]))
  return panels.flatMap((panel) => {
    const points = pointLoadsOn(pass, panel)
    return (panel.params.openings ?? []).flatMap((opening, index): MemberUse[] => {
      const moment = momentOver(opening, points)
      if (moment === 0) return []
      const name = `${panel.label} opening ${index + 1}`
      const lintel = framedLintel(panel, index, spec.sections)
      if (!lintel) return [{ name, use: Number.POSITIVE_INFINITY, figures: 'no lintel' }]
      // The even load that bends it as much, beside the one that is there.
      const load = { g: 0, q: (8 * moment) / opening.w ** 2 }
      const even = evenly.get(name) ?? checked.get(`lintel:${panel.label}:${index + 1}`) ?? 0
      return [{ name, use: even + checkBeam(lintel, opening.w, load, limits).ratio }]
    })
  })
}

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
      'Lintels are sized without the beams, the posts and the girder trusses of upper storeys that bear on the wall over them, and with these they look too weak — the engineer sizes them',
    members: usedUp(lintelsUnderPoints(pass)),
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
