import { type DesignPass, raise } from '@/domain/frame/design/pass/design-pass'
import { nearestWall } from '@/domain/frame/design/sizing/floor-framing'
import { frameKey } from '@/domain/frame/records/frame-key'
import { add, scale } from '@/domain/plans/geometry'

const UNDER_HEEL = 150

/** What each wall and beam carries of the roof, by the truss heels on it. The eaves hang on the heel beside them. */
export function roofLoadWidths({ placements, trussTypes, storeys, rlw, girders }: DesignPass): void {
  const types = new Map(trussTypes.map((type) => [type.mark, type]))
  const byLevel = new Map(storeys.map((storey) => [storey.index, storey]))
  for (const { mark, origin, dir, level, bearing } of placements) {
    const type = types.get(mark)
    const storey = byLevel.get(level ?? 0)
    if (!type || !bearing || !storey) continue
    const heels = [
      { on: bearing.start, p: origin, width: type.span / 2 + type.tailL },
      { on: bearing.end, p: add(origin, scale(dir, type.span)), width: type.span / 2 + type.tailR },
    ]
    for (const { on, p, width } of heels) {
      const wall = on === 'wall' ? nearestWall(storey, p, UNDER_HEEL) : null
      if (!wall) continue
      const key = frameKey(storey.index, wall)
      raise(rlw, key, width)
      if (type.girder) girders.push({ key, p, kN: type.girder.loadKN / 2 })
    }
  }
}
