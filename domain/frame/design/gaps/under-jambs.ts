import type { MemberUse } from '@/domain/frame/design/gaps/design-gap'
import { framedLintel, lintelUse } from '@/domain/frame/design/gaps/framed-lintels'
import { momentOver } from '@/domain/frame/design/gaps/lintels-under-trusses'
import type { DesignPass } from '@/domain/frame/design/pass/design-pass'
import {
  jambsOnPanels,
  loadsOnLegs,
  loadsOnPanels,
  type StandingLoad,
} from '@/domain/frame/design/roof-loads/down-the-storeys'
import { headersOnPanels } from '@/domain/frame/design/roof-loads/joist-ends'
import type { PointLoad } from '@/domain/frame/design/roof-loads/moments'
import { studDuty } from '@/domain/frame/design/sizing/studs'
import { studResult } from '@/domain/frame/members/stud-check'
import { frameKey, openingName } from '@/domain/frame/records/frame-key'
import type { FramePanel } from '@/domain/frame/records/frame-records'
import { type FrameSection, sectionByKey } from '@/domain/joinery/frame-sections'
import type { FrameOpening } from '@/domain/joinery/model/build-model'
import { groupBy } from '@/domain/shared/lists'
import { sum } from '@/domain/shared/numbers'

/**
 * The roof over an upper door or window comes down at its two sides, and there presses on the wall below as on a point.
 * So do the joists beside a stair, which hold the others that were cut. The checks of that wall take the same roof and
 * floor as spread evenly along it.
 */

const pointsOf = (loads: readonly StandingLoad[], ofG: number, ofQ: number): PointLoad[] =>
  loads.map(({ x, G, Q }) => ({ x, P: ofG * G + ofQ * Q }))

interface LoadedPanel {
  panel: FramePanel
  loads: readonly StandingLoad[]
  /** The weight of the walls above, in N/mm. */
  walls: number
}

function lintelUseUnder(
  pass: DesignPass,
  { panel, loads, walls }: LoadedPanel,
  opening: FrameOpening,
  lintel: FrameSection,
): number {
  /** The even load that bends the lintel as much. */
  const lineOf = (points: PointLoad[]) => (8 * momentOver(opening, points)) / opening.w ** 2
  const load = { g: lineOf(pointsOf(loads, 1, 0)) + walls, q: lineOf(pointsOf(loads, 0, 1)) }
  return lintelUse(pass, panel, lintel, opening.w, load)
}

/** Studs this near to each other carry together, and those this near to an opening are its jambs. */
const PACK = 120

/** How much of a stud is used, with those that carry together with it. */
function studUse(
  pass: DesignPass,
  { panel, walls }: LoadedPanel,
  legs: readonly StandingLoad[],
  stud: StandingLoad,
): number {
  const storey = pass.storeys.find(({ index }) => index === panel.level)
  const section = sectionByKey(panel.params.member, pass.spec.sections)
  if (!storey || !section) return 0
  const { length, lay, load } = studDuty(pass, storey, panel, section)
  const pack = legs.filter(({ x }) => Math.abs(x - stud.x) <= PACK)
  const before = legs.findLast(({ x }) => x < stud.x - PACK)?.x ?? 0
  const after = legs.find(({ x }) => x > stud.x + PACK)?.x ?? panel.length
  const strip = (after - before) / 2
  const ratioUnder = (gLine: number, qLine: number) =>
    studResult(section, strip / pack.length, length, lay, { ...load, gLine, qLine }, pass.limits).ratio
  const use = ratioUnder(sum(pack.map(({ G }) => G)) / strip + walls, sum(pack.map(({ Q }) => Q)) / strip)
  // Those that are too weak for an even load are named for that.
  return use > 1 && ratioUnder(load.gLine, load.qLine) > 1 ? 0 : use
}

interface JambUse extends MemberUse {
  of: 'lintels' | 'studs'
}

/** Whatever presses on a place of a panel that is no jamb is a joist. */
interface PressedPlace {
  panel: FramePanel
  x: number
  isJamb: boolean
}

function usesUnder(pass: DesignPass, on: LoadedPanel, places: readonly PressedPlace[]): JambUse[] {
  const { panel } = on
  const legs = loadsOnLegs(panel, on.loads)
  const openings = panel.params.openings ?? []
  /** Several places may press on one stud: the nearest is named for it. */
  const isNearest = (place: number, stud: StandingLoad) =>
    places.every(({ x }) => Math.abs(x - stud.x) >= Math.abs(place - stud.x))
  return places.flatMap(({ x: place, isJamb }): JambUse[] => {
    const why = isJamb ? 'beside an upper opening' : 'beside a stair'
    const index = openings.findIndex(({ x, w }) => place > x && place < x + w)
    const opening = openings[index]
    const isChecked = pass.checks.some(({ id }) => id === `lintel:${panel.label}:${index + 1}`)
    const lintel = isChecked ? framedLintel(panel, index, pass.spec.sections) : null
    const studs = [legs.findLast(({ x }) => x <= place), legs.find(({ x }) => x > place)]
    const ofStuds = studs.flatMap((stud): JambUse[] => {
      if (!stud || !isNearest(place, stud)) return []
      return [{ of: 'studs', name: `${panel.label} at ${Math.round(stud.x)}`, use: studUse(pass, on, legs, stud), why }]
    })
    if (!opening || !lintel) return ofStuds
    const use = lintelUseUnder(pass, on, opening, lintel)
    return [{ of: 'lintels', name: openingName(panel, index), use, why }, ...ofStuds]
  })
}

export function weakUnderJambs(pass: DesignPass): JambUse[] {
  const places: PressedPlace[] = [
    ...jambsOnPanels(pass.panels).map(({ panel, x }) => ({ panel, x, isJamb: true })),
    ...headersOnPanels(pass).map(({ panel, x }) => ({ panel, x, isJamb: false })),
  ]
  const pressed = groupBy(places, ({ panel }) => panel)
  if (pressed.size === 0) return []
  const onPanels = loadsOnPanels(pass)
  return [...pressed].flatMap(([panel, own]) => {
    const walls = pass.wallsAbove.get(frameKey(panel.level ?? 0, panel.wallId)) ?? 0
    return usesUnder(pass, { panel, loads: onPanels.get(panel) ?? [], walls }, own)
  })
}
