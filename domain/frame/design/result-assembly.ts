import { takeoffGroups } from '@/domain/frame/design/cut-lists'
import type { DesignPass } from '@/domain/frame/design/design-pass'
import { empty } from '@/domain/frame/design/empty-design'
import { hardwareRows } from '@/domain/frame/design/hardware-rows'
import { memberWeights } from '@/domain/frame/design/member-weights'
import { planFramingChecks } from '@/domain/frame/design/plan-framing-checks'
import type { HouseFrameDesign } from '@/domain/frame/house-frame-design'

/** The design as its callers get it. Not built yet: so far only what the stages left, without anything derived from it. */
export function assembleResult(pass: DesignPass): HouseFrameDesign {
  const { spec, storeys, panels, floors, bracing, floorSpacing } = pass
  const nothing = empty(spec, pass.wind, pass.warnings)
  const tieDown = pass.tieDown ?? nothing.tieDown
  const cavityUnits = storeys.flatMap(({ walls }) => walls.cavityUnits)
  const design: HouseFrameDesign = {
    ...nothing,
    levels: storeys.map(({ index, name, baseY, fp, floorDepth }) => ({
      index,
      name,
      baseY,
      plateLevel: fp.plateLevel,
      floorDepth,
    })),
    panels,
    trusses: { ...nothing.trusses, types: pass.trussTypes, placements: pass.placements, kgEach: memberWeights(pass) },
    roof: { blocks: pass.roofBlocks, loose: pass.loose },
    ceiling: pass.ceiling,
    floors,
    structure: { beams: pass.beams, posts: pass.posts },
    bracing,
    tieDown,
    checks: pass.checks,
    takeoff: takeoffGroups(nothing.cuts, spec.sections),
    hardware: hardwareRows({ tieDown, bracing, panels, floors, spec, floorSpacing, cavityUnits }),
    plateLevel: storeys.at(-1)?.fp.plateLevel ?? 0,
    choices: pass.choices,
    assumptions: pass.assumptions,
  }
  design.planChecks = planFramingChecks(
    design,
    storeys.map(({ plan }) => plan),
  )
  return design
}
