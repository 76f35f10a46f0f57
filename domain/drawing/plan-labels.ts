import {
  type Anchor,
  type Box,
  clearOf,
  T,
  type TextOptions,
  textBox,
  textPatch,
  txt,
  W,
} from '@/domain/drawing/drawing-kit'
import { PAGE } from '@/domain/drawing/sheet-page'
import type { PlanPoint } from '@/domain/plans/plan-record'

/**
 * Figures on a plan that can be read. Each text has a place of its own beside what it belongs to. When a line, a mark or
 * another text is there already, as with supports along the edge of a floor, or the sheet ends there, it goes to the next
 * of its places that is free; when none is, to one without another text, else to the first. All in mm on the sheet.
 */

export interface LabelPlace {
  x: number
  y: number
  anchor?: Anchor
  /** Degrees; at 90 the text reads downward. */
  rotate?: number
}

/** The first place is where the text belongs. */
export type LabelPlaces = readonly [LabelPlace, ...LabelPlace[]]

export type WriteLabel = (text: string, places: LabelPlaces, options: TextOptions) => string

export interface LabelSettings {
  /** Texts lie on paper of their own. For plans full of thin lines that no text can keep clear of. */
  onPaper?: boolean
}

const SIZE = T.small

function boxOf(text: string, { x, y, anchor, rotate = 0 }: LabelPlace, bold?: boolean): Box {
  const flat = textBox(x, y, text, SIZE, anchor, bold)
  if (rotate === 0) return flat
  const [cos, sin] = [Math.cos((rotate * Math.PI) / 180), Math.sin((rotate * Math.PI) / 180)]
  const corners = [flat.x0, flat.x1].flatMap((cx) =>
    [flat.y0, flat.y1].map((cy) => [x + (cx - x) * cos - (cy - y) * sin, y + (cx - x) * sin + (cy - y) * cos] as const),
  )
  const [xs, ys] = [corners.map(([cx]) => cx), corners.map(([, cy]) => cy)]
  return { x0: Math.min(...xs), x1: Math.max(...xs), y0: Math.min(...ys), y1: Math.max(...ys) }
}

/** A slanting line covers the steps of a stair, not the whole rectangle around it. */
export function lineBoxes([ax, ay]: PlanPoint, [bx, by]: PlanPoint, width: number = W.cut): Box[] {
  const steps = Math.max(1, Math.ceil(Math.min(Math.abs(bx - ax), Math.abs(by - ay))))
  return Array.from({ length: steps }, (_, step) => {
    const [from, to] = [step / steps, (step + 1) / steps]
    const [xs, ys] = [
      [ax + (bx - ax) * from, ax + (bx - ax) * to],
      [ay + (by - ay) * from, ay + (by - ay) * to],
    ]
    return {
      x0: Math.min(...xs) - width / 2,
      x1: Math.max(...xs) + width / 2,
      y0: Math.min(...ys) - width / 2,
      y1: Math.max(...ys) + width / 2,
    }
  })
}

export const markBox = ([x, y]: PlanPoint, side: number): Box => ({
  x0: x - side / 2,
  x1: x + side / 2,
  y0: y - side / 2,
  y1: y + side / 2,
})

const isOnSheet = ({ x0, x1, y0, y1 }: Box): boolean => {
  const { x, y, w, h } = PAGE.area
  return x0 >= x && x1 <= x + w && y0 >= y && y1 <= y + h
}

/** `taken` are the lines and marks of the whole plan. */
export function labelWriter(taken: readonly Box[], { onPaper }: LabelSettings = {}): WriteLabel {
  const texts: Box[] = []
  return (text, places, options) => {
    const clear = places.filter((place) => {
      const box = boxOf(text, place, options.bold)
      return isOnSheet(box) && clearOf(box, texts, 0)
    })
    const free = clear.find((place) => clearOf(boxOf(text, place, options.bold), taken, 0))
    const place = free ?? clear[0] ?? places[0]
    texts.push(boxOf(text, place, options.bold))
    const { x, y, anchor, rotate } = place
    const look = { size: SIZE, ...options, anchor, rotate }
    return (onPaper ? textPatch(x, y, text, look) : '') + txt(x, y, text, look)
  }
}

/** Right of a mark below or above it, then left of it, then farther away. The first place is the caller's. */
export function placesAround([x, y]: PlanPoint, dx: number, dy: number): LabelPlaces {
  const rows = [0, 1, 2, 3, 4, 5, 6, 7, 8, 9].flatMap((row) => [-2.2 - row * 2.4, 3.2 + row * 2.4])
  return [
    { x: x + dx, y: y + dy },
    ...rows.flatMap((row): LabelPlace[] => [
      { x: x + dx, y: y + row },
      { x: x - dx, y: y + row, anchor: 'end' },
    ]),
  ]
}

/** On one side of a wall or the other, at its middle or a little along it; at worst farther away from it. */
export function placesAlong([ax, ay]: PlanPoint, [bx, by]: PlanPoint): LabelPlaces {
  const isUpright = Math.abs(bx - ax) < Math.abs(by - ay)
  const at = (share: number, isOther: boolean, farther = 0): LabelPlace => {
    const [x, y] = [ax + (bx - ax) * share, ay + (by - ay) * share]
    const away = (isOther ? 1.2 + 0.75 * SIZE : 1.2) + farther
    if (isUpright) return { x: isOther ? x - away : x + away, y, rotate: 90 }
    return { x, y: isOther ? y + away : y - away }
  }
  const shares = [0.5, 0.4, 0.6, 0.3, 0.7, 0.2, 0.8, 0.1]
  const places = [0, 1.5, 3].flatMap((farther) =>
    shares.flatMap((share) => [at(share, false, farther), at(share, true, farther)]),
  )
  return [at(0.5, false), ...places]
}
