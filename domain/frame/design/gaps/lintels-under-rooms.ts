import { type DesignGap, isUsedUp, type MemberUse } from '@/domain/frame/design/gaps/design-gap'
import { framedLintel } from '@/domain/frame/design/gaps/framed-lintels'
import { failedLintels } from '@/domain/frame/design/gaps/whole-loads'
import type { DesignPass } from '@/domain/frame/design/pass/design-pass'
import { checkLintel } from '@/domain/frame/design/sizing/lintels'
import { frameKey, openingName } from '@/domain/frame/records/frame-key'

/**
 * Lintels are checked for the roof once for each room that stands over their wall, and wide ones fail for that alone.
 * Certificates hold the checks, so they stay. `pass` has each roof in one place, and `uses` is what else the lintels carry.
 */
export function lintelsUnderRooms(pass: DesignPass, uses: readonly MemberUse[]): DesignGap {
  const failed = new Set(pass.checks.filter(({ status }) => status === 'fail').map(({ id }) => id))
  const tooWeak = new Set([...failedLintels(pass), ...uses.filter(isUsedUp)].map(({ name }) => name))
  const members = pass.panels.flatMap((panel) => {
    const key = frameKey(panel.level ?? 0, panel.wallId)
    return (panel.params.openings ?? []).flatMap((opening, at) => {
      const name = openingName(panel, at)
      if (!failed.has(`lintel:${panel.label}:${at + 1}`) || tooWeak.has(name)) return []
      const lintel = framedLintel(panel, at, pass.spec.sections)
      return lintel && checkLintel(pass, { key, panel, opening, at }, lintel).status === 'pass' ? [name] : []
    })
  })
  return {
    matter:
      'These lintels fail their check only because it counts the roof once for each room above, and hold what stands there — the engineer confirms them',
    members,
  }
}
