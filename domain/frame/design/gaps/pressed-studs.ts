import type { DesignPass } from '@/domain/frame/design/design-pass'
import type { FramePanel } from '@/domain/frame/frame-records'
import { lgsMemberCapacity } from '@/domain/frame/lgs-capacity'
import { lippedOf } from '@/domain/frame/lgs-section'
import { type FrameSection, sectionByKey } from '@/domain/joinery/frame-sections'

/** What one steel stud of a panel carries, in kN. Its noggins hold it sideways. Null for any other. */
function studKN({ parts, params, height }: FramePanel, sections?: readonly FrameSection[]): number | null {
  const section = sectionByKey(params.member, sections)
  const channel = section && lippedOf(section)
  if (!channel) return null
  const rows = new Set(parts.filter(({ role }) => role === 'noggin').map(({ pos }) => Math.round(pos[1]))).size
  const held = height / (rows + 1)
  return lgsMemberCapacity(channel, section.grade, { ex: height, ey: held, ez: held }).phiNc / 1000
}

/**
 * Panels of steel of which the wind presses a stud harder than it carries: a strap brace that pulls one end of its bay up
 * pushes the other down as hard, and the check of the studs knows nothing of it.
 */
export function pressedStuds({ panels, bracing, spec }: Pick<DesignPass, 'panels' | 'bracing' | 'spec'>): string[] {
  if (spec.material !== 'steel') return []
  return panels.flatMap((panel) => {
    const pushes = bracing.elements
      .filter((element) => element.panel === panel.label)
      .map((element) => element.holdDownKN)
    const holds = pushes.length > 0 ? studKN(panel, spec.sections) : null
    const push = Math.max(0, ...pushes)
    return holds !== null && push > holds ? [`${panel.label} (${push} kN)`] : []
  })
}
