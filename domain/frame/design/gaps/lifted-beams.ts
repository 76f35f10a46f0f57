import type { DesignPass } from '@/domain/frame/design/design-pass'
import { frameKey } from '@/domain/frame/frame-key'
import { caps } from '@/domain/frame/member-capacity'
import { sectionByKey } from '@/domain/joinery/frame-sections'

/** The share of the weight that is sure to hold a roof down. */
const SURE_WEIGHT = 0.9
/** A gust is short: timber has its full strength. */
const GUST = 1

/**
 * Lintels and beams that the wind would break by lifting the roof on them. Their checks know only what presses on them,
 * and in a strong wind the roof pulls two or three times as hard. Steel counts by a rough index of its strength.
 */
export function liftedBeams(pass: DesignPass): string[] {
  const { spec, loads, checks, panels, beams, rlw, flw, wallsAbove, tieDown } = pass
  const upliftKPa = tieDown?.netUpliftKPa ?? 0
  if (!(upliftKPa > 0)) return []
  /** `roof` and `floor` are widths in mm, `walls` in kN/m. */
  const isWeak = (key: string, span: number, roof: number, floor: number, walls = 0): boolean => {
    const section = sectionByKey(key, spec.sections)
    const line = (upliftKPa * roof) / 1000 - SURE_WEIGHT * ((loads.floorG * floor) / 1000 + walls)
    return section !== null && (line * span ** 2) / 8 > caps(section, GUST, span, span).Mx
  }
  const lintels = new Map(
    checks.filter(({ application }) => application === 'lintel').map((check) => [check.id, check]),
  )
  return [
    ...panels.flatMap(({ label, level = 0, wallId, openingIds }) => {
      const key = frameKey(level, wallId)
      const widths = [rlw.get(key) ?? 0, flw.get(key) ?? 0, wallsAbove.get(key) ?? 0] as const
      return openingIds.flatMap((_, index) => {
        const check = lintels.get(`lintel:${label}:${index + 1}`)
        return check && isWeak(check.section, check.span, ...widths) ? [`${label} opening ${index + 1}`] : []
      })
    }),
    ...beams
      .filter(({ section, span, length, loadWidth }) =>
        isWeak(section, span ?? length, loadWidth?.roof ?? 0, loadWidth?.floor ?? 0),
      )
      .map(({ label }) => label),
  ]
}
