import type { FrameCheck } from '@/domain/frame/frame-check'

/**
 * What the checks of lintels and studs leave out on the unsafe side. Issued designs rely on their results as they are,
 * so the design says it in its warnings, and whoever signs it looks at these members.
 */

/** Ends the detail of a lintel's check when a girder truss bears over the opening. */
export const GIRDER_OVER_OPENING = " A girder bears over this opening — the lintel wants the engineer's design."

/** Of "Studs — L1.w2 (external, 3000 floor)" only "L1.w2": a house has dozens. */
const named = (checks: readonly FrameCheck[]): string =>
  checks.map(({ subject }) => subject.replace(/^(Lintel|Studs) — /, '').replace(/ \([^(]*$/, '')).join(', ')

/** `floorWidths` are the widths of floor that each wall carries, by `frameKey`. */
export function memberCheckGaps(checks: readonly FrameCheck[], floorWidths: ReadonlyMap<string, number>): string[] {
  const underGirders = checks.filter(
    ({ application, detail }) => application === 'lintel' && detail.includes(GIRDER_OVER_OPENING.trim()),
  )
  const byTable = underGirders.filter(({ basis }) => basis === 'table')
  const calculated = underGirders.filter(({ basis }) => basis !== 'table')
  const underFloors = checks.filter(
    ({ application, id }) => application === 'stud' && (floorWidths.get(id.replace(/^stud:/, '')) ?? 0) > 0,
  )
  const warnings: string[] = []
  if (byTable.length > 0) {
    warnings.push(
      `Span tables decided lintels that also carry a girder truss, which no span table covers — the engineer sizes them: ${named(byTable)}.`,
    )
  }
  if (calculated.length > 0) {
    warnings.push(
      `Lintels under a girder truss are checked for its live load and for the live load on the rest of the roof one at a time, never for both — the engineer confirms them: ${named(calculated)}.`,
    )
  }
  if (underFloors.length > 0) {
    warnings.push(
      `Studs below a floor are checked against wind without the live load of the floors above — the engineer confirms them: ${named(underFloors)}.`,
    )
  }
  return warnings
}
