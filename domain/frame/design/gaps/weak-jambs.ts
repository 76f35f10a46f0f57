import type { MemberUse } from '@/domain/frame/design/gaps/design-gap'
import { wholeFloors, withWholeFloor } from '@/domain/frame/design/gaps/whole-loads'
import type { DesignPass } from '@/domain/frame/design/pass/design-pass'
import { fullStuds } from '@/domain/frame/design/roof-loads/panel-studs'
import { studDuty } from '@/domain/frame/design/sizing/studs'
import { studResult } from '@/domain/frame/members/stud-check'
import { frameKey, openingName } from '@/domain/frame/records/frame-key'
import type { FramePanel } from '@/domain/frame/records/frame-records'
import { sectionByKey } from '@/domain/joinery/frame-sections'
import type { FrameOpening } from '@/domain/joinery/model/build-model'

/**
 * The studs of a wall are checked at their usual spacing. Those beside an opening hold half of it too, against the wind
 * and under the lintel, and are the same king and jack stud however wide it is.
 */

/** The studs on each side of an opening. */
const JAMB_STUDS = 2

/** How wide a strip of the wall the jambs of an opening hold, on the side that has more of it. */
function stripBeside(panel: FramePanel, { x, w }: FrameOpening): number {
  const studs = fullStuds(panel)
  // The nearest on each side is the king stud itself.
  const [, before] = studs.filter((stud) => stud.x < x).reverse()
  const [, after] = studs.filter((stud) => stud.x > x + w)
  return (w + Math.max(before ? x - before.x : 0, after ? after.x - (x + w) : 0)) / 2
}

export function weakJambs(pass: DesignPass): MemberUse[] {
  const floors = wholeFloors(pass)
  return pass.panels.flatMap((panel) => {
    const storey = pass.storeys.find(({ index }) => index === panel.level)
    const section = sectionByKey(panel.params.member, pass.spec.sections)
    const openings = panel.params.openings ?? []
    if (!storey || !section || openings.length === 0) return []
    const { length, lay, load } = studDuty(pass, storey, panel, section)
    const key = frameKey(storey.index, panel.wallId)
    const whole = withWholeFloor(pass, key, load, floors.get(key) ?? 0)
    return openings.map((opening, index) => {
      const spacing = stripBeside(panel, opening) / JAMB_STUDS
      const { ratio } = studResult(section, spacing, length, lay, whole, pass.limits)
      return { name: openingName(panel, index), use: ratio }
    })
  })
}
