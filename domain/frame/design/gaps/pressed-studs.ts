import type { DesignPass } from '@/domain/frame/design/design-pass'
import type { MemberUse } from '@/domain/frame/design/gaps/design-gap'
import { studHolds } from '@/domain/frame/design/gaps/panel-studs'

/** A gust is short: timber has its full strength. */
const GUST = 1

/**
 * How much of a stud the wind uses by pressing on it: bracing that pulls one end of its stretch up pushes the other down as
 * hard, and the check of the studs knows nothing of it.
 */
export function pressedStuds({ panels, bracing, spec }: Pick<DesignPass, 'panels' | 'bracing' | 'spec'>): MemberUse[] {
  return panels.flatMap((panel) => {
    const pushes = bracing.elements
      .filter((element) => element.panel === panel.label)
      .map((element) => element.holdDownKN)
    const holds = pushes.length > 0 ? studHolds(panel, GUST, spec.sections) : null
    const push = Math.max(0, ...pushes)
    return holds !== null && holds > 0 ? [{ name: panel.label, use: push / holds, figures: `${push} kN` }] : []
  })
}
