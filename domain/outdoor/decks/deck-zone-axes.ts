import type { DeckZone, PlanPoint } from '@/domain/outdoor/decks/deck-record'

/**
 * A zone as its joists see it: u runs along them and v across, both from the corner of the zone's rectangle nearest the
 * plan's origin.
 */
export interface ZoneAxes {
  jdir: PlanPoint
  bdir: PlanPoint
  /** The size of the rectangle along the joists, and across them. */
  L: number
  W: number
  toXZ: (u: number, v: number) => PlanPoint
  uOf: (point: Readonly<PlanPoint>) => number
  vOf: (point: Readonly<PlanPoint>) => number
}

export function zoneAxes({ rect, joistAxis }: Pick<DeckZone, 'rect' | 'joistAxis'>): ZoneAxes {
  const { x, z, length, width } = rect
  if (joistAxis === 'z') {
    return {
      jdir: [0, 1],
      bdir: [1, 0],
      L: width,
      W: length,
      toXZ: (u, v) => [x + v, z + u],
      uOf: (point) => point[1] - z,
      vOf: (point) => point[0] - x,
    }
  }
  return {
    jdir: [1, 0],
    bdir: [0, 1],
    L: length,
    W: width,
    toXZ: (u, v) => [x + u, z + v],
    uOf: (point) => point[0] - x,
    vOf: (point) => point[1] - z,
  }
}
