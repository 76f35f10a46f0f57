import { isUnder } from '@/domain/frame/connections/connection-context'
import type { MemberUse } from '@/domain/frame/design/gaps/design-gap'
import { framedLintel } from '@/domain/frame/design/gaps/framed-lintels'
import { momentOver } from '@/domain/frame/design/gaps/lintels-under-trusses'
import type { DesignPass } from '@/domain/frame/design/pass/design-pass'
import type { PointLoad } from '@/domain/frame/design/roof-loads/moments'
import { heelsOnWalls, panelsUnderRoof, roofOnPanels } from '@/domain/frame/design/roof-loads/truss-heels'
import { uprightMoment } from '@/domain/frame/members/moments-held'
import { K1_GUST, SURE_WEIGHT } from '@/domain/frame/records/design-loads'
import { frameKey, openingName } from '@/domain/frame/records/frame-key'
import type { FramePanel } from '@/domain/frame/records/frame-records'
import { type FrameSection, sectionByKey } from '@/domain/joinery/frame-sections'
import { dot, sub } from '@/domain/plans/geometry'

/** What lifts each panel at the heels of its trusses. A girder also hands on the uplift of those that it carries. */
function pullsOfTrusses(pass: DesignPass, upliftKPa: number): Map<FramePanel, PointLoad[]> {
  const pulls = roofOnPanels(pass, upliftKPa)
  for (const { truss, type, at } of heelsOnWalls(pass)) {
    const panel = type.girder && pass.panels.find((candidate) => isUnder(candidate, truss.level + 1, at))
    if (!panel) continue
    const pull = { x: dot(sub(at, panel.origin), panel.dir), P: 1000 * (truss.upliftKN ?? 0) }
    pulls.set(panel, [...(pulls.get(panel) ?? []), pull])
  }
  return pulls
}

/**
 * The wind presses the lower flange of a lintel, and over the opening nothing holds that one. The roof pulls at the
 * upper flange, which steadies the lintel as if the lower one ran free for this part of the span only.
 */
const FREE = 0.75

/**
 * Lintels and beams that the wind would break by lifting the roof on them. Their checks know only what presses on them,
 * and in a strong wind the roof pulls two or three times as hard.
 */
export function liftedBeams(pass: DesignPass): MemberUse[] {
  const { spec, loads, checks, beams, rlw, flw, wallsAbove, tieDown } = pass
  const upliftKPa = tieDown?.netUpliftKPa ?? 0
  if (!(upliftKPa > 0)) return []
  const shareUsed = (section: FrameSection | null, span: number, moment: number, free?: number): number =>
    section === null ? 0 : moment / uprightMoment(section, K1_GUST, span, free)
  /** `roof` and `floor` are widths in mm, `walls` in kN/m. */
  const evenMoment = (span: number, roof: number, floor: number, walls = 0): number =>
    (((upliftKPa * roof) / 1000 - SURE_WEIGHT * ((loads.floorG * floor) / 1000 + walls)) * span ** 2) / 8
  const byId = new Map(checks.map((check) => [check.id, check]))
  const heels = pullsOfTrusses(pass, upliftKPa)
  return [
    ...[...panelsUnderRoof(pass)].flatMap((panel) => {
      const { label, level = 0, wallId, params } = panel
      const key = frameKey(level, wallId)
      const widths = [rlw.get(key) ?? 0, flw.get(key) ?? 0, wallsAbove.get(key) ?? 0] as const
      return (params.openings ?? []).flatMap((opening, index) => {
        const span = byId.get(`lintel:${label}:${index + 1}`)?.span
        if (span === undefined) return []
        const moment = Math.max(evenMoment(span, ...widths), momentOver(opening, heels.get(panel)))
        const lintel = framedLintel(panel, index, spec.sections)
        return [{ name: openingName(panel, index), use: shareUsed(lintel, span, moment, FREE * span) }]
      })
    }),
    ...beams.map(({ label, section, length, span = length, loadWidth }) => ({
      name: label,
      use: shareUsed(
        sectionByKey(section, spec.sections),
        span,
        evenMoment(span, loadWidth?.roof ?? 0, loadWidth?.floor ?? 0),
      ),
    })),
  ]
}
