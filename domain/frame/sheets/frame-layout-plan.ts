import { caps, DIM, INK, ln, pointList, T, txt, W } from '@/domain/drawing/drawing-kit'
import { close, sheetOpen } from '@/domain/drawing/sheet-page'
import { type SheetMeta, strip } from '@/domain/drawing/title-strip'
import type {
  FrameMember,
  FramePanel,
  PlanPoint,
  RoofBlock,
  TrussPlacement,
  TrussType,
} from '@/domain/frame/frame-records'
import type { HouseFrameDesign } from '@/domain/frame/house-frame-design'
import {
  emptySheet,
  memberText,
  middleOf,
  type PlanView,
  planHeading,
  planView,
  postSquare,
  roofLines,
  storeyHeading,
  storeyName,
} from '@/domain/frame/sheets/plan-drawing'
import { TRUSS_ROLE_LABEL } from '@/domain/frame/sheets/truss-elevation'

/**
 * A storey from above, for whoever stands the frame up: its wall panels with their bracing, the trusses and the roof over
 * them, beams and posts. What is drawn later lies over what was drawn before.
 */

const BORDER = 1200
/** From the frame's face B to the panel's label. */
const LABEL_CLEAR = 280

const pointAlong = ({ origin, dir }: Pick<FramePanel, 'origin' | 'dir'>, x: number): PlanPoint => [
  origin[0] + dir[0] * x,
  origin[1] + dir[1] * x,
]

const polygon = (points: readonly PlanPoint[], look: string): string =>
  `<polygon points="${pointList(points)}" ${look}/>`

// Roof

const isGirder = ({ role }: TrussType): boolean => role === 'girder' || role === 'truncated-girder'

function trussLine(type: TrussType, placement: TrussPlacement, { toSheet }: PlanView): string {
  const from = toSheet(pointAlong(placement, -type.tailL))
  const to = toSheet(pointAlong(placement, type.span + type.tailR))
  if (isGirder(type)) return ln(...from, ...to, W.cut, INK)
  return ln(...from, ...to, W.hair, DIM, placement.gable ? undefined : '2 1')
}

/** One mark for a row of like trusses. */
function trussMarks(placements: readonly TrussPlacement[], { toSheet }: PlanView): string[] {
  return placements.flatMap(({ mark, origin }, index) => {
    if (mark === placements[index - 1]?.mark) return []
    const [x, y] = toSheet(origin)
    return [txt(x + 1, y - 1.5, mark, { size: T.small, fill: DIM })]
  })
}

function highEdge({ rect: { x0, y0, x1, y1 }, ridge, highSide }: RoofBlock): [PlanPoint, PlanPoint] {
  if (ridge === 'x') {
    const y = highSide === 'end' ? y1 : y0
    return [
      [x0, y],
      [x1, y],
    ]
  }
  const x = highSide === 'end' ? x1 : x0
  return [
    [x, y0],
    [x, y1],
  ]
}

function roofBlockParts(block: RoofBlock, { toSheet }: PlanView): string[] {
  const { id, kind, pitchDeg, rect } = block
  const { x0, y0, x1, y1 } = rect
  const corners: PlanPoint[] = [
    [x0, y0],
    [x1, y0],
    [x1, y1],
    [x0, y1],
  ]
  const [x, y] = toSheet(middleOf([x0, y0], [x1, y1]))
  const isSkillion = kind === 'skillion'
  const [highFrom, highTo] = highEdge(block)
  return [
    polygon(corners.map(toSheet), `fill="none" stroke="${DIM}" stroke-width="${W.hair}" stroke-dasharray="4 1 1 1"`),
    ...roofLines(block).map(([a, b]) => ln(...toSheet(a), ...toSheet(b), W.thin, INK, '6 1.2 1 1.2')),
    ...(isSkillion ? [ln(...toSheet(highFrom), ...toSheet(highTo), W.cut, INK)] : []),
    txt(x, y + 3, `${id} ${caps(kind)} ${pitchDeg}°${isSkillion ? ' (HEAVY EDGE HIGH)' : ''}`, {
      size: T.small,
      anchor: 'middle',
      fill: DIM,
    }),
  ]
}

// Walls, beams and posts

function beamParts(beam: FrameMember, { toSheet }: PlanView): string[] {
  const [a, b] = [toSheet(beam.a), toSheet(beam.b)]
  const [x, y] = middleOf(a, b)
  return [ln(...a, ...b, W.cut, INK, '3 1'), txt(x, y - 1.2, memberText(beam), { size: T.small, anchor: 'middle' })]
}

/** A stretch of the panel, as wide as its frame. */
function stretch(panel: FramePanel, x0: number, x1: number): PlanPoint[] {
  const [ox, oy] = [(panel.faceA[0] * panel.depth) / 2, (panel.faceA[1] * panel.depth) / 2]
  const [from, to] = [pointAlong(panel, x0), pointAlong(panel, x1)]
  return [
    [from[0] + ox, from[1] + oy],
    [to[0] + ox, to[1] + oy],
    [to[0] - ox, to[1] - oy],
    [from[0] - ox, from[1] - oy],
  ]
}

function panelParts(panel: FramePanel, { bracing }: HouseFrameDesign, { toSheet }: PlanView): string[] {
  const { external, label, length } = panel
  const look = external
    ? `fill="#d9d4ca" stroke="${INK}" stroke-width="${W.cut}"`
    : `fill="#eeeae3" stroke="${INK}" stroke-width="${W.cutLight}"`
  return [
    polygon(stretch(panel, 0, length).map(toSheet), look),
    ...bracing.elements
      .filter((element) => element.panel === label)
      .map(({ x0, x1 }) => polygon(stretch(panel, x0, x1).map(toSheet), `fill="${INK}"`)),
  ]
}

/** Never upside down. */
function readingAngle([x, y]: PlanPoint): number {
  const angle = (Math.atan2(y, x) * 180) / Math.PI
  return angle > 90 || angle < -90 ? angle + 180 : angle
}

function panelLabel(panel: FramePanel, { toSheet }: PlanView): string {
  const { label, length, depth, faceA, dir } = panel
  const [x, y] = pointAlong(panel, length / 2)
  const away = depth / 2 + LABEL_CLEAR
  const at = toSheet([x - faceA[0] * away, y - faceA[1] * away])
  return txt(...at, `${label} ${Math.round(length)}`, {
    size: T.small,
    anchor: 'middle',
    rotate: readingAngle(dir),
  })
}

// Notes

function trussNotes({ trusses }: HouseFrameDesign, placements: readonly TrussPlacement[]): string[] {
  return trusses.types
    .flatMap(({ mark, role, span, pitchDeg, girder }) => {
      const count = placements.filter((placement) => placement.mark === mark).length
      if (count === 0) return []
      const carried = girder ? `, carries ${girder.carries} (${girder.loadKN} kN)` : ''
      const name = TRUSS_ROLE_LABEL[role ?? 'common'].toLowerCase()
      return [`${mark} × ${count}: ${name}, span ${span}, ${pitchDeg}°${carried}`]
    })
    .slice(0, 12)
}

function notesOf(design: HouseFrameDesign, panels: number, placements: readonly TrussPlacement[]): string[] {
  const { totalKg, wallsKg, trussesKg, ceilingKg, floorsKg } = design.weights
  const floors = floorsKg ? `, floors ${floorsKg}` : ''
  return [
    `${panels} wall panels, ${placements.length} trusses. Solid black = bracing wall.`,
    `Frame ≈ ${totalKg} kg (walls ${wallsKg}, trusses ${trussesKg}, ceiling ${ceilingKg}${floors}).`,
    `Wind ${design.wind.windClass}.`,
    ...trussNotes(design, placements),
    ...design.assumptions.slice(0, 2),
  ]
}

// The sheet

const isShownPost = (level: number) => (post: FrameMember) =>
  post.transfer ? post.level === level + 1 : post.level === level && post.planRole !== 'subfloor'

export function framePlanSvg(design: HouseFrameDesign, meta: SheetMeta, drawingNo = '—', level = 0): string {
  const { trusses, roof, structure, levels } = design
  const panels = design.panels.filter((panel) => (panel.level ?? 0) === level)
  if (panels.length === 0) return emptySheet('NO FRAMED WALLS — NOTHING TO DRAW')

  const view = planView(
    panels.flatMap((panel) => [panel.origin, pointAlong(panel, panel.length)]),
    BORDER,
  )
  const types = new Map(trusses.types.map((type) => [type.mark, type]))
  const placements = trusses.placements.filter((placement) => (placement.level ?? 0) === level)
  const beams = structure.beams.filter(
    (beam) => beam.level === level && beam.planRole !== 'floor-bearer' && !beam.transfer,
  )
  const isOneStorey = levels.length <= 1
  const name = isOneStorey ? '' : ` ${storeyName(design, level) ?? level}`
  return close([
    ...sheetOpen(),
    planHeading(`FRAME LAYOUT PLAN${isOneStorey ? '' : ` — ${storeyHeading(design, level)}`}`),
    ...placements.flatMap((placement) => {
      const type = types.get(placement.mark)
      return type ? [trussLine(type, placement, view)] : []
    }),
    ...trussMarks(placements, view),
    ...roof.blocks.filter((block) => block.level === level).flatMap((block) => roofBlockParts(block, view)),
    ...beams.flatMap((beam) => beamParts(beam, view)),
    ...structure.posts.filter(isShownPost(level)).map((post) => postSquare(post, view)),
    ...panels.flatMap((panel) => panelParts(panel, design, view)),
    ...panels.map((panel) => panelLabel(panel, view)),
    ...strip(meta, `Frame layout plan${name}`, drawingNo, view.scale, notesOf(design, panels.length, placements)),
  ])
}
