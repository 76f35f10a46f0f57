import type { DesignPass, WindPush } from '@/domain/frame/design/pass/design-pass'
import { roofSurface, uvRect } from '@/domain/frame/design/roof/roof-surface'
import type { FrameStorey, PlanPoint, PlanRect, RoofBlock } from '@/domain/frame/records/frame-records'
import type { BracingDirection } from '@/domain/frame/records/house-frame-design'
import { type RackingRequest, rackingPressure } from '@/domain/frame/wind/racking-pressure'
import { sum } from '@/domain/shared/numbers'

/**
 * What the wind meets of a building, and how hard it pushes there. Its outline, as one sees it when looking along the
 * wind, is measured on a grid of points; each storey sees the roofs and the storeys from its own up. Lengths and levels
 * in mm.
 */

export type Wind = BracingDirection['wind']

const GRID = 200
/** How far the grid reaches past the eaves. */
const MARGIN = 200

/** A strip of the outline, `at` a place across the wind, with its highest level. */
export interface OutlineRow {
  at: number
  top: number
}

/** The outline of one storey, by the axis along which the wind blows. */
export type Outline = Record<Wind, OutlineRow[]>

const gridFrom = (low: number, high: number): number[] =>
  Array.from({ length: Math.floor((high - low) / GRID) + 1 }, (_, step) => low + step * GRID)

export function outlines({ storeys, roofBlocks, chord, roof }: DesignPass, box: PlanRect): Map<FrameStorey, Outline> {
  const margin = (roof?.overhang ?? 0) + MARGIN
  const xs = gridFrom(box.x0 - margin, box.x1 + margin)
  const ys = gridFrom(box.y0 - margin, box.y1 + margin)
  const lift = (chord?.depth ?? 0) / 2
  const rowsAt = (places: readonly number[]) => places.map((at) => ({ at, top: Number.NEGATIVE_INFINITY }))
  const seen = new Map(storeys.map((storey): [FrameStorey, Outline] => [storey, { x: rowsAt(ys), y: rowsAt(xs) }]))
  const raise = (row: OutlineRow | undefined, level: number) => {
    if (row && level > row.top) row.top = level
  }
  const topDown = [...seen].reverse()
  for (const [column, x] of xs.entries()) {
    for (const [line, y] of ys.entries()) {
      const point: PlanPoint = [x, y]
      let highest = roofSurface(roofBlocks, point, lift) ?? Number.NEGATIVE_INFINITY
      for (const [{ fp }, outline] of topDown) {
        if (fp.plateLevel > highest && fp.inside(point)) highest = fp.plateLevel
        raise(outline.x[line], highest)
        raise(outline.y[column], highest)
      }
    }
  }
  return seen
}

/** The area of the outline over a level, in m². */
export const areaOver = (level: number, rows: readonly OutlineRow[]): number =>
  sum(rows.map(({ top }) => Math.max(0, top - level) * GRID)) / 1_000_000

// How hard it pushes

const acrossRidge = (block: RoofBlock): number => {
  const { v0, v1 } = uvRect(block, block.rect)
  return v1 - v0
}

/** The largest block decides for all storeys. */
function mainBlock(blocks: readonly RoofBlock[]): RoofBlock | null {
  const areaOf = (block: RoofBlock) => (block.ownU[1] - block.ownU[0]) * acrossRidge(block)
  return blocks.reduce<RoofBlock | null>(
    (largest, block) => (!largest || areaOf(block) > areaOf(largest) ? block : largest),
    null,
  )
}

function faceTowards(wind: Wind, { kind, ridge }: RoofBlock): RackingRequest['face'] {
  if (kind === 'skillion' || (wind === 'x') === (ridge === 'y')) return 'long-side'
  return kind === 'hip' ? 'hip-end' : 'gable-end'
}

/** What the bracing of a storey is designed for. */
export function pressureFor(
  wind: Wind,
  { wind: site, roofBlocks }: DesignPass,
  lowerStorey: boolean,
  wallHeightMm: number,
): { kPa: number; basis: string } {
  if (site.racking.source === 'table') return { kPa: site.racking[wind], basis: 'entered AS 1684.2 table value' }
  const block = mainBlock(roofBlocks)
  const request = { quKPa: site.qu, wallHeightMm }
  if (!block) return rackingPressure({ ...request, face: 'flat', widthMm: 0, pitchDeg: 0 })
  const { pitchDeg } = block
  return rackingPressure({
    ...request,
    face: faceTowards(wind, block),
    widthMm: acrossRidge(block),
    pitchDeg,
    lowerStorey,
  })
}

/** The block whose rectangle the wind meets first in a strip of the outline, when it blows up or down the axis. */
function firstMet(blocks: readonly RoofBlock[], wind: Wind, at: number, isUp: boolean): RoofBlock | null {
  const edge = ({ rect: { x0, x1, y0, y1 } }: RoofBlock) => {
    const [low, high] = wind === 'x' ? [x0, x1] : [y0, y1]
    return isUp ? low : -high
  }
  const met = blocks.filter(({ rect: { x0, x1, y0, y1 } }) => {
    const [low, high] = wind === 'x' ? [y0, y1] : [x0, x1]
    return at >= low && at <= high
  })
  return met.reduce<RoofBlock | null>((first, block) => (!first || edge(block) < edge(first) ? block : first), null)
}

/**
 * What really pushes on a storey over a level: every face counts by itself, so the gable of a wing and the upright
 * sides of a skillion take more than a roof that slopes away. Of the two ways in which the wind may blow, the worse.
 */
export function pushOver(
  level: number,
  rows: readonly OutlineRow[],
  wind: Wind,
  { wind: site, roofBlocks }: Pick<DesignPass, 'wind' | 'roofBlocks'>,
  lowerStorey: boolean,
  wallHeightMm: number,
): WindPush {
  const kPaOn = (block: RoofBlock | null): number => {
    if (site.racking.source === 'table') return site.racking[wind]
    const request = { quKPa: site.qu, wallHeightMm, lowerStorey }
    const isUpright =
      !block || block.kind === 'skillion' || (block.kind === 'gable' && (wind === 'x') === (block.ridge === 'x'))
    if (isUpright) return rackingPressure({ ...request, face: 'flat', widthMm: 0, pitchDeg: 0 }).kPa
    return rackingPressure({ ...request, face: 'long-side', widthMm: acrossRidge(block), pitchDeg: block.pitchDeg }).kPa
  }
  const pushes = [true, false].map((isUp): WindPush => {
    const strips = rows.map(({ at, top }) => ({
      at,
      kN: top > level ? ((top - level) * GRID * kPaOn(firstMet(roofBlocks, wind, at, isUp))) / 1_000_000 : 0,
    }))
    const kN = sum(strips.map((strip) => strip.kN))
    return { kN, at: kN > 0 ? sum(strips.map((strip) => strip.kN * strip.at)) / kN : 0 }
  })
  return pushes.reduce((worse, push) => (push.kN > worse.kN ? push : worse))
}
