import type { DesignPass } from '@/domain/frame/design/design-pass'

/** Frames the walls of each plan, one storey a plan, from the lowest up. */
export function storeyStage(_pass: DesignPass): void {
  // not built yet
}
