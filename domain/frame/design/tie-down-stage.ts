import type { DesignPass } from '@/domain/frame/design/design-pass'

/** Holds the roof and the walls down. */
export function tieDownStage(_pass: DesignPass): void {
  // not built yet
}
