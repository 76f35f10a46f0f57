import type { MaterialDef } from '@/domain/joinery/material-data'
import { resolveMaterialDef } from '@/domain/joinery/materials'
import type { MaybeText } from '@/domain/shared/texts'

/** How a part of this material is shaded in a 3-D view. */
export function materialStyle(material: MaybeText): Pick<MaterialDef, 'color' | 'opacity' | 'metalness' | 'roughness'> {
  const { color, opacity, metalness, roughness } = resolveMaterialDef(material)
  return { color, opacity, metalness, roughness }
}
