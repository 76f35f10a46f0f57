import type { DesignPass } from '@/domain/frame/design/design-pass'
import type { RoofContext } from '@/domain/frame/design/roof-blocks'

/** The roof blocks of each storey, from the lowest up. */
export function roofBlockStage(_pass: DesignPass, _context: RoofContext): void {
  // not built yet
}
