import type { BracingPush, BracingPushes } from '@/domain/frame/design/gaps/bracing-pushes'
import { CLEARLY, type MemberUse } from '@/domain/frame/design/gaps/design-gap'
import type { DesignPass } from '@/domain/frame/design/pass/design-pass'
import { legsOf } from '@/domain/frame/design/roof-loads/down-the-storeys'
import { fullStuds, shareOf } from '@/domain/frame/design/roof-loads/panel-studs'
import { studDuty } from '@/domain/frame/design/sizing/studs'
import { studResult } from '@/domain/frame/members/stud-check'
import type { FramePanel } from '@/domain/frame/records/frame-records'
import { sectionByKey } from '@/domain/joinery/frame-sections'
import { sum } from '@/domain/shared/numbers'

/** Bracing pushes on the studs at its ends, and their check knows nothing of it. The same wind also bends them. */

/** The push of a stretch comes down on the studs that are this near to its end. */
const AT_END = 120
/** An opening this near has its jack stud there too. */
const BESIDE_OPENING = 200

/** How many studs share what comes down at a place, and how wide a strip of the wall they hold together. */
function studsAt(panel: FramePanel, studs: readonly number[], place: number): { count: number; strip: number } {
  const own = studs.filter((x) => Math.abs(x - place) <= AT_END)
  const openings = panel.params.openings ?? []
  // Half of an opening beside them is theirs, up to its far side.
  const before = Math.max(0, ...[...studs, ...openings.map(({ x }) => x)].filter((x) => x < place - AT_END))
  const after = Math.min(
    panel.length,
    ...[...studs, ...openings.map(({ x, w }) => x + w)].filter((x) => x > place + AT_END),
  )
  const isJamb = openings.some(({ x, w }) => [x, x + w].some((side) => Math.abs(side - place) < BESIDE_OPENING))
  return { count: own.length + (isJamb ? 1 : 0), strip: (after - before) / 2 }
}

/** The top plates hand what comes from above to the studs beside it. */
export function pushesOnStuds(panel: FramePanel, pushes: readonly BracingPush[]): BracingPush[] {
  const legs = legsOf(panel)
  return pushes.flatMap((push) =>
    push.isFromAbove
      ? legs.flatMap((x, index) => {
          const share = shareOf(legs, index, push.x)
          return share > 0 ? [{ ...push, x, kN: share * push.kN }] : []
        })
      : push,
  )
}

export function pressedStuds(pass: DesignPass, bracing: BracingPushes): MemberUse[] {
  return [...bracing].flatMap(([panel, onPanel]) => {
    const storey = pass.storeys.find(({ index }) => index === panel.level)
    const section = sectionByKey(panel.params.member, pass.spec.sections)
    if (!storey || !section) return []
    const { length, lay, load } = studDuty(pass, storey, panel, section)
    const studs = fullStuds(panel).map(({ x }) => x)
    const pushes = pushesOnStuds(panel, onPanel)
    const pressed = pushes.filter(({ kN }) => kN > 0)
    return pressed.flatMap(({ x, gust }) => {
      const together = pushes.filter((other) => other.gust === gust && Math.abs(other.x - x) <= AT_END)
      const push = sum(together.map(({ kN }) => kN))
      if (push <= 0) return []
      const { count, strip } = studsAt(panel, studs, x)
      if (count === 0) return []
      const ratioUnder = (kN: number) => {
        // The check takes 1.2 times the permanent load beside the wind.
        const gLine = load.gLine + (kN * 1000) / (1.2 * strip)
        return studResult(section, strip / count, length, lay, { ...load, gLine, qLine: 0 }, pass.limits).ratio
      }
      const use = ratioUnder(push)
      // Those that the wind alone is too much for are named as jambs.
      return use > CLEARLY && ratioUnder(0) <= 1 ? [{ name: panel.label, use }] : []
    })
  })
}
