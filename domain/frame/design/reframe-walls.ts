import type { DesignPass } from '@/domain/frame/design/design-pass'

/** Frames the walls again with the lintels and studs that were chosen, and gathers the final panels. */
export function reframeStage(_pass: DesignPass): void {
  // not built yet
}
