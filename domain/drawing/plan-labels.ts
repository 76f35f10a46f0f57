import {
  type Anchor,
  type Box,
  box,
  clearOf,
  DIM,
  ln,
  n,
  T,
  type TextOptions,
  textBox,
  textPatch,
  txt,
  W,
  WHITE,
} from '@/domain/drawing/drawing-kit'
import { PAGE } from '@/domain/drawing/sheet-page'
import type { PlanPoint } from '@/domain/plans/plan-record'

/**
 * Figures on a plan that can be read. Each text has a place of its own beside what it belongs to. When a line, a mark
 * or another text is there already, as with supports along the edge of a floor, or the sheet ends there, it goes to the
 * next of its places that is free. Texts for which none is free go to a free spot nearby, those of one mark as a list,
 * and a leader runs to them around the other texts. All in mm on the sheet.
 */

export interface LabelPlace {
  x: number
  y: number
  anchor?: Anchor
  /** The turn in degrees; at 90 the text reads downward. */
  rotate?: number
  /** The point where a leader begins when the text has to go elsewhere. Without it, that is the place itself. */
  leadFrom?: PlanPoint
}

/** The first place is where the text belongs. */
export type LabelPlaces = readonly [LabelPlace, ...LabelPlace[]]

export type WriteLabel = (text: string, places: LabelPlaces, options: TextOptions) => string

export interface LabelSettings {
  /** Texts lie on paper of their own, on plans full of thin lines that no text can keep clear of. */
  onPaper?: boolean
  /** Lines drawn before all texts, which may lie across them on paper of their own. */
  under?: readonly Box[]
}

const SIZE = T.small

/** Closer than `textWidth`, which takes all letters for capitals; still a little more than they need. */
const inkWidth = (text: string, bold?: boolean): number =>
  [...text].reduce(
    (sum, letter) => sum + (/[ijlftr.:,/() ]/.test(letter) ? 0.33 : /[a-ln-vx-z\d]/.test(letter) ? 0.57 : 0.85),
    0,
  ) *
  SIZE *
  (bold ? 1.1 : 1)

function boxOf(text: string, { x, y, anchor, rotate = 0 }: LabelPlace, bold?: boolean, width?: number): Box {
  const whole = textBox(x, y, text, SIZE, anchor, bold)
  const share = width === undefined ? 1 : Math.min(1, width / (whole.x1 - whole.x0 || 1))
  const flat = { ...whole, x0: x + (whole.x0 - x) * share, x1: x + (whole.x1 - x) * share }
  if (rotate === 0) return flat
  const [cos, sin] = [Math.cos((rotate * Math.PI) / 180), Math.sin((rotate * Math.PI) / 180)]
  const corners = [flat.x0, flat.x1].flatMap((cx) =>
    [flat.y0, flat.y1].map((cy) => [x + (cx - x) * cos - (cy - y) * sin, y + (cx - x) * sin + (cy - y) * cos] as const),
  )
  const [xs, ys] = [corners.map(([cx]) => cx), corners.map(([, cy]) => cy)]
  return { x0: Math.min(...xs), x1: Math.max(...xs), y0: Math.min(...ys), y1: Math.max(...ys) }
}

/** A slanting line covers the steps of a stair, not the whole rectangle around it. */
export function lineBoxes(a: PlanPoint, b: PlanPoint, width: number = W.cut): Box[] {
  const dx = b[0] - a[0]
  const dy = b[1] - a[1]
  const steps = Math.max(1, Math.ceil(Math.min(Math.abs(dx), Math.abs(dy))))
  const boxes: Box[] = []
  for (let step = 0; step < steps; step++) {
    const fromX = a[0] + dx * (step / steps)
    const fromY = a[1] + dy * (step / steps)
    const toX = a[0] + dx * ((step + 1) / steps)
    const toY = a[1] + dy * ((step + 1) / steps)
    boxes.push({
      x0: Math.min(fromX, toX) - width / 2,
      x1: Math.max(fromX, toX) + width / 2,
      y0: Math.min(fromY, toY) - width / 2,
      y1: Math.max(fromY, toY) + width / 2,
    })
  }
  return boxes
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

/** Headings stand above the drawing, legends below it. */
const DRAWING = {
  x0: PAGE.area.x,
  x1: PAGE.area.x + PAGE.area.w,
  y0: PAGE.area.y + 10,
  y1: PAGE.area.y + PAGE.area.h - 20,
}

const isInDrawing = ({ x0, x1, y0, y1 }: Box): boolean =>
  x0 >= DRAWING.x0 && x1 <= DRAWING.x1 && y0 >= DRAWING.y0 && y1 <= DRAWING.y1

// Leaders

const lengthOf = (way: readonly PlanPoint[]): number =>
  way.slice(1).reduce((sum, [x, y], index) => {
    const [fromX, fromY] = way[index] ?? [x, y]
    return sum + Math.hypot(x - fromX, y - fromY)
  }, 0)

const boxesOf = (way: readonly PlanPoint[], width: number = W.hair): Box[] =>
  way.slice(1).flatMap((to, index) => lineBoxes(way[index] ?? to, to, width))

/** Two leaders closer together would look like one. */
const LEADER_WIDTH = 1.2

/** A leader may go this far out of its way. */
const DETOUR = 12
const DETOUR_STEP = 1.2

/** Straight, around one corner or around two. */
function waysBetween(from: PlanPoint, to: PlanPoint): PlanPoint[][] {
  const [[ax, ay], [bx, by]] = [from, to]
  const between = (a: number, b: number) => {
    const first = Math.min(a, b) - DETOUR
    const count = Math.floor((Math.abs(b - a) + 2 * DETOUR) / DETOUR_STEP) + 1
    return Array.from({ length: count }, (_, index) => first + index * DETOUR_STEP)
  }
  return [
    [from, to],
    [from, [bx, ay], to],
    [from, [ax, by], to],
    ...between(ax, bx).map((x): PlanPoint[] => [from, [x, ay], [x, by], to]),
    ...between(ay, by).map((y): PlanPoint[] => [from, [ax, y], [bx, y], to]),
  ]
}

/** What any way between these points can touch. */
function within(boxes: readonly Box[], points: readonly PlanPoint[]): Box[] {
  const [xs, ys] = [points.map(([x]) => x), points.map(([, y]) => y)]
  const reach = DETOUR + LEADER_WIDTH
  const [x0, x1] = [Math.min(...xs) - reach, Math.max(...xs) + reach]
  const [y0, y1] = [Math.min(...ys) - reach, Math.max(...ys) + reach]
  return boxes.filter((box) => box.x0 < x1 && box.x1 > x0 && box.y0 < y1 && box.y1 > y0)
}

/** How far a way runs over lines and marks: little where it crosses a line, much along one. Stops at `enough`. */
function covering(parts: readonly Box[], lines: readonly Box[], enough = Number.POSITIVE_INFINITY): number {
  let sum = 0
  for (const part of parts) {
    for (const line of lines) {
      if (part.x0 >= line.x1 || part.x1 <= line.x0 || part.y0 >= line.y1 || part.y1 <= line.y0) continue
      const across = Math.min(part.x1, line.x1) - Math.max(part.x0, line.x0)
      const down = Math.min(part.y1, line.y1) - Math.max(part.y0, line.y0)
      sum += Math.max(across, down)
      if (sum >= enough) return sum
    }
  }
  return sum
}

/** This many free spots are compared; more while each needs a leader hard to follow, most while it crosses a text. */
const SPOTS = 25
const MORE_SPOTS = 80
const MOST_SPOTS = 400
const GOOD = 60

/** A leader that has to cross a text, as from a mark that texts enclose, is worse than any that is longer. */
const CROSSED_TEXT = 1000

/** Counts no further than `enough`. */
function crossed(parts: readonly Box[], texts: readonly Box[], enough: number): number {
  let count = 0
  for (const { x0, x1, y0, y1 } of texts) {
    for (const part of parts) {
      if (part.x0 >= x1 + 0.1 || part.x1 <= x0 - 0.1 || part.y0 >= y1 + 0.1 || part.y1 <= y0 - 0.1) continue
      count++
      break
    }
    if (count >= enough) break
  }
  return count
}

/** A text across a line, on paper of its own, is as bad as a leader so much longer for each mm. */
const ON_LINE = 6

const widthOf = ({ x0, x1, y0, y1 }: Box): number => Math.min(x1 - x0, y1 - y0)

/** No text lies across an outer wall or the edge of a floor. */
const isThin = (line: Box): boolean => widthOf(line) < W.cut - 0.01

/** The heaviest lines part one thing from the next, so that a text beyond them would seem to belong there. */
const isBorder = (line: Box): boolean => Math.abs(widthOf(line) - W.cutHeavy) < 0.01

/** A mark in which a leader begins is nothing that it covers. */
const isMarkAt =
  ([x, y]: PlanPoint) =>
  ({ x0, x1, y0, y1 }: Box): boolean =>
    x0 <= x && x <= x1 && y0 <= y && y <= y1 && Math.max(x1 - x0, y1 - y0) < 5

// Spots away from the mark

const ROW = 2.4
/** The blank between two texts in one row. */
const BLANK = 0.6

/** Steps from a mark to all spots of the drawing, the nearest first. */
function stepsAround(): PlanPoint[] {
  const grid = (reach: number, across: number, down: number) => {
    const steps = (step: number) =>
      Array.from({ length: 2 * Math.floor(reach / step) + 1 }, (_, index) => (index - Math.floor(reach / step)) * step)
    return steps(across).flatMap((x) => steps(down).map((y): PlanPoint => [x, y]))
  }
  const near = 12
  return [...grid(near, 2, 1.2), ...grid(320, 4, ROW).filter(([x, y]) => Math.max(Math.abs(x), Math.abs(y)) > near)]
    .filter(([x]) => x !== 0)
    .sort(([ax, ay], [bx, by]) => Math.hypot(ax, ay) - Math.hypot(bx, by))
}

interface Label {
  text: string
  places: LabelPlaces
  options: TextOptions
}

interface Written {
  svg: string
  /** A text on a line has to be drawn after it. */
  isOnLine: boolean
}

interface Spot {
  places: LabelPlace[]
  leader: PlanPoint[]
}

const inkBoxOf = ({ text, options: { bold } }: Label, place: LabelPlace): Box =>
  boxOf(text, place, bold, inkWidth(text, bold))

const paperUnder = ({ x0, x1, y0, y1 }: Box): string => box(x0 - 0.2, y0, x1 - x0 + 0.4, y1 - y0, { fill: WHITE })

/** `taken` are the lines and marks of the whole plan. */
function writeLabels(
  labels: readonly Label[],
  taken: readonly Box[],
  { onPaper, under = [] }: LabelSettings,
): Written[] {
  const leaders: Box[] = []
  const texts: Box[] = []
  /** What the same texts cover in ink: leaders may pass closer. */
  const inks: Box[] = []
  const written = labels.map((): Written => ({ svg: '', isOnLine: false }))

  const put = (index: number, label: Label, place: LabelPlace, leader: readonly PlanPoint[] = []) => {
    const { text, options } = label
    const whole = boxOf(text, place, options.bold)
    texts.push(place.rotate ? whole : { ...whole, x0: whole.x0 - BLANK, x1: whole.x1 + BLANK })
    const ink = inkBoxOf(label, place)
    inks.push(ink)
    leaders.push(...boxesOf(leader))
    const isOnLine = !onPaper && !clearOf(ink, taken, 0)
    const { x, y, anchor, rotate } = place
    const look = { size: SIZE, ...options, anchor, rotate }
    const svg = [
      ...leader.slice(1).map((to, corner) => ln(...(leader[corner] ?? to), ...to, W.hair, DIM)),
      onPaper ? textPatch(x, y, text, look) : '',
      isOnLine || !clearOf(ink, under, 0) ? paperUnder(ink) : '',
      txt(x, y, text, look),
    ].join('')
    written[index] = { svg, isOnLine }
  }

  const clearPlaces = ({ text, places, options }: Label) =>
    places.filter((place) => {
      const box = boxOf(text, place, options.bold)
      return isOnSheet(box) && clearOf(box, texts, 0)
    })

  const leastCovering = (label: Label, places: readonly LabelPlace[]): LabelPlace | undefined => {
    const covered = places.map((place) => covering([inkBoxOf(label, place)], taken))
    return places[covered.indexOf(Math.min(...covered))]
  }

  const [lines, marks] = [taken.filter(isThin), taken.filter((box) => !isThin(box))]
  let steps: PlanPoint[] | undefined
  /** Finds a spot for a list of texts beside which a leader ends. */
  const findSpot = (list: readonly Label[], from: PlanPoint): Spot | undefined => {
    steps ??= stepsAround()
    const [x, y] = from
    const others = taken.filter((line) => !isMarkAt(from)(line))
    const weights: [number, Box[]][] = [
      [4, leaders],
      [20, taken.filter(isBorder)],
      [2, others],
    ]
    const kept = [...marks, ...leaders]
    const height = (list.length - 1) * ROW
    let best: Spot | undefined
    let least = Number.POSITIVE_INFINITY
    let tried = 0
    for (const [dx, dy] of steps) {
      if (Math.hypot(dx, dy) - height / 2 - 1 >= least) break
      const anchor = dx < 0 ? 'end' : 'start'
      const top = y + dy - height / 2
      const places = list.map((_, row): LabelPlace => ({ x: x + dx, y: top + row * ROW + 0.3 * SIZE, anchor }))
      const boxes = list.map(({ text, options }, row) => boxOf(text, places[row] as LabelPlace, options.bold))
      if (!boxes.every((box) => isInDrawing(box) && clearOf(box, texts, 0.1) && clearOf(box, kept, 0.1))) continue
      const inked = list.map((label, row) => inkBoxOf(label, places[row] as LabelPlace))
      const onLines = ON_LINE * covering(inked, lines)
      if (Math.hypot(dx, dy) - height / 2 - 1 + onLines >= least) continue

      tried++
      if (tried > (least < GOOD ? SPOTS : least < CROSSED_TEXT ? MORE_SPOTS : MOST_SPOTS)) break
      const side = x + dx + (dx < 0 ? 0.6 : -0.6)
      const [end, last] = dy < 0 ? [top + height, top] : [top, top + height]
      const ends: PlanPoint[] = [from, [side, end], [side, last]]
      const around = within([...inks, ...inked], ends)
      const near = weights.map(([weight, covered]) => [weight, within(covered, ends)] as const)
      for (const way of waysBetween(from, [side, end])) {
        const effort = onLines + lengthOf(way) + 2 * (way.length - 2)
        if (effort >= least) continue
        const leader: PlanPoint[] = height > 0 ? [...way, [side, last]] : way
        const overTexts = crossed(boxesOf(leader), around, (least - effort) / CROSSED_TEXT)
        if (effort + CROSSED_TEXT * overTexts >= least) continue
        const broad = boxesOf(leader, LEADER_WIDTH)
        let cost = effort
        for (const [weight, covered] of near) {
          cost += weight * covering(broad, covered, (least - cost) / weight)
          if (cost >= least) break
        }
        const total = cost + CROSSED_TEXT * overTexts
        if (total >= least) continue
        least = total
        best = { places, leader }
      }
    }
    return best
  }

  const far = new Map<string, { from: PlanPoint; indexes: number[] }>()
  for (const [index, label] of labels.entries()) {
    const clear = clearPlaces(label)
    const free = clear.find((place) => clearOf(boxOf(label.text, place, label.options.bold), taken, 0))
    const place = free ?? (onPaper ? leastCovering(label, clear) : undefined)
    if (place) {
      put(index, label, place)
      continue
    }
    const [{ x, y, leadFrom }] = label.places
    const from = leadFrom ?? [x, y]
    const mark = `${n(from[0])} ${n(from[1])}`
    const list = far.get(mark) ?? { from, indexes: [] }
    far.set(mark, list)
    list.indexes.push(index)
  }
  for (const { from, indexes } of far.values()) {
    const list = indexes.map((index) => labels[index] as Label)
    const spot = findSpot(list, from)
    for (const [row, label] of list.entries()) {
      const place = spot?.places[row] ?? clearPlaces(label)[0] ?? label.places[0]
      put(indexes[row] as number, label, place, row === 0 ? spot?.leader : [])
    }
  }
  return written
}

/**
 * `draw` gives the elements of a plan, or of a part of it, in their order. It runs twice: all texts have to be known
 * before the first gets its place. Those that had to go across a line come last. `taken` are the lines and marks of the
 * whole plan.
 */
export function withLabels(
  taken: readonly Box[],
  settings: LabelSettings,
  draw: (write: WriteLabel) => string[],
): string[] {
  const labels: Label[] = []
  draw((text, places, options) => {
    labels.push({ text, places, options })
    return ''
  })
  const written = writeLabels(labels, taken, settings)
  const inPlace = written.values()
  return [
    ...draw(() => {
      const label = inPlace.next().value
      return label && !label.isOnLine ? label.svg : ''
    }),
    ...written.filter(({ isOnLine }) => isOnLine).map(({ svg }) => svg),
  ]
}

/** The places of a text around a mark, from the nearest rows to the farther ones. The first place is the caller's. */
export function placesAround([x, y]: PlanPoint, dx: number, dy: number): LabelPlaces {
  const places = [-2.2, 3.2, -2.2 - ROW, 3.2 + ROW].flatMap((down): LabelPlace[] => [
    { x: x + dx, y: y + down },
    { x: x - dx, y: y + down, anchor: 'end' },
  ])
  return [{ x: x + dx, y: y + dy, leadFrom: [x, y] }, ...places]
}

/** The places of a text on either side of a wall, at its middle or a little along it; at worst farther away. */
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
  return [{ ...at(0.5, false), leadFrom: [(ax + bx) / 2, (ay + by) / 2] }, ...places]
}
