import type { DesignPass } from '@/domain/frame/design/design-pass'

/** Carries the upper walls that stand on no wall below. */
export function transferStage(_pass: DesignPass): void {
  // not built yet
}
