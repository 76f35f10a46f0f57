import { CLEARLY, type MemberUse } from '@/domain/frame/design/gaps/design-gap'
import { framedLintel } from '@/domain/frame/design/gaps/framed-lintels'
import { liftedBeams } from '@/domain/frame/design/gaps/lifted-beams'
import type { DesignPass } from '@/domain/frame/design/pass/design-pass'
import { sidewaysMoment } from '@/domain/frame/members/moments-held'
import { K1_GUST } from '@/domain/frame/records/design-loads'
import { openingName } from '@/domain/frame/records/frame-key'
import type { FramePanel } from '@/domain/frame/records/frame-records'
import type { FrameSection } from '@/domain/joinery/frame-sections'
import type { FrameOpening } from '@/domain/joinery/model/build-model'

/**
 * The wind pushes on a door or a window, and half of that bends the lintel sideways, where it is thin. The same gust
 * lifts the roof on it. Its check knows only what presses on it from above.
 */

/** How much of a lintel the wind on its opening uses. Inner walls have none. */
export function sidewaysUse(
  { wind }: DesignPass,
  { external }: FramePanel,
  { w, h }: FrameOpening,
  lintel: FrameSection,
): number {
  if (!external) return 0
  // kPa over mm are N/m.
  const line = (wind.wallU * h) / 2 / 1000
  return (line * w ** 2) / 8 / sidewaysMoment(lintel, K1_GUST, w)
}

/** How much the wind uses of lintels and beams. Sideways only those lintels count that are clearly too weak. */
export function beamsInWind(pass: DesignPass): MemberUse[] {
  const { panels, spec } = pass
  const lifted = liftedBeams(pass)
  const upwards = new Map(lifted.map(({ name, use }) => [name, use]))
  const lintels = panels.flatMap((panel) =>
    (panel.params.openings ?? []).flatMap((opening, index) => {
      const lintel = framedLintel(panel, index, spec.sections)
      if (!lintel) return []
      const name = openingName(panel, index)
      return [{ name, use: sidewaysUse(pass, panel, opening, lintel) + (upwards.get(name) ?? 0) }]
    }),
  )
  return [...lifted, ...lintels.filter(({ use }) => use > CLEARLY)]
}
