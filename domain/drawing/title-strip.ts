import { box, caps, DIM, fit, INK, ln, T, txt, W, wrap } from '@/domain/drawing/drawing-kit'
import { PAGE } from '@/domain/drawing/sheet-page'

/** The strip at the right of every sheet of a frame and its foundation. It is written downward; the stamp stands fixed. */

/** What all sheets of a set say alike. */
export interface SheetMeta {
  projectName: string
  /** Printed as the job number. */
  projectNumber?: string | null
  revision?: string | null
  drawnBy?: string | null
  /** "NOT FOR CONSTRUCTION". The sheet set takes it from the design when it is absent; '' is no stamp. */
  stamp?: string | null
  /** Printed above the stamp, five at most. */
  stampLines?: string[] | null
}

export const FRAME_SHEET_DISCLAIMER =
  'FRAME DETAILING + INDICATIVE CHECKS ONLY. Bracing, tie-down and member checks are indicative (AS 1684 / AS 4055 method, generic capacities unless marked verified). Truss and connection design, and certification, are by the engineer / truss manufacturer. Check all dimensions on site.'

const LINE_CHARS = 44
const LINE_STEP = 2.6
const LEFT = PAGE.strip.x
const RIGHT = LEFT + PAGE.strip.w
const FOOT = PAGE.h - PAGE.margin

const rule = (y: number) => ln(LEFT, y, RIGHT, y, W.hair, DIM)

function noteLines(notes: readonly string[], top: number): string[] {
  const lines: string[] = []
  let y = top
  for (const note of notes) {
    for (const line of wrap(note, LINE_CHARS, 6)) {
      if (y > FOOT - 30) return lines
      lines.push(txt(LEFT, y, line, { size: T.small }))
      y += LINE_STEP
    }
    y += 1.2
  }
  return lines
}

function stampBox(stamp: string, above: readonly string[]): string[] {
  const base = FOOT - 22
  const outline = { fill: 'none', stroke: INK, 'stroke-width': W.cut }
  const lines = above.slice(0, 5)
  return [
    box(LEFT - 1, base - 12, PAGE.strip.w + 2, 7, outline),
    txt(LEFT + 1, base - 7, fit(stamp, 30), { size: T.sheet * 0.7, bold: true }),
    ...lines.map((line, index) => {
      const y = base - 14 - (lines.length - 1 - index) * 2.8
      return txt(LEFT, y, fit(line, LINE_CHARS), { size: T.small, bold: index === 0 })
    }),
  ]
}

export function strip(
  meta: SheetMeta,
  title: string,
  drawingNo: string,
  scale: string,
  notes: readonly string[],
): string[] {
  const out: string[] = []
  let y = PAGE.margin + 8
  out.push(txt(LEFT, y, fit(caps(meta.projectName), 34), { size: T.title, bold: true }))
  y += 5
  if (meta.projectNumber) {
    out.push(txt(LEFT, y, `JOB ${meta.projectNumber}`, { size: T.body, fill: DIM }))
    y += 4
  }
  y += 3
  out.push(rule(y))

  y += 7
  for (const line of wrap(caps(title), 26, 3)) {
    out.push(txt(LEFT, y, line, { size: T.sheet * 0.8, bold: true }))
    y += 5.5
  }
  y += 2
  out.push(txt(LEFT, y, `SCALE ${scale} @ A3`, { size: T.body }))
  y += 4.5
  const revision = meta.revision ? `  REV ${meta.revision}` : ''
  out.push(txt(LEFT, y, `DRG ${drawingNo}${revision}`, { size: T.body }))
  y += 4.5
  if (meta.drawnBy) {
    out.push(txt(LEFT, y, `DRAWN ${meta.drawnBy}`, { size: T.body, fill: DIM }))
    y += 4.5
  }
  y += 2
  out.push(rule(y), ...noteLines(notes, y + 5))

  if (meta.stamp) out.push(...stampBox(meta.stamp, meta.stampLines ?? []))
  const disclaimer = wrap(FRAME_SHEET_DISCLAIMER, LINE_CHARS, 7)
  out.push(
    ...disclaimer.map((line, index) => txt(LEFT, FOOT - 22 + index * LINE_STEP, line, { size: T.small, bold: true })),
  )
  return out
}
