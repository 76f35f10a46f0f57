import type { MemberUse } from '@/domain/frame/design/gaps/design-gap'
import type { DesignPass } from '@/domain/frame/design/pass/design-pass'
import { floorLimits } from '@/domain/frame/design/pass/section-ladders'
import { distToSeg } from '@/domain/frame/design/pass/segment-distance'
import { type PointLoad, spanMoment } from '@/domain/frame/design/roof-loads/moments'
import { checkBeam } from '@/domain/frame/members/beam-check'
import type { FrameMember } from '@/domain/frame/records/frame-records'
import { sectionByKey } from '@/domain/joinery/frame-sections'
import { dist } from '@/domain/plans/geometry'
import { sum } from '@/domain/shared/numbers'

/**
 * Around a stair or a void, headers carry the ends of the joists that were cut, and the doubled joists beside it carry
 * the headers. All are of the floor's section, which is checked for the joists alone.
 */

const TOUCH = 2

/** What a floor of 1 kPa brings to a member, in N. */
const perKPa = (width: number, length: number): number => (width * length) / 1000

/** The loads of cut joists that end on a header. */
function joistsOn(header: FrameMember, joists: readonly FrameMember[], spacing: number): PointLoad[] {
  return joists.flatMap(({ level, a, b }) => {
    const end = [a, b].find((point) => distToSeg(point, header.a, header.b) <= TOUCH)
    if (level !== header.level || !end) return []
    const x = dist(header.a, end)
    return x > TOUCH && x < dist(header.a, header.b) - TOUCH ? [{ x, P: perKPa(spacing, dist(a, b) / 2) }] : []
  })
}

/** What a header brings to the joists beside the opening, where it ends on one of them. */
function headersOn(
  trimmer: FrameMember,
  headers: readonly FrameMember[],
  loads: ReadonlyMap<FrameMember, PointLoad[]>,
) {
  return headers.flatMap((header) => {
    const end = [header.a, header.b].find((point) => distToSeg(point, trimmer.a, trimmer.b) <= TOUCH)
    if (header.level !== trimmer.level || !end) return []
    const length = dist(header.a, header.b)
    const share = sum(
      (loads.get(header) ?? []).map(({ x, P }) => (P * Math.abs(x - (end === header.a ? length : 0))) / length),
    )
    return [{ x: dist(trimmer.a, end), P: share }]
  })
}

export function weakTrimmers({ floors, floorSpacing, spec, loads, limits }: DesignPass): MemberUse[] {
  const joists = floors.filter(({ role }) => role === 'floor-joist')
  const headers = floors.filter(({ id }) => id.startsWith('header:'))
  const onHeaders = new Map(headers.map((header) => [header, joistsOn(header, joists, floorSpacing)]))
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
    ...headers.flatMap((header) =>
      shareUsed(header, spanMoment(dist(header.a, header.b), onHeaders.get(header) ?? []), 1),
    ),
    ...floors
      .filter(({ id }) => id.startsWith('trimmer:'))
      .flatMap((trimmer) => {
        const moment = spanMoment(
          dist(trimmer.a, trimmer.b),
          headersOn(trimmer, headers, onHeaders),
          floorSpacing / 1000,
        )
        return shareUsed(trimmer, moment, 2) // it and the joist beside it
      }),
  ]
}
