import type { TrussGeometry } from '@/domain/frame/records/frame-records'
import type { FrameSection } from '@/domain/joinery/frame-sections'
import type { BuildPart } from '@/domain/joinery/model/build-part'

/** A member of a truss as a box, turned about its own centre. Its id is its place among the members, from "t1". */
export type TrussPart = Required<
  Pick<BuildPart, 'id' | 'label' | 'w' | 'h' | 'd' | 'pos' | 'rot' | 'material' | 'step' | 'group' | 'role' | 'local'>
>

const UNKNOWN_SECTION = { depth: 90, breadth: 35, material: 'mgp10-90x35' }

/** The members of a truss as they stand in the scene: from node to node, not as cut. */
export function trussParts(
  { members }: Pick<TrussGeometry, 'members'>,
  sectionOf: (key: string) => Pick<FrameSection, 'depth' | 'breadth' | 'material'> | null | undefined,
): TrussPart[] {
  return members.map(({ label, role, section, a, b }, index) => {
    const { depth, breadth, material } = sectionOf(section) ?? UNKNOWN_SECTION
    const size = { w: Math.hypot(b[0] - a[0], b[1] - a[1]), h: depth, d: breadth }
    return {
      id: `t${index + 1}`,
      label,
      ...size,
      pos: [(a[0] + b[0] - size.w) / 2, (a[1] + b[1] - size.h) / 2, 0],
      rot: [0, 0, (Math.atan2(b[1] - a[1], b[0] - a[0]) * 180) / Math.PI],
      material,
      step: role === 'web' ? 2 : 1,
      group: 'frame',
      role: role === 'bottom-chord' ? 'joist' : 'stud',
      local: { ...size },
    }
  })
}
