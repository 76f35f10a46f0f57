import {
  type Anchor,
  type Box,
  clearOf,
  DIM,
  ln,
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
 * of its places that is free. When none is, it goes to the nearest free spot of the drawing. From far away, a leader runs
 * back to what the text belongs to. All in mm on the sheet.
 */

export interface LabelPlace {
  x: number
  y: number
  anchor?: Anchor
  /** Degrees; at 90 the text reads downward. */
  rotate?: number
  /** Where a leader to the text begins. */
  leadFrom?: PlanPoint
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

function leaderTo({ x0, x1, y0, y1 }: Box, [x, y]: PlanPoint): [PlanPoint, PlanPoint] {
  const nearest: PlanPoint = [Math.min(x1, Math.max(x0, x)), y < y0 ? y0 - 0.3 : y1 + 0.3]
  return [[x, y], nearest]
}

/** Headings stand above the drawing, legends below it. */
const DRAWING = {
  x0: PAGE.area.x,
  x1: PAGE.area.x + PAGE.area.w,
  y0: PAGE.area.y + 10,
  y1: PAGE.area.y + PAGE.area.h - 20,
}
const SPOT = { w: 4, h: 2.4 }

/** Spots all over the drawing, the nearest first. */
function spotsAround({ x, y }: LabelPlace): LabelPlace[] {
  const steps = (from: number, to: number, step: number) =>
    Array.from({ length: Math.floor((to - from) / step) + 1 }, (_, index) => from + index * step)
  const distance = (spot: LabelPlace) => Math.hypot(spot.x - x, spot.y - y)
  return steps(DRAWING.y0 + SPOT.h, DRAWING.y1, SPOT.h)
    .flatMap((spotY) => steps(DRAWING.x0, DRAWING.x1, SPOT.w).map((spotX) => ({ x: spotX, y: spotY })))
    .map((spot): LabelPlace => ({ ...spot, leadFrom: [x, y] }))
    .sort((one, other) => distance(one) - distance(other))
}

/** So far a text goes that its leader may keep clear of others. */
const LONGEST_WAY = 40

/** `taken` are the lines and marks of the whole plan. */
export function labelWriter(taken: readonly Box[], { onPaper }: LabelSettings = {}): WriteLabel {
  const lines = [...taken]
  const texts: Box[] = []
  return (text, places, options) => {
    const boxAt = (place: LabelPlace) => boxOf(text, place, options.bold)
    const leaderBoxes = (place: LabelPlace) =>
      place.leadFrom ? lineBoxes(...leaderTo(boxAt(place), place.leadFrom), W.hair) : []
    const isClear = (place: LabelPlace) => {
      const box = boxAt(place)
      return isOnSheet(box) && clearOf(box, texts, 0)
    }
    const isFree = (place: LabelPlace) => clearOf(boxAt(place), lines, 0)
    const isLedClear = (place: LabelPlace) => leaderBoxes(place).every((part) => clearOf(part, texts, 0))

    const findSpot = () => {
      let nearest: LabelPlace | undefined
      for (const spot of spotsAround(places[0])) {
        if (nearest && Math.hypot(spot.x - places[0].x, spot.y - places[0].y) > LONGEST_WAY) break
        if (!isClear(spot) || !isFree(spot)) continue
        if (isLedClear(spot)) return spot
        nearest ??= spot
      }
      return nearest
    }

    const clear = places.filter(isClear)
    const free = clear.find((place) => isFree(place) && isLedClear(place))
    const place = free ?? (onPaper ? clear[0] : undefined) ?? findSpot() ?? clear[0] ?? places[0]
    const box = boxAt(place)
    texts.push(box)
    lines.push(...leaderBoxes(place))
    const { x, y, anchor, rotate, leadFrom } = place
    const look = { size: SIZE, ...options, anchor, rotate }
    const [from, to] = leadFrom ? leaderTo(box, leadFrom) : []
    return [
      from && to ? ln(...from, ...to, W.hair, DIM) : '',
      onPaper ? textPatch(x, y, text, look) : '',
      txt(x, y, text, look),
    ].join('')
  }
}

/** Right of a mark below or above it, then left of it, then farther away. The first place is the caller's. */
export function placesAround([x, y]: PlanPoint, dx: number, dy: number): LabelPlaces {
  const places = [0, 1, 2, 3, 4, 5, 6, 7, 8, 9].flatMap((row) =>
    [-2.2 - row * 2.4, 3.2 + row * 2.4].flatMap((down): LabelPlace[] => {
      const far = row > 1 ? { leadFrom: [x, y] as PlanPoint } : {}
      return [
        { x: x + dx, y: y + down, ...far },
        { x: x - dx, y: y + down, anchor: 'end', ...far },
      ]
    }),
  )
  return [{ x: x + dx, y: y + dy }, ...places]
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
