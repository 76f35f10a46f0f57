import { DIM, INK, ln, T, txt, W } from '@/domain/drawing/drawing-kit'
import { close, sheetOpen } from '@/domain/drawing/sheet-page'
import { type SheetMeta, strip } from '@/domain/drawing/title-strip'
import { designGapsIn } from '@/domain/frame/design/design-gaps'
import type { FrameMember, FramePanel, PlanPoint } from '@/domain/frame/frame-records'
import type { HouseFrameDesign } from '@/domain/frame/house-frame-design'
import {
  emptySheet,
  memberText,
  middleOf,
  type PlanView,
  planHeading,
  planView,
  postSquare,
  sectionLabel,
  storeyHeading,
  storeyName,
} from '@/domain/frame/sheets/plan-drawing'

/** The floor of a storey from above: its joists and what carries them, over the walls of the storey below. */

const BORDER = 1000

/** A beam under a wall that has none below it. */
type TransferBeam = FrameMember & Required<Pick<FrameMember, 'transfer'>>

const isTransfer = (member: FrameMember): member is TransferBeam => !!member.transfer

const endOf = ({ origin, dir, length }: FramePanel): PlanPoint => [
  origin[0] + dir[0] * length,
  origin[1] + dir[1] * length,
]

function bearerParts(bearer: FrameMember, { toSheet }: PlanView): string[] {
  const [a, b] = [toSheet(bearer.a), toSheet(bearer.b)]
  const [x, y] = middleOf(a, b)
  return [ln(...a, ...b, W.cut, INK, '3 1'), txt(x, y - 1.2, memberText(bearer), { size: T.small, anchor: 'middle' })]
}

function transferParts(beam: TransferBeam, { toSheet }: PlanView): string[] {
  const [a, b] = [toSheet(beam.a), toSheet(beam.b)]
  const [x, y] = middleOf(a, b)
  const fails = beam.transfer.fails ? ' FAILS' : ''
  return [
    ln(...a, ...b, 1.6 * W.cut, INK, '4 1 1 1'),
    txt(x, y + 2.6, `TB ${beam.transfer.wallId} ${sectionLabel(beam.section)}${fails}`, {
      size: T.small,
      anchor: 'middle',
      bold: true,
    }),
  ]
}

// Notes

function joistNote(members: readonly FrameMember[]): string {
  const joists = members.filter(({ role }) => role === 'floor-joist')
  const others = members.length - joists.length
  const section = joists[0] ? sectionLabel(joists[0].section) : '—'
  const longest = Math.round(Math.max(0, ...joists.map(({ span }) => span ?? 0)))
  const trimmers = others > 0 ? `; ${others} trimmers / headers (heavy) at the voids` : ''
  return `${joists.length} joists, ${section}, longest clear span ${longest}${trimmers}.`
}

function supportNote(bearers: readonly FrameMember[]): string {
  if (bearers.length === 0) {
    return 'Grey = walls below. Joists bear on every load-bearing wall they cross; blocking and the flooring layout are by the frame plant.'
  }
  const list = bearers.slice(0, 4).map(memberText).join(', ')
  return `Dashed heavy = bearers (${list}) on the posts shown; the footings and the post-to-bearer connection are the engineer's.`
}

function transferNote(transfers: readonly TransferBeam[]): string {
  const list = transfers.slice(0, 4).map(({ transfer, section, span, length }) => {
    const fails = transfer.fails ? ' FAILS (placeholder — no stock section passes)' : ''
    return `${transfer.wallId} ${sectionLabel(section)} span ${span ?? length}${fails}`
  })
  const more = transfers.length > 4 ? ' …' : ''
  return `Chain heavy = transfer beams (TB) under upper walls that stand on no wall below: ${list.join(', ')}${more}; top flush with the joists; squares = posts under them. Indicative sizes — NOT certified; the engineer designs each transfer, its bearings, stud packs, posts and footings.`
}

// The sheet

export function floorPlanSvg(design: HouseFrameDesign, meta: SheetMeta, drawingNo: string, level: number): string {
  const { floors, panels, structure, levels, warnings } = design
  const members = floors.filter((member) => member.level === level)
  const wallsBelow = panels.filter((panel) => (panel.level ?? 0) === level - 1)
  const drawn = [...members.flatMap(({ a, b }) => [a, b]), ...wallsBelow.flatMap((wall) => [wall.origin, endOf(wall)])]
  if (drawn.length === 0) return emptySheet('NO FLOOR FRAMING')

  const view = planView(drawn, BORDER)
  const beams = structure.beams.filter((beam) => beam.level === level)
  const bearers = beams.filter(({ planRole }) => planRole === 'floor-bearer')
  const transfers = beams.filter(isTransfer)
  const posts = structure.posts.filter((post) => post.level === level)
  const storey = levels.find(({ index }) => index === level)
  return close([
    ...sheetOpen(),
    planHeading(`FLOOR FRAMING — ${storeyHeading(design, level)}, OVER THE WALLS BELOW`),
    ...wallsBelow.map((wall) => ln(...view.toSheet(wall.origin), ...view.toSheet(endOf(wall)), W.cut, DIM)),
    ...bearers.flatMap((bearer) => bearerParts(bearer, view)),
    ...posts.filter(({ planRole }) => planRole === 'subfloor').map((post) => postSquare(post, view)),
    ...transfers.flatMap((beam) => transferParts(beam, view)),
    ...posts.filter(isTransfer).map((post) => postSquare(post, view)),
    ...members.map(({ a, b, role }) =>
      ln(...view.toSheet(a), ...view.toSheet(b), role === 'trimmer' ? W.cut : W.thin, INK),
    ),
    ...strip(meta, `Floor framing ${storeyName(design, level) ?? level}`, drawingNo, view.scale, [
      joistNote(members),
      `Storey FFL ${Math.round(storey?.baseY ?? 0) + 0} (floor zone ${storey?.floorDepth ?? 0}).`,
      supportNote(bearers),
      ...(transfers.length > 0 ? [transferNote(transfers)] : []),
      ...designGapsIn(warnings),
    ]),
  ])
}
