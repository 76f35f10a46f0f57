import type { DesignPass } from '@/domain/frame/design/design-pass'

/** The roof blocks of each storey, from the lowest up. */
export function roofBlockStage(_pass: DesignPass): void {
  // not built yet
}
