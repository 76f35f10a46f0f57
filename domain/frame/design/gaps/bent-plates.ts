import { isUnder } from '@/domain/frame/connection-context'
import type { DesignPass } from '@/domain/frame/design/design-pass'
import type { FramePanel, PlanPoint } from '@/domain/frame/frame-records'
import { caps, sectionFor, weakMoment } from '@/domain/frame/member-capacity'
import type { FrameSection } from '@/domain/joinery/frame-sections'
import { add, dot, scale, sub } from '@/domain/plans/geometry'
import { sum } from '@/domain/shared/numbers'

/**
 * Trusses and joists also stand between two studs, where only the top plate carries them. No check sizes it, so here is
 * a rough one, by which the engineer learns of the plates that are too weak. Lengths in mm, forces in N.
 */

interface PointLoad {
  x: number
  P: number
}

/** How long the load of a roof or a floor lasts, as a factor on the strength of timber. */
const IMPOSED = 0.8

/** How much of a panel's top plates its loads use, in the worst of the bays between studs; 1 is all. Lintels are checked. */
export function topPlateUse(
  { parts, params }: Pick<FramePanel, 'parts' | 'params'>,
  loads: readonly PointLoad[],
  sections?: readonly FrameSection[],
): number {
  const plates = parts.filter(({ role, label }) => role === 'plate' && label.startsWith('Top plate'))
  const [plate] = plates
  if (!plate) return 0
  const section = sectionFor(plate.material, [plate.h, plate.d], sections)
  const holds = plates.length * weakMoment(caps(section, IMPOSED, plate.w, plate.w), section)
  const studs = parts
    .filter(({ role, label }) => role === 'stud' && !/^(Jack stud|Cripple)/.test(label))
    .map(({ pos, w }) => pos[0] + w / 2)
    .sort((one, other) => one - other)
  const bays = studs.slice(1).map((to, index) => ({ from: studs[index] ?? to, to }))
  const uses = bays.map(({ from, to }) => {
    if (params.openings?.some(({ x, w }) => x + w / 2 > from && x + w / 2 < to)) return 0
    const L = to - from
    const own = loads.filter(({ x }) => x > from && x < to).map(({ x, P }) => ({ x: x - from, P }))
    const moments = own.map(({ x: at }) =>
      sum(own.map(({ x, P }) => (P * Math.min(x, at) * (L - Math.max(x, at))) / L)),
    )
    return Math.max(0, ...moments) / holds
  })
  return Math.max(0, ...uses)
}

interface Bearing {
  /** The storey of the walls that it stands on. */
  level: number
  at: PlanPoint
  P: number
}

/** Girders have packs of studs under them, and a gable's truss the wall along it. */
function trussHeels({ placements, trussTypes, loads, roof }: DesignPass): Bearing[] {
  const types = new Map(trussTypes.map((type) => [type.mark, type]))
  const kPa = 1.2 * loads.roofG[roof?.cladding ?? 'sheet'] + 1.5 * loads.roofQ
  return placements.flatMap(({ mark, role, gable, level, origin, dir, bearing }) => {
    const type = types.get(mark)
    if (!type || !roof || gable || role === 'girder' || role === 'truncated-girder' || role === 'saddle') return []
    const P = (kPa * roof.spacing * (type.span / 2 + Math.max(type.tailL, type.tailR))) / 1000
    return [
      ...(bearing.start === 'wall' ? [{ level, at: origin, P }] : []),
      ...(bearing.end === 'wall' ? [{ level, at: add(origin, scale(dir, type.span)), P }] : []),
    ]
  })
}

function joistEnds({ floors, loads, floorSpacing }: DesignPass): Bearing[] {
  const kPa = 1.2 * loads.floorG + 1.5 * loads.floorQ
  return floors
    .filter(({ role }) => role === 'floor-joist')
    .flatMap(({ level, a, b, length }) =>
      [a, b].map((at) => ({ level: level - 1, at, P: (kPa * floorSpacing * length) / 2000 })),
    )
}

/** Panels whose top plates are too weak for what stands between their studs. */
export function bentPlates(pass: DesignPass): string[] {
  const onPanel = new Map<FramePanel, PointLoad[]>()
  for (const { level, at, P } of [...trussHeels(pass), ...joistEnds(pass)]) {
    const panel = pass.panels.find((candidate) => isUnder(candidate, level + 1, at))
    if (!panel) continue
    onPanel.set(panel, [...(onPanel.get(panel) ?? []), { x: dot(sub(at, panel.origin), panel.dir), P }])
  }
  return pass.panels
    .filter((panel) => topPlateUse(panel, onPanel.get(panel) ?? [], pass.spec.sections) > 1)
    .map(({ label }) => label)
}
