import { BY_FAR, type MemberUse } from '@/domain/frame/design/gaps/design-gap'
import type { DesignPass } from '@/domain/frame/design/pass/design-pass'
import { caps, sectionFor, weakMoment } from '@/domain/frame/members/member-capacity'

/**
 * The wind pushes on a door or a window, and half of that bends the lintel sideways, where it is thin. Its check knows
 * only what presses on it from above.
 */

/** A gust is short: timber has its full strength. */
const GUST = 1
/** What stands on a lintel keeps it from buckling. */
const HELD = 300

export function lintelsInWind({ panels, wind, spec }: DesignPass): MemberUse[] {
  const uses = panels
    .filter(({ external }) => external)
    .flatMap(({ label, parts, params }) =>
      (params.openings ?? []).flatMap(({ w, h }, index) => {
        const name = `opening ${index + 1}`
        const lintels = parts.filter((part) => part.role === 'lintel' && part.label.endsWith(` — ${name}`))
        const [lintel] = lintels
        if (!lintel) return []
        const section = sectionFor(lintel.material, [lintel.h, lintel.d], spec.sections)
        const holds = lintels.length * weakMoment(caps(section, GUST, HELD, HELD), section)
        // kPa over mm are N/m.
        const line = (wind.wallU * h) / 2 / 1000
        return [{ name: `${label} ${name}`, use: (line * w ** 2) / 8 / holds }]
      }),
    )
  return uses.filter(({ use }) => use > BY_FAR)
}
