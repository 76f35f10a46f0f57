import type { DesignPass } from '@/domain/frame/design/design-pass'

/** Battens under the trusses, or joists where there is no roof. */
export function ceilingStage(_pass: DesignPass): void {
  // not built yet
}
