import type { MemberUse } from '@/domain/frame/design/gaps/design-gap'
import type { DesignPass } from '@/domain/frame/design/pass/design-pass'
import { floorLimits } from '@/domain/frame/design/pass/section-ladders'
import { spanMoment } from '@/domain/frame/design/roof-loads/moments'
import { loadsOnHeaders, loadsOnTrimmers } from '@/domain/frame/design/roof-loads/stair-openings'
import { checkBeam } from '@/domain/frame/members/beam-check'
import type { FrameMember } from '@/domain/frame/records/frame-records'
import { sectionByKey } from '@/domain/joinery/frame-sections'
import { dist } from '@/domain/plans/geometry'

/** Headers and doubled joists around a stair are of the floor's section, which is checked for the joists alone. */

export function weakTrimmers(pass: DesignPass): MemberUse[] {
  const { floorSpacing, spec, loads, limits } = pass
  /** `members` side by side share the load. */
  const shareUsed = (
    { label, section: key, a, b }: FrameMember,
    momentPerKPa: number,
    members: number,
  ): MemberUse[] => {
    const section = sectionByKey(key, spec.sections)
    const span = dist(a, b)
    if (!section || !(span > 0) || momentPerKPa === 0) return []
    // The even load that bends it as much.
    const line = (8 * momentPerKPa) / span ** 2 / members
    const load = { g: loads.floorG * line, q: loads.floorQ * line, P: loads.floorQPoint / members }
    return [{ name: label, use: checkBeam(section, span, load, floorLimits(limits)).ratio }]
  }
  return [
    ...[...loadsOnHeaders(pass)].flatMap(([header, joists]) =>
      shareUsed(header, spanMoment(dist(header.a, header.b), joists), 1),
    ),
    ...[...loadsOnTrimmers(pass)].flatMap(([trimmer, headers]) => {
      const moment = spanMoment(dist(trimmer.a, trimmer.b), headers, floorSpacing / 1000)
      return shareUsed(trimmer, moment, 2) // it and the joist beside it
    }),
  ]
}
