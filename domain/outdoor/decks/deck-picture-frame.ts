import { partsOf } from '@/domain/outdoor/decks/deck-draft'
import {
  type ArcGeometry,
  arcGeometry,
  arcZoneOutline,
  clipToConvex,
  edgeCorners,
  isFolded,
  stripPolygon,
  unit,
  zoneOutline,
} from '@/domain/outdoor/decks/deck-geometry'
import { type Decking, layBoard, shapeOf } from '@/domain/outdoor/decks/deck-laid-boards'
import type { Box, DeckEdge, DeckZone, PlanPoint, ZoneRect } from '@/domain/outdoor/decks/deck-record'

/**
 * Border boards along the deck's free edges and around its openings. The field of boards inside them starts one board and
 * one gap further in.
 *
 * A side that is free only in part has its border there, and its field starts further in all along. Around an opening the
 * boards are as long as its sides.
 */

const freeEdges = ({ draft, zone }: Decking): DeckEdge[] =>
  partsOf(draft, zone).edges.filter(({ lowerZone }) => !lowerZone)

/**
 * The board beside an edge, on the deck. Edges run round the deck and round each opening in one sense, so that the deck,
 * or the opening, lies on the same hand.
 */
function borderAlong({ draft, zone }: Decking, { a, b, edge }: DeckEdge): PlanPoint[] {
  const { width } = draft.board
  const [x, z] = unit(a, b)
  const aside = edge === 'cutout' ? -width / 2 : width / 2
  const moved = (point: PlanPoint): PlanPoint => [point[0] - z * aside, point[1] + x * aside]
  return clipToConvex(stripPolygon(moved(a), moved(b), width), zone.outline)
}

// Around the deck

/** The arc that keeps its distance from the zone's own. */
function innerArc(rect: ZoneRect, { edge, radius, facets }: NonNullable<DeckZone['arc']>, inset: number) {
  const halfChord = (edge === 'front' || edge === 'back' ? rect.length : rect.width) / 2
  const inner = radius - inset
  const rise = inner > halfChord ? inner - Math.sqrt(inner ** 2 - halfChord ** 2) : halfChord
  return arcGeometry(rect, edge, rise, facets)
}

function fieldInside({ draft, zone }: Decking, edges: readonly DeckEdge[]): PlanPoint[] {
  const framed = new Set(edges.map(({ edge, arcOf }) => arcOf ?? edge))
  const insetAt = (edge: DeckEdge['edge']): number => (framed.has(edge) ? draft.pitch : 0)
  const { x, z, length, width } = zone.rect
  const rect: ZoneRect = {
    x: x + insetAt('left'),
    z: z + insetAt('back'),
    length: length - insetAt('left') - insetAt('right'),
    width: width - insetAt('back') - insetAt('front'),
  }
  const chamfers = partsOf(draft, zone).settled.chamfer ?? {}
  const arc: ArcGeometry | null = zone.arc ? innerArc(rect, zone.arc, insetAt(zone.arc.edge)) : null
  if (!arc) return clipToConvex(zoneOutline(rect, chamfers), zone.outline)
  const inner = arcZoneOutline(rect, chamfers, arc)
  if (!isFolded(inner, rect)) return clipToConvex(inner, zone.outline)
  // Further in, arc and chamfers may meet where the zone's own just don't: they are cut one after the other
  const [from, to] = edgeCorners(arc.edge)
  const chamfered = zoneOutline(rect, { ...chamfers, [from]: null, [to]: null })
  return clipToConvex(clipToConvex(arcZoneOutline(rect, {}, arc), chamfered), zone.outline)
}

/** Lays the border and gives the field inside it. */
export function layPictureFrame(decking: Decking): PlanPoint[] {
  const edges = freeEdges(decking).filter(({ edge }) => edge !== 'cutout')
  for (const edge of edges) {
    const outline = borderAlong(decking, edge)
    if (outline.length === 0) continue
    const shaped = edge.edge === 'arc' ? 'arc' : undefined
    layBoard(decking, { kind: 'PF', role: 'border', outline, dir: unit(edge.a, edge.b), shaped })
  }
  return fieldInside(decking, edges)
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

export function layHoleBorders(decking: Decking): void {
  for (const edge of freeEdges(decking).filter((one) => one.edge === 'cutout')) {
    const outline = borderAlong(decking, edge)
    if (outline.length === 0) continue
    const shaped = shapeOf(decking, outline, true)
    layBoard(decking, { kind: 'PH', role: 'border', outline, dir: unit(edge.a, edge.b), shaped })
  }
}
