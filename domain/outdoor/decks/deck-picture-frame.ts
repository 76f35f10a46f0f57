import { partsOf } from '@/domain/outdoor/decks/deck-draft'
import {
  clipToConvex,
  cutSegment,
  rectPolygon,
  stripPolygon,
  unit,
  withoutStretch,
} from '@/domain/outdoor/decks/deck-geometry'
import { type Decking, layBoard, lessHoles, openingsOf, shapeOf } from '@/domain/outdoor/decks/deck-laid-boards'
import type { Box, DeckEdge, PlanPoint } from '@/domain/outdoor/decks/deck-record'
import { edgeName, onBoundary } from '@/domain/outdoor/decks/deck-stage-rules'

/**
 * Border boards along the deck's free edges and around its openings. The field of boards inside them starts one board and
 * one gap further in.
 */

type Line = readonly [a: PlanPoint, b: PlanPoint]

const moved = ([x, z]: PlanPoint, [dx, dz]: PlanPoint, by: number): PlanPoint => [x + dx * by, z + dz * by]

/** Outlines run from x towards z, so the deck lies on this side of each of their edges. */
const inwardOf = ([a, b]: Line): PlanPoint => {
  const [x, z] = unit(a, b)
  return [-z, x]
}

const freeEdges = ({ draft, zone }: Decking): DeckEdge[] =>
  partsOf(draft, zone).edges.filter(({ lowerZone }) => !lowerZone)

// Around the deck

/** Further than any deck reaches. */
const FAR = 100_000

/** The part of a field that keeps its distance from an edge's whole line. */
function insetFrom(field: PlanPoint[], { a, b }: DeckEdge, distance: number): PlanPoint[] {
  const inward = inwardOf([a, b])
  const dir = unit(a, b)
  const middle = moved(a, inward, distance + FAR)
  return clipToConvex(field, stripPolygon(moved(middle, dir, -FAR), moved(middle, dir, FAR), 2 * FAR))
}

/**
 * A side that is free only in part: where the next zone begins, the field keeps its distance too, and a border board
 * fills what would be a slot between the zones.
 */
function closedStretches({ zone }: Decking, edges: readonly DeckEdge[]): Line[] {
  const { outline } = zone
  return outline.flatMap((a, index): Line[] => {
    const b = outline[(index + 1) % outline.length] ?? a
    const name = edgeName(zone, a, b)
    const free = edges.filter(({ edge }) => edge === name)
    if (name === 'arc' || name === 'chamfer' || free.length === 0) return []
    const dir = unit(a, b)
    const along = ([x, z]: PlanPoint): number => (x - a[0]) * dir[0] + (z - a[1]) * dir[1]
    const closed = free.reduce(
      (rest, edge) => withoutStretch(rest, [along(edge.a), along(edge.b)]),
      [[0, along(b)] as [number, number]],
    )
    return closed
      .filter(([from, to]) => to - from > 1)
      .flatMap(([from, to]) => cutSegment(moved(a, dir, from), moved(a, dir, to), openingsOf(zone), 1))
  })
}

interface Border {
  line: Line
  isArc: boolean
}

const isSamePlace = (one: PlanPoint, other: PlanPoint): boolean => Math.hypot(one[0] - other[0], one[1] - other[1]) < 1

/**
 * At a corner where no other border begins, as beside the house, the board runs on into the corner: the field keeps its
 * distance from the board's whole line. The outline cuts it off.
 */
function ontoCorners({ zone }: Decking, borders: readonly Border[], { line }: Border): Line {
  const [a, b] = line
  const isLoose = (end: PlanPoint): boolean =>
    zone.outline.some((corner) => isSamePlace(corner, end)) &&
    !borders.some((other) => other.line !== line && other.line.some((point) => isSamePlace(point, end)))
  const dir = unit(a, b)
  return [moved(a, dir, isLoose(a) ? -FAR : 0), moved(b, dir, isLoose(b) ? FAR : 0)]
}

/** Lays the border and gives the field inside it. */
export function layPictureFrame(decking: Decking): PlanPoint[] {
  const { draft, zone } = decking
  const { width } = draft.board
  const openings = openingsOf(zone)
  const edges = freeEdges(decking).filter(({ edge }) => edge !== 'cutout')
  const borders = [
    ...edges.map(({ a, b, edge }): Border => ({ line: [a, b], isArc: edge === 'arc' })),
    ...closedStretches(decking, edges).map((line): Border => ({ line, isArc: false })),
  ]
  for (const border of borders) {
    const [a, b] = ontoCorners(decking, borders, border)
    const inward = inwardOf(border.line)
    const strip = stripPolygon(moved(a, inward, width / 2), moved(b, inward, width / 2), width)
    const outline = clipToConvex(strip, zone.outline)
    if (outline.length === 0) continue
    const dir = unit(...border.line)
    // An opening may come closer to an arc or a chamfer than the board is wide
    for (const piece of lessHoles(decking, outline, openings)) {
      const shaped = piece.isCut ? shapeOf(decking, piece.outline, true) : border.isArc ? 'arc' : undefined
      layBoard(decking, { kind: 'PF', role: 'border', outline: piece.outline, dir, shaped })
    }
  }
  return edges.reduce((field, edge) => insetFrom(field, edge, draft.pitch), zone.outline)
}

// Around openings

/** An opening with room for its border, but on the zone's own edges. */
export function withBorder({ draft, zone }: Decking, { x0, z0, x1, z1 }: Box): Box {
  const { x, z, length, width } = zone.rect
  const { pitch } = draft
  return {
    x0: x0 > x + 1 ? x0 - pitch : x0,
    z0: z0 > z + 1 ? z0 - pitch : z0,
    x1: x1 < x + length - 1 ? x1 + pitch : x1,
    z1: z1 < z + width - 1 ? z1 + pitch : z1,
  }
}

/** The boards reach past the opening's corners by their width, to meet there as those around the deck do. */
export function layHoleBorders(decking: Decking): void {
  const { draft, zone } = decking
  const { width } = draft.board
  for (const { edge, a, b } of freeEdges(decking)) {
    if (edge !== 'cutout') continue
    const middle: PlanPoint = [(a[0] + b[0]) / 2, (a[1] + b[1]) / 2]
    const opening = zone.cutOuts?.find(({ rect }) => onBoundary(rectPolygon(rect), middle))
    if (!opening) continue
    const { x0, z0, x1, z1 } = opening.rect
    const dir = unit(a, b)
    const normal = inwardOf([a, b])
    const toCentre = ((x0 + x1) / 2 - middle[0]) * normal[0] + ((z0 + z1) / 2 - middle[1]) * normal[1]
    const aside = toCentre > 0 ? -width / 2 : width / 2
    const strip = stripPolygon(
      moved(moved(a, dir, -width), normal, aside),
      moved(moved(b, dir, width), normal, aside),
      width,
    )
    const outline = clipToConvex(strip, zone.outline)
    if (outline.length === 0) continue
    layBoard(decking, { kind: 'PH', role: 'border', outline, dir, shaped: shapeOf(decking, outline, true) })
  }
}
