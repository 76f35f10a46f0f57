import type { DesignPass } from '@/domain/frame/design/design-pass'

/** Sizes the beams that the plans draw, and lists the posts under them with their loads. */
export function beamAndPostStage(_pass: DesignPass): void {
  // not built yet
}
