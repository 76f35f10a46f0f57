import type { MemberUse } from '@/domain/frame/design/gaps/design-gap'
import { framedLintel } from '@/domain/frame/design/gaps/framed-lintels'
import { halfFloorLines } from '@/domain/frame/design/gaps/loads-on-footings'
import type { DesignPass } from '@/domain/frame/design/pass/design-pass'
import { girderLoad } from '@/domain/frame/design/sizing/lintels'
import { studDuty } from '@/domain/frame/design/sizing/studs'
import { checkBeam } from '@/domain/frame/members/beam-check'
import { type StudLoad, studResult } from '@/domain/frame/members/stud-check'
import { FLOOR_IN_A_STORM, roofLiveKPa } from '@/domain/frame/records/design-loads'
import type { FrameCheck } from '@/domain/frame/records/frame-check'
import { frameKey, openingName } from '@/domain/frame/records/frame-key'
import { sectionByKey } from '@/domain/joinery/frame-sections'

/**
 * The checks of lintels and studs leave out some of what a wall carries: the floor on its narrower side, the walls that
 * stand over a lintel, a girder's live load beside that of the roof, the live load on a floor while the wind blows.
 * Here those that pass are held against all of it.
 */

const checkedAs = ({ checks }: DesignPass, wanted: FrameCheck['status']): Map<string, FrameCheck> =>
  new Map(checks.filter(({ status }) => status === wanted).map((check) => [check.id, check]))

/** The floor on each wall in mm, on both its sides, by `frameKey`. */
export function wholeFloors(pass: DesignPass): Map<string, number> {
  const others = new Map(halfFloorLines(pass).map(({ key, otherSide }) => [key, otherSide]))
  return new Map([...pass.flw].map(([key, width]) => [key, width * (1 + (others.get(key) ?? 0))]))
}

/** What loads the studs of a wall, with its whole floor in place of the one on the wider side. */
export function withWholeFloor({ flw, loads }: DesignPass, key: string, load: StudLoad, floor: number): StudLoad {
  const narrower = floor - (flw.get(key) ?? 0)
  return {
    ...load,
    gLine: load.gLine + (loads.floorG * narrower) / 1000,
    qLine: load.qLine + (loads.floorQ * narrower) / 1000,
  }
}

function lintelUses(pass: DesignPass, whose: FrameCheck['status']): MemberUse[] {
  const { panels, rlw, wallsAbove, loads, roof: roofSpec, spec, limits } = pass
  const checks = checkedAs(pass, whose)
  const floors = wholeFloors(pass)
  const roofG = loads.roofG[roofSpec?.cladding ?? 'sheet']
  return panels.flatMap((panel) => {
    const key = frameKey(panel.level ?? 0, panel.wallId)
    const [roof, floor, walls] = [rlw.get(key) ?? 0, floors.get(key) ?? 0, wallsAbove.get(key) ?? 0]
    return (panel.params.openings ?? []).flatMap((opening, index) => {
      const check = checks.get(`lintel:${panel.label}:${index + 1}`)
      const section = framedLintel(panel, index, spec.sections)
      if (!check || !section) return []
      const { span } = check
      const girder = girderLoad(pass, key, panel, opening)
      const permanent = (girder * roofG) / (roofG + loads.roofQ)
      const live = roofLiveKPa((roof * span) / 1_000_000, loads.roofQ)
      const load = {
        g: (roofG * roof + loads.floorG * floor) / 1000 + walls,
        // The girder's part is spread so that it bends the lintel as much as in the middle.
        q: (live * roof + loads.floorQ * floor) / 1000 + (2000 * (girder - permanent)) / span,
        Pg: permanent,
      }
      return [{ name: openingName(panel, index), use: checkBeam(section, span, load, limits).ratio }]
    })
  })
}

/** Whether they pass their check or not. */
export const lintelsUnderAll = (pass: DesignPass): MemberUse[] =>
  (['pass', 'fail'] as const).flatMap((status) => lintelUses(pass, status))

export const overloadedLintels = (pass: DesignPass): MemberUse[] => lintelUses(pass, 'pass')

/** Those that fail their check with what really stands on them, and not only with a roof that is counted again. */
export const failedLintels = (pass: DesignPass): MemberUse[] => lintelUses(pass, 'fail').filter(({ use }) => use > 1)

export function overloadedStuds(pass: DesignPass): MemberUse[] {
  const { storeys, panels, choices, loads, spec, limits } = pass
  const checks = checkedAs(pass, 'pass')
  const floors = wholeFloors(pass)
  return storeys.flatMap((storey) =>
    storey.walls.walls.flatMap(({ wallId }) => {
      const key = frameKey(storey.index, wallId)
      const floor = floors.get(key) ?? 0
      const [choice, check] = [choices.walls[key], checks.get(`stud:${key}`)]
      const section = sectionByKey(choice?.member, spec.sections)
      const own = panels.filter((panel) => panel.level === storey.index && panel.wallId === wallId)
      const [panel] = own.sort((one, other) => other.height - one.height)
      if (floor === 0 || !choice || !check || !section || !panel) return []
      const { length, lay, load } = studDuty(pass, storey, panel, section)
      const whole = withWholeFloor(pass, key, load, floor)
      const inStorm = (FLOOR_IN_A_STORM * loads.floorQ * floor) / 1000
      const cases = [
        whole,
        // The check takes 1.2 times the permanent load beside the wind.
        { ...whole, gLine: whole.gLine + inStorm / 1.2, qLine: 0 },
      ]
      const uses = cases.map((loaded) => studResult(section, choice.spacing, length, lay, loaded, limits).ratio)
      return [{ name: `${storey.prefix}${wallId}`, use: Math.max(...uses) }]
    }),
  )
}
