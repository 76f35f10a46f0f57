import type { DesignPass } from '@/domain/frame/design/design-pass'

/** Chooses the lintels and the studs of every wall. */
export function lintelStage(_pass: DesignPass): void {
  // not built yet
}

/** Says which roof the lintels and studs were sized for. */
export function lintelStatement(_pass: DesignPass): void {
  // not built yet
}
