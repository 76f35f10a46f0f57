import type { MemberUse } from '@/domain/frame/design/gaps/design-gap'
import type { DesignPass } from '@/domain/frame/design/pass/design-pass'
import { caps } from '@/domain/frame/members/member-capacity'
import { HALF_LIVE_FACTOR } from '@/domain/frame/records/design-loads'
import { sectionByKey } from '@/domain/joinery/frame-sections'
import { dist } from '@/domain/plans/geometry'
import { groupBy } from '@/domain/shared/lists'
import { sum } from '@/domain/shared/numbers'

/** Posts are listed with their loads, and no check sizes them. One has to do where several meet. */
export const weakPosts = ({ storeys, posts, postLoads, spec, limits }: DesignPass): MemberUse[] =>
  [...groupBy(postLoads, ({ level, at }) => `${level} ${at}`).values()].flatMap((together) => {
    const [first] = together
    const storey = storeys.find(({ index }) => index === first?.level)
    // Posts under upper walls are counted to the storey of these walls.
    const post = posts.find(
      ({ a, y, transfer, level }) =>
        first && dist(a, first.at) < 1 && (transfer ? y === storey?.baseY : level === first.level),
    )
    const section = sectionByKey(post?.section, spec.sections)
    if (!first || !storey || !post || !section) return []
    const { Ncx, Ncy } = caps(section, limits.k1Imposed, post.length, post.length)
    const kN = sum(together.map((load) => load.kN))
    return [
      { name: `${storey.name} at ${first.at.join(', ')}`, use: (HALF_LIVE_FACTOR * 1000 * kN) / Math.min(Ncx, Ncy) },
    ]
  })
