import type { DesignPass } from '@/domain/frame/design/design-pass'

/** Braces each storey against the wind, along both axes. */
export function bracingStage(_pass: DesignPass): void {
  // not built yet
}
