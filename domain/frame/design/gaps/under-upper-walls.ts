import type { DesignGap, MemberUse } from '@/domain/frame/design/gaps/design-gap'
import type { DesignPass } from '@/domain/frame/design/pass/design-pass'
import { caps } from '@/domain/frame/members/member-capacity'
import { HALF_LIVE_FACTOR } from '@/domain/frame/records/design-loads'
import type { FrameMember } from '@/domain/frame/records/frame-records'
import { sectionByKey } from '@/domain/joinery/frame-sections'
import { dist } from '@/domain/plans/geometry'
import { groupBy } from '@/domain/shared/lists'
import { sum } from '@/domain/shared/numbers'
import { fixed } from '@/domain/shared/rounding'

/** Upper walls that stand on no wall below get beams, and these may need posts. What of it shows in the rooms below. */

interface PostPlace {
  name: string
  kN: number
  /** Several beams that meet on one place have a post each. */
  posts: FrameMember[]
}

/** The places of posts on each storey, with all that stands on them. */
function postPlaces({ storeys, posts, postLoads }: DesignPass): PostPlace[] {
  return [...groupBy(postLoads, ({ level, at }) => `${level} ${at}`).values()].flatMap((together) => {
    const [first] = together
    const storey = storeys.find(({ index }) => index === first?.level)
    if (!first || !storey) return []
    // Posts under upper walls are counted to the storey of these walls.
    const isHere = ({ a, y, transfer, level }: FrameMember) =>
      dist(a, first.at) < 1 && (transfer ? y === storey.baseY : level === storey.index)
    return [
      {
        name: `${storey.name} at ${first.at.join(', ')}`,
        kN: sum(together.map(({ kN }) => kN)),
        posts: posts.filter(isHere),
      },
    ]
  })
}

/** Posts are listed with their loads, and no check sizes them. One has to do where several meet. */
export const weakPosts = (pass: DesignPass): MemberUse[] =>
  postPlaces(pass).flatMap(({ name, kN, posts: [post] }) => {
    const section = sectionByKey(post?.section, pass.spec.sections)
    if (!post || !section) return []
    const { Ncx, Ncy } = caps(section, pass.limits.k1Imposed, post.length, post.length)
    return [{ name, use: (HALF_LIVE_FACTOR * 1000 * kN) / Math.min(Ncx, Ncy) }]
  })

/** Those that fail get another section first. */
const deepBeams = ({ beams, storeys, spec }: DesignPass): string[] =>
  beams.flatMap(({ label, section, transfer, level }) => {
    const joists = storeys.find(({ index }) => index === level)?.floor?.section
    const drop = (sectionByKey(section, spec.sections)?.depth ?? 0) - (joists?.depth ?? 0)
    return transfer && !transfer.fails && joists && drop > 0 ? [`${label} (${Math.round(drop)} mm)`] : []
  })

export const roomsUnderUpperWalls = (pass: DesignPass): DesignGap[] => [
  {
    matter:
      'Posts stand in rooms, because upper walls have no wall under them — a wall or a beam goes there instead, or the engineer designs each post and what it stands on',
    members: postPlaces(pass)
      .filter(({ posts }) => posts.some(({ transfer }) => transfer))
      .map(({ name, kN }) => `${name} (${fixed(kN, 1)} kN)`),
    isForBuilder: true,
  },
  {
    matter:
      'Beams under upper walls are deeper than the floor joists and show below the ceiling — they are boxed in, or the engineer designs flush steel beams',
    members: deepBeams(pass),
    isForBuilder: true,
  },
]
