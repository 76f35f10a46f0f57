import type { DesignPass } from '@/domain/frame/design/design-pass'

/** Gives each storey its floor and the level that it comes to, from the lowest up. */
export function floorStage(_pass: DesignPass): void {
  // not built yet
}
