import type { DesignPass } from '@/domain/frame/design/design-pass'

/** What each wall and beam carries of the roof, by the truss heels on it. */
export function roofLoadWidths(_pass: DesignPass): void {
  // not built yet
}
