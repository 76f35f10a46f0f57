import {
  panelSteelSections,
  partCutLength,
  type SteelOrientation,
  trussMemberCutLength,
  trussSteelSections,
} from '@/domain/frame/connections/steel-cut-lengths'
import type { DesignPass } from '@/domain/frame/design/pass/design-pass'
import type { FramePanel, TrussType } from '@/domain/frame/records/frame-records'
import { type FrameSection, sectionByKey } from '@/domain/joinery/frame-sections'
import { resolveMaterialKey } from '@/domain/joinery/materials'
import { materialDensityKgM3 } from '@/domain/joinery/model/expansion/weights'
import { sum } from '@/domain/shared/numbers'
import { roundTo } from '@/domain/shared/rounding'

type Sections = readonly FrameSection[] | undefined

/** How rolled members lie, by panel and by truss type. It decides how long they are cut, and so what they weigh. */
export interface SteelMembers {
  panels: ReadonlyMap<FramePanel, ReadonlyMap<number, SteelOrientation>>
  trusses: ReadonlyMap<TrussType, ReadonlyMap<number, SteelOrientation>>
}

export const steelMembers = ({ panels, trussTypes, spec }: DesignPass): SteelMembers => ({
  panels: new Map(panels.map((panel) => [panel, panelSteelSections(panel, spec.sections)])),
  trusses: new Map(trussTypes.map((type) => [type, trussSteelSections(type, spec.sections)])),
})

/** What a panel weighs: its members by the metre, its linings by their volume. */
export function panelKg(panel: FramePanel, sections: Sections): number {
  const steel = panelSteelSections(panel, sections)
  const partKg = panel.parts.map((part, index) => {
    const section = sectionByKey(resolveMaterialKey(part.material), sections)
    if (section) return (partCutLength(part, steel.get(index)) / 1000) * section.kgPerM
    return (part.w * part.h * part.d * (materialDensityKgM3(part.material) ?? 0)) / 1e9
  })
  return roundTo(sum(partKg), 1)
}

const trussKg = ({ members }: TrussType, steel: ReadonlyMap<number, SteelOrientation>, sections: Sections): number =>
  roundTo(
    sum(
      members.map(
        (member, index) =>
          (trussMemberCutLength(member, steel.get(index)) / 1000) *
          (sectionByKey(member.section, sections)?.kgPerM ?? 0),
      ),
    ),
    1,
  )

/** The weight of one truss, by its mark. */
export const trussWeights = ({ spec }: DesignPass, { trusses }: SteelMembers): Record<string, number> =>
  Object.fromEntries([...trusses].map(([type, steel]) => [type.mark, trussKg(type, steel, spec.sections)]))
