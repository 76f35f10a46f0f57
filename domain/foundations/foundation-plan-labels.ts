import {
  type Anchor,
  type Box,
  clearOf,
  T,
  type TextOptions,
  textBox,
  textWidth,
  txt,
  W,
} from '@/domain/drawing/drawing-kit'
import type { PlanPoint } from '@/domain/plans/plan-record'

/**
 * Figures on a plan that can be read. Each text has a place of its own beside what it belongs to. When a line, a mark or
 * another text is there already, as with supports along the edge of a floor, it goes to the next of its places that is
 * free; when none is, it stays at the first. All in mm on the sheet.
 */

export interface LabelPlace {
  x: number
  y: number
  anchor?: Anchor
  /** Reads downward. */
  isUpright?: boolean
}

export type WriteLabel = (text: string, places: readonly [LabelPlace, ...LabelPlace[]], options: TextOptions) => string

const SIZE = T.small
const HALF_LINE = W.cut / 2

function boxOf(text: string, { x, y, anchor, isUpright }: LabelPlace): Box {
  if (!isUpright) return textBox(x, y, text, SIZE, anchor)
  return { x0: x - 0.2 * SIZE, x1: x + 0.75 * SIZE, y0: y, y1: y + textWidth(text, SIZE) }
}

/** A slanting line covers the steps of a stair, not the whole rectangle around it. */
export function lineBoxes([ax, ay]: PlanPoint, [bx, by]: PlanPoint): Box[] {
  const steps = Math.max(1, Math.ceil(Math.min(Math.abs(bx - ax), Math.abs(by - ay))))
  return Array.from({ length: steps }, (_, step) => {
    const [from, to] = [step / steps, (step + 1) / steps]
    const [xs, ys] = [
      [ax + (bx - ax) * from, ax + (bx - ax) * to],
      [ay + (by - ay) * from, ay + (by - ay) * to],
    ]
    return {
      x0: Math.min(...xs) - HALF_LINE,
      x1: Math.max(...xs) + HALF_LINE,
      y0: Math.min(...ys) - HALF_LINE,
      y1: Math.max(...ys) + HALF_LINE,
    }
  })
}

export const markBox = ([x, y]: PlanPoint, side: number): Box => ({
  x0: x - side / 2,
  x1: x + side / 2,
  y0: y - side / 2,
  y1: y + side / 2,
})

/** `taken` are the lines and marks of the whole plan; texts are added as they are written. */
export function labelWriter(taken: readonly Box[]): WriteLabel {
  const covered = [...taken]
  return (text, places, options) => {
    const place = places.find((candidate) => clearOf(boxOf(text, candidate), covered, 0)) ?? places[0]
    covered.push(boxOf(text, place))
    const { x, y, anchor, isUpright } = place
    return txt(x, y, text, { size: SIZE, ...options, anchor, ...(isUpright && { rotate: 90 }) })
  }
}

/** Right of a mark below or above it, then left of it, then farther away. The first place is the caller's. */
export function placesAround([x, y]: PlanPoint, dx: number, dy: number): [LabelPlace, ...LabelPlace[]] {
  const above = -2.2
  const below = 3.2
  const rows = [above, below, above - 2.4, below + 2.4, above - 4.8, below + 4.8]
  return [
    { x: x + dx, y: y + dy },
    ...rows.flatMap((row): LabelPlace[] => [
      { x: x + dx, y: y + row },
      { x: x - dx, y: y + row, anchor: 'end' },
    ]),
  ]
}

/** On one side of a wall or the other, at its middle or a little along it. */
export function placesAlong([ax, ay]: PlanPoint, [bx, by]: PlanPoint): [LabelPlace, ...LabelPlace[]] {
  const isUpright = Math.abs(bx - ax) < Math.abs(by - ay)
  const at = (share: number, isOther: boolean): LabelPlace => {
    const [x, y] = [ax + (bx - ax) * share, ay + (by - ay) * share]
    const away = isOther ? 1.2 + 0.75 * SIZE : 1.2
    if (isUpright) return { x: isOther ? x - away : x + away, y, isUpright }
    return { x, y: isOther ? y + away : y - away }
  }
  const shares = [0.5, 0.4, 0.6, 0.3, 0.7, 0.2, 0.8, 0.1]
  return [at(0.5, false), ...shares.flatMap((share) => [at(share, false), at(share, true)])]
}
