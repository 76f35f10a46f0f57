import { type Anchor, box, DIM, fit, INK, ln, n, pointList, T, txt, W, WHITE } from '@/domain/drawing/drawing-kit'
import type { FastenerLine } from '@/domain/frame/records/fasteners'

/*
 * The symbols that connection sketches are made of. A sketch shows how a joint is made, not how large it is: it has a
 * canvas of 64 by 48 units, from the top left, and whoever shows it scales the whole. Members are named at the top, how
 * they are fixed stands in the two lines at the bottom.
 */

export const SKETCH_W = 64
export const SKETCH_H = 48

export interface SketchPalette {
  ink: string
  dim: string
  /** "transparent" lets through what lies under the sketch. */
  paper: string
  /** The colour of fasteners, and of what is picked out. */
  accent: string
}

/** The colours for print. */
export const SHEET_PALETTE: SketchPalette = { ink: INK, dim: DIM, paper: WHITE, accent: INK }
/** The colours for a screen, which are those of the text around the sketch. */
export const APP_PALETTE: SketchPalette = {
  ink: 'currentColor',
  dim: 'currentColor',
  paper: 'transparent',
  accent: '#3fbf7f',
}

export const MEMBER_TINT = '#f1ece2'
export const STUD_TINT = '#e6dfd0'

export interface SketchContext {
  pal: SketchPalette
  /** True for light-gauge steel, false for timber. */
  steel: boolean
  out: string[]
}

/** Draws one joint with its own fasteners; some look at the kind of joint. */
export type Sketch = (to: SketchContext, fasteners: readonly FastenerLine[], kind: string | undefined) => void

export type Point = readonly [x: number, y: number]

export const firstOf = (fasteners: readonly FastenerLine[], ...kinds: string[]): FastenerLine | undefined =>
  fasteners.find((line) => kinds.includes(line.kind))

const DASH = '1.2 0.8'

const isClear = ({ pal }: SketchContext) => pal.paper === 'transparent'

// Members

interface MemberLook {
  fill?: string
  width?: number
}

export function member(to: SketchContext, x: number, y: number, w: number, h: number, look: MemberLook = {}): void {
  const { fill = 'none', width = W.cutLight } = look
  to.out.push(box(x, y, w, h, { fill, stroke: to.pal.ink, 'stroke-width': width }))
}

/** A wall plate, chord or beam: tinted as timber, plain as steel. */
export const tintedTimber = (to: SketchContext): MemberLook => (to.steel ? {} : { fill: MEMBER_TINT })

export function line(to: SketchContext, [x1, y1]: Point, [x2, y2]: Point, width: number = W.cut): void {
  to.out.push(ln(x1, y1, x2, y2, width, to.pal.ink))
}

export function dashedLine(to: SketchContext, [x1, y1]: Point, [x2, y2]: Point, width: number = W.thin): void {
  to.out.push(ln(x1, y1, x2, y2, width, to.pal.ink, DASH))
}

/** A steel track or chord seen from its end, open at the top. */
export function track(to: SketchContext, x: number, y: number, w: number, h: number): void {
  const [right, foot] = [x + w, y + h]
  line(to, [x, y], [x, foot], W.cutLight)
  line(to, [x, foot], [right, foot], W.cutLight)
  line(to, [right, foot], [right, y], W.cutLight)
  line(to, [x, y], [x + 1.6, y], W.cutLight)
  line(to, [right, y], [right - 1.6, y], W.cutLight)
}

/** The same member as a steel track, or as a piece of timber. */
export function trackOrPlate(to: SketchContext, x: number, y: number, w: number, h: number, look?: MemberLook): void {
  if (to.steel) track(to, x, y, w, h)
  else member(to, x, y, w, h, look)
}

const shape = (to: SketchContext, element: 'polygon' | 'polyline', points: readonly Point[]) =>
  to.out.push(
    `<${element} points="${pointList(points)}" fill="none" stroke="${to.pal.ink}" stroke-width="${W.cutLight}"/>`,
  )

export const polygon = (to: SketchContext, ...points: Point[]) => shape(to, 'polygon', points)
export const polyline = (to: SketchContext, ...points: Point[]) => shape(to, 'polyline', points)

/** Picks out a part with a dashed line: a chosen panel joint, a nail plate, a tie over plates. */
export function dashedOutline(to: SketchContext, x: number, y: number, w: number, h: number): void {
  const stroke = { stroke: to.pal.accent, 'stroke-width': W.thin, 'stroke-dasharray': DASH }
  to.out.push(box(x, y, w, h, { fill: 'none', ...stroke }))
}

// Fasteners

/** Any fastener seen head-on, a connector's nails too. */
export function screw(to: SketchContext, x: number, y: number): void {
  const cross = isClear(to) ? to.pal.ink : to.pal.paper
  to.out.push(
    `<circle cx="${n(x)}" cy="${n(y)}" r="0.9" fill="${to.pal.accent}" stroke="none"/>`,
    ln(x - 0.6, y, x + 0.6, y, W.hair, cross),
    ln(x, y - 0.6, x, y + 0.6, W.hair, cross),
  )
}

export function screws(to: SketchContext, count: number, at: (index: number) => Point): void {
  for (let index = 0; index < count; index++) screw(to, ...at(index))
}

/** A nail from its head at `x` and `y`, by the length of its shank. */
export function nail(to: SketchContext, x: number, y: number, dx: number, dy: number): void {
  const length = Math.hypot(dx, dy) || 1
  const [ux, uy] = [(-dy / length) * 0.8, (dx / length) * 0.8]
  to.out.push(
    ln(x, y, x + dx, y + dy, W.object, to.pal.accent),
    ln(x - ux, y - uy, x + ux, y + uy, W.object, to.pal.accent),
  )
}

export function bolt(to: SketchContext, x: number, y: number, length: number, halfWasher: number): void {
  line(to, [x, y], [x, y + length], W.object)
  to.out.push(box(x - 1.4, y - 1.6, 2.8, 1.6, { fill: to.pal.accent, stroke: 'none' }))
  line(to, [x - halfWasher, y], [x + halfWasher, y])
}

const STRAP_WIDTH = 2.2

export function strapBand(to: SketchContext, p: Point, q: Point, width: number = W.thin): void {
  const [dx, dy] = [q[0] - p[0], q[1] - p[1]]
  const length = Math.hypot(dx, dy) || 1
  for (const side of [STRAP_WIDTH / 2, -STRAP_WIDTH / 2]) {
    const [ox, oy] = [(-dy / length) * side, (dx / length) * side]
    line(to, [p[0] + ox, p[1] + oy], [q[0] + ox, q[1] + oy], width)
  }
}

export function tensioner(to: SketchContext, x: number, y: number, angle: number, [cx, cy]: Point): void {
  const turn = `rotate(${angle} ${n(cx)} ${n(cy)})`
  const fill = isClear(to) ? 'none' : to.pal.paper
  to.out.push(box(x, y, 6, 3, { transform: turn, fill, stroke: to.pal.ink, 'stroke-width': W.object }))
}

// Ground

const GROUND: readonly [number, number] = [4, 60]
const HATCH_STEP = 2.2

/** A slab or footing across the sketch, hatched. */
export function ground(to: SketchContext, top: number, depth: number): void {
  const [left, right] = GROUND
  member(to, left, top, right - left, depth, { width: W.cut })
  for (let index = 0; ; index++) {
    const start = left - depth + HATCH_STEP * index
    if (start >= right) return
    const [x1, x2] = [Math.max(left, start), Math.min(right, start + depth)]
    if (x2 > x1) to.out.push(ln(x1, top + x1 - start, x2, top + x2 - start, W.hair, to.pal.dim))
  }
}

// Texts

/** Names a member. */
export function label(to: SketchContext, x: number, y: number, text: string, anchor: Anchor = 'start'): void {
  to.out.push(txt(x, y, text.toUpperCase(), { size: T.small, fill: to.pal.ink, bold: true, anchor }))
}

/** Says how a member is fixed, or names a lesser part. */
export function note(to: SketchContext, x: number, y: number, text: string, anchor: Anchor = 'start'): void {
  to.out.push(txt(x, y, fit(text.toUpperCase(), 54), { size: T.small, fill: to.pal.dim, anchor }))
}

export function spacingMark(to: SketchContext, x: number, y1: number, y2: number): void {
  line(to, [x, y1], [x, y2], W.hair)
  for (const y of [y1, y2]) line(to, [x - 1, y], [x + 1, y], W.hair)
}
