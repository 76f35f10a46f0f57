import type { DesignPass } from '@/domain/frame/design/design-pass'

/** Names what stands on the roof, and the trusses under it. */
export function specialRoofLoads(_pass: DesignPass): void {
  // not built yet
}
