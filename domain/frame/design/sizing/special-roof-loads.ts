import type { DesignPass } from '@/domain/frame/design/pass/design-pass'
import type { PlanPoint } from '@/domain/frame/records/frame-records'
import { cross, dot, sub } from '@/domain/plans/geometry'

const USUAL_SPACING = 900

/** The marks of the trusses under a point, one for each truss. */
function trussesUnder({ placements, trussTypes, roof }: DesignPass, point: PlanPoint): string[] {
  const types = new Map(trussTypes.map((type) => [type.mark, type]))
  const reach = roof?.spacing ?? USUAL_SPACING
  return placements
    .filter(({ mark, origin, dir }) => {
      const type = types.get(mark)
      if (!type) return false
      const from = sub(point, origin)
      const along = dot(from, dir)
      return along >= -type.tailL && along <= type.span + type.tailR && Math.abs(cross(dir, from)) <= reach
    })
    .map(({ mark }) => mark)
}

/** Names what stands on the roof, and the trusses under it. */
export function specialRoofLoads(pass: DesignPass): void {
  for (const { label, kind, kg, at } of pass.spec.specialLoads ?? []) {
    const marks = at ? trussesUnder(pass, at) : []
    const over = marks.length > 0 ? ` over truss${marks.length > 1 ? 'es' : ''} ${[...new Set(marks)].join(', ')}` : ''
    pass.warnings.push(
      `Special roof load: ${label || kind} ${kg} kg${over} — declared to the truss designer; those trusses are special design.`,
    )
  }
}
