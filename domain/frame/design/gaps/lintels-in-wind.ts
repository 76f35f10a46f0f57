import { BY_FAR, type MemberUse } from '@/domain/frame/design/gaps/design-gap'
import { liftedBeams } from '@/domain/frame/design/gaps/lifted-beams'
import type { DesignPass } from '@/domain/frame/design/pass/design-pass'
import { caps, sectionFor, weakMoment } from '@/domain/frame/members/member-capacity'
import type { FramePanel } from '@/domain/frame/records/frame-records'
import type { FrameSection } from '@/domain/joinery/frame-sections'

/**
 * The wind pushes on a door or a window, and half of that bends the lintel sideways, where it is thin. The same gust
 * lifts the roof on it. Its check knows only what presses on it from above.
 */

/** A gust is short: timber has its full strength. */
const GUST = 1
/** What stands on a lintel keeps it from buckling. */
const HELD = 300

/** The lintel that an opening is framed with: its section, and how many of them lie side by side. */
export function framedLintel({ parts }: FramePanel, opening: number, sections?: readonly FrameSection[]) {
  const name = ` — opening ${opening + 1}`
  const lintels = parts.filter(({ role, label }) => role === 'lintel' && label.endsWith(name))
  const [lintel] = lintels
  return lintel ? { section: sectionFor(lintel.material, [lintel.h, lintel.d], sections), count: lintels.length } : null
}

export function lintelsInWind(pass: DesignPass): MemberUse[] {
  const { panels, wind, spec } = pass
  const lifted = new Map(liftedBeams(pass).map(({ name, use }) => [name, use]))
  return panels
    .filter(({ external }) => external)
    .flatMap((panel) =>
      (panel.params.openings ?? []).flatMap(({ w, h }, index) => {
        const lintel = framedLintel(panel, index, spec.sections)
        if (!lintel) return []
        const holds = lintel.count * weakMoment(caps(lintel.section, GUST, HELD, HELD), lintel.section)
        // kPa over mm are N/m.
        const line = (wind.wallU * h) / 2 / 1000
        const sideways = (line * w ** 2) / 8 / holds
        const name = `${panel.label} opening ${index + 1}`
        const upwards = lifted.get(name) ?? 0
        // Those that the uplift alone is too much for are named with the beams.
        const isTooWeak = sideways > BY_FAR || (upwards <= 1 && sideways + upwards > BY_FAR)
        return isTooWeak ? [{ name, use: sideways + upwards }] : []
      }),
    )
}
