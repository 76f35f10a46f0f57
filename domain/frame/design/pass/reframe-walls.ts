import type { DesignPass } from '@/domain/frame/design/pass/design-pass'
import { panelKg } from '@/domain/frame/design/pass/member-weights'
import { storeyWarnings } from '@/domain/frame/design/pass/storeys'
import { frameWalls } from '@/domain/frame/design/walls/frame-walls'
import { wallMakeUpWeight } from '@/domain/frame/footing-loads/wall-weight'
import { frameKey } from '@/domain/frame/records/frame-key'
import type { FramePanel, FrameStorey, WallFraming } from '@/domain/frame/records/frame-records'
import { sectionByKey } from '@/domain/joinery/frame-sections'
import { roundTo } from '@/domain/shared/rounding'

const MEMBER_BREADTH = 45
/** A lintel may be this far off the place that its opening gives it. */
const SAME_PLACE = 2

/** The walls with the lintels and studs that were chosen; as they are when nothing differs. */
function framedAgain(pass: DesignPass, { index, plan, prefix, baseY, walls, ...set }: FrameStorey): WallFraming {
  const { lintelUpsizes, studUpsizes, wallSettings, assemblies, spec } = pass
  const isHere = (key: string) => key.startsWith(frameKey(index, ''))
  if (![...lintelUpsizes.keys(), ...studUpsizes.keys()].some(isHere)) return walls
  const byWall = { ...set.byWall }
  for (const { id } of plan.walls) {
    const studs = studUpsizes.get(frameKey(index, id))
    if (studs) byWall[id] = { ...(Object.hasOwn(byWall, id) ? byWall[id] : {}), ...studs }
  }
  return frameWalls(plan, {
    ...wallSettings,
    material: spec.material,
    assemblies,
    byWall,
    wallTypeByWall: set.wallTypeByWall,
    externalByWall: set.externalByWall,
    labelPrefix: prefix,
    baseY,
    lintelFor: (openingId) => lintelUpsizes.get(frameKey(index, openingId)),
  })
}

/** Lintels that are deeper than the room over their opening: they are made as deep as fits. */
function shallowLintels({ spec }: DesignPass, { label, params, parts }: FramePanel): string[] {
  const breadth = sectionByKey(params.member, spec.sections)?.breadth ?? MEMBER_BREADTH
  return (params.openings ?? []).flatMap(({ x, lintel }) => {
    const section = lintel ? sectionByKey(lintel, spec.sections) : null
    const part = parts.find(({ role, pos }) => role === 'lintel' && Math.abs(pos[0] - (x - breadth)) <= SAME_PLACE)
    if (!section || !part || part.h + 1 >= section.depth) return []
    return `${label}: the ${section.label} lintel needs ${Math.round(section.depth)}mm but only ${Math.round(part.h)}mm fits between the opening head and the top plate — lower the head or raise the frame.`
  })
}

function selfWeight({ spec }: DesignPass, { walls }: WallFraming, panel: FramePanel): number {
  const structure = walls.find(({ wallId }) => wallId === panel.wallId)?.structure
  const { kPa } = wallMakeUpWeight([panel], {
    external: panel.external,
    construction: structure?.construction,
    cladding: structure?.cladding,
    sections: spec.sections,
  })
  return roundTo(kPa, 3)
}

/** Frames the walls again with the lintels and studs that were chosen, and gathers the final panels. */
export function reframeStage(pass: DesignPass): void {
  for (const storey of pass.storeys) {
    storey.walls = framedAgain(pass, storey)
    pass.warnings.push(...storeyWarnings(pass, storey, storey.walls))
    for (const panel of storey.walls.panels) {
      const kg = panelKg(panel, pass.spec.sections)
      const selfKPa = selfWeight(pass, storey.walls, panel)
      pass.panels.push(Object.assign(panel, { baseY: storey.baseY, level: storey.index, kg, selfKPa }))
      pass.warnings.push(...shallowLintels(pass, panel))
    }
  }
}
