import type { DesignPass } from '@/domain/frame/design/design-pass'

/** Weighs every panel, and gives the weight of one truss by its mark. */
export function memberWeights(_pass: DesignPass): Record<string, number> {
  return {} // not built yet
}
