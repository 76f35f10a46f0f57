import { BY_FAR, type MemberUse } from '@/domain/frame/design/gaps/design-gap'
import type { DesignPass } from '@/domain/frame/design/pass/design-pass'
import { fullStuds } from '@/domain/frame/design/roof-loads/panel-studs'
import { studDuty } from '@/domain/frame/design/sizing/studs'
import { studResult } from '@/domain/frame/members/stud-check'
import type { FramePanel } from '@/domain/frame/records/frame-records'
import type { BracingElement } from '@/domain/frame/records/house-frame-design'
import { sectionByKey } from '@/domain/joinery/frame-sections'

/**
 * Bracing that pulls one end of its stretch up pushes the other down as hard, and the check of the studs knows nothing
 * of it. The same wind also bends these studs.
 */

/** The push of a stretch comes down on the studs that are this near to its end. */
const AT_END = 120
/** An opening this near has its jack stud there too. */
const BESIDE_OPENING = 200

/** Bracing stronger than it has to be is pushed no harder for that. */
function pushOf({ bracing }: DesignPass, { level, wind, holdDownKN }: BracingElement): number {
  const direction = bracing.directions.find((row) => row.level === level && row.wind === wind)
  if (!direction) return holdDownKN
  const asked = (direction.demandKN - direction.nominalKN) / direction.structuralKN
  return holdDownKN * Math.max(0, Math.min(1, asked))
}

/** How many studs share what comes down at a place, and how wide a strip of the wall they hold together. */
function studsAt(panel: FramePanel, place: number): { count: number; strip: number } {
  const studs = fullStuds(panel).map(({ x }) => x)
  const own = studs.filter((x) => Math.abs(x - place) <= AT_END)
  const before = studs.findLast((x) => x < place - AT_END) ?? 0
  const after = studs.find((x) => x > place + AT_END) ?? panel.length
  const isJamb = panel.params.openings?.some(({ x, w }) =>
    [x, x + w].some((side) => Math.abs(side - place) < BESIDE_OPENING),
  )
  return { count: own.length + (isJamb ? 1 : 0), strip: (after - before) / 2 }
}

export function pressedStuds(pass: DesignPass): MemberUse[] {
  const panels = new Map(pass.panels.map((panel) => [panel.label, panel]))
  const uses = pass.bracing.elements.flatMap((element) => {
    const panel = panels.get(element.panel)
    const storey = pass.storeys.find(({ index }) => index === element.level)
    const section = sectionByKey(panel?.params.member, pass.spec.sections)
    if (!panel || !storey || !section) return []
    const { length, lay, load } = studDuty(pass, storey, panel, section)
    const push = pushOf(pass, element)
    return [element.x0, element.x1].flatMap((end) => {
      const { count, strip } = studsAt(panel, end)
      if (count === 0) return []
      const ratioUnder = (kN: number) => {
        // The check takes 1.2 times the permanent load beside the wind.
        const gLine = load.gLine + (kN * 1000) / (1.2 * strip)
        return studResult(section, strip / count, length, lay, { ...load, gLine, qLine: 0 }, pass.limits).ratio
      }
      // Those that the wind alone is too much for are named as jambs.
      return ratioUnder(0) > 1 ? [] : [{ name: panel.label, use: ratioUnder(push) }]
    })
  })
  return uses.filter(({ use }) => use > BY_FAR)
}
