import type { DesignPass } from '@/domain/frame/design/pass/design-pass'
import { distToSeg } from '@/domain/frame/design/pass/segment-distance'
import type { PointLoad } from '@/domain/frame/design/roof-loads/moments'
import type { FrameMember } from '@/domain/frame/records/frame-records'
import { dist } from '@/domain/plans/geometry'
import { sum } from '@/domain/shared/numbers'

/**
 * Around a stair or a void, headers carry the ends of the joists that were cut, and the doubled joists beside it carry
 * the headers. Loads are N for each kPa on the floor, at places along the member.
 */

const TOUCH = 2

/** The loads of cut joists that end on a header. */
function joistsOn(header: FrameMember, joists: readonly FrameMember[], spacing: number): PointLoad[] {
  return joists.flatMap(({ level, a, b }) => {
    const end = [a, b].find((point) => distToSeg(point, header.a, header.b) <= TOUCH)
    if (level !== header.level || !end) return []
    const x = dist(header.a, end)
    const P = (spacing * dist(a, b)) / 2000
    return x > TOUCH && x < dist(header.a, header.b) - TOUCH ? [{ x, P }] : []
  })
}

export function loadsOnHeaders({ floors, floorSpacing }: DesignPass): Map<FrameMember, PointLoad[]> {
  const joists = floors.filter(({ role }) => role === 'floor-joist')
  const headers = floors.filter(({ id }) => id.startsWith('header:'))
  return new Map(headers.map((header) => [header, joistsOn(header, joists, floorSpacing)]))
}

/** What the headers bring to the joists beside the opening, where they end on one of them. */
export function loadsOnTrimmers(pass: DesignPass): Map<FrameMember, PointLoad[]> {
  const headers = [...loadsOnHeaders(pass)]
  const headersOn = (trimmer: FrameMember) =>
    headers.flatMap(([{ level, a, b }, loads]) => {
      const end = [a, b].find((point) => distToSeg(point, trimmer.a, trimmer.b) <= TOUCH)
      if (level !== trimmer.level || !end) return []
      const length = dist(a, b)
      const share = sum(loads.map(({ x, P }) => (P * Math.abs(x - (end === a ? length : 0))) / length))
      return [{ x: dist(trimmer.a, end), P: share }]
    })
  const trimmers = pass.floors.filter(({ id }) => id.startsWith('trimmer:'))
  return new Map(trimmers.map((trimmer) => [trimmer, headersOn(trimmer)]))
}
