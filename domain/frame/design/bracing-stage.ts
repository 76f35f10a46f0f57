import { bracingTypeTable } from '@/domain/frame/bracing-types'
import { type DesignPass, lookup } from '@/domain/frame/design/design-pass'
import { roofSurface, uvRect } from '@/domain/frame/design/roof-surface'
import { boundsOf } from '@/domain/frame/design/storeys'
import { designBracing } from '@/domain/frame/design-bracing'
import type { FrameCheck } from '@/domain/frame/frame-check'
import type { FramePanel, FrameStorey, PlanPoint, PlanRect, RoofBlock } from '@/domain/frame/frame-records'
import type { BracingDirection, BracingElement, WallBracing } from '@/domain/frame/house-frame-design'
import { type RackingRequest, rackingPressure } from '@/domain/frame/racking-pressure'
import { sectionByKey } from '@/domain/joinery/frame-sections'
import { resolveMaterialDef } from '@/domain/joinery/materials'
import { sum } from '@/domain/shared/numbers'

/**
 * Braces each storey against the wind, along both axes. What the wind pushes on is the outline of the building over half
 * the storey's height, as one sees it when looking along the wind. It is measured on a grid of points, and each storey
 * sees the roofs and the storeys from its own up. Lengths and levels in mm.
 */

type Wind = BracingDirection['wind']

const GRID = 200
/** Past the eaves. */
const MARGIN = 200
const USUAL_THICKNESS = 45

// What the wind meets

/** Of one storey: the highest level in each row of points along x, and in each along y. */
interface Outline {
  x: number[]
  y: number[]
}

const gridFrom = (low: number, high: number): number[] =>
  Array.from({ length: Math.floor((high - low) / GRID) + 1 }, (_, step) => low + step * GRID)

function outlines({ storeys, roofBlocks, chord, roof }: DesignPass, box: PlanRect): Map<FrameStorey, Outline> {
  const margin = (roof?.overhang ?? 0) + MARGIN
  const xs = gridFrom(box.x0 - margin, box.x1 + margin)
  const ys = gridFrom(box.y0 - margin, box.y1 + margin)
  const lift = (chord?.depth ?? 0) / 2
  const nothing = (points: readonly number[]) => points.map(() => Number.NEGATIVE_INFINITY)
  const seen = new Map(storeys.map((storey) => [storey, { x: nothing(ys), y: nothing(xs) }]))
  const topDown = [...seen].reverse()
  for (const [column, x] of xs.entries()) {
    for (const [row, y] of ys.entries()) {
      const point: PlanPoint = [x, y]
      let highest = roofSurface(roofBlocks, point, lift) ?? Number.NEGATIVE_INFINITY
      for (const [{ fp }, outline] of topDown) {
        if (fp.plateLevel > highest && fp.inside(point)) highest = fp.plateLevel
        outline.x[row] = Math.max(outline.x[row] ?? highest, highest)
        outline.y[column] = Math.max(outline.y[column] ?? highest, highest)
      }
    }
  }
  return seen
}

/** In m², over a level. */
const areaOver = (level: number, heights: readonly number[]): number =>
  sum(heights.map((height) => Math.max(0, height - level) * GRID)) / 1_000_000

// How hard it pushes

const acrossRidge = (block: RoofBlock): number => {
  const { v0, v1 } = uvRect(block, block.rect)
  return v1 - v0
}

/** The largest block decides for all storeys. */
function mainBlock(blocks: readonly RoofBlock[]): RoofBlock | null {
  const areaOf = (block: RoofBlock) => (block.ownU[1] - block.ownU[0]) * acrossRidge(block)
  return blocks.reduce<RoofBlock | null>(
    (largest, block) => (!largest || areaOf(block) > areaOf(largest) ? block : largest),
    null,
  )
}

function faceTowards(wind: Wind, { kind, ridge }: RoofBlock): RackingRequest['face'] {
  if (kind === 'skillion' || (wind === 'x') === (ridge === 'y')) return 'long-side'
  return kind === 'hip' ? 'hip-end' : 'gable-end'
}

function pressureFor(
  wind: Wind,
  { wind: site, roofBlocks }: DesignPass,
  lowerStorey: boolean,
  wallHeightMm: number,
): { kPa: number; basis: string } {
  if (site.racking.source === 'table') return { kPa: site.racking[wind], basis: 'entered AS 1684.2 table value' }
  const block = mainBlock(roofBlocks)
  const request = { quKPa: site.qu, wallHeightMm }
  if (!block) return rackingPressure({ ...request, face: 'flat', widthMm: 0, pitchDeg: 0 })
  const { pitchDeg } = block
  return rackingPressure({
    ...request,
    ...{ face: faceTowards(wind, block), widthMm: acrossRidge(block), pitchDeg, lowerStorey },
  })
}

// The storeys

function chosenBracing({ spec }: DesignPass, { index, plan }: FrameStorey): Record<string, WallBracing> {
  return Object.fromEntries(
    plan.walls.flatMap(({ id }) => {
      const bracing = lookup(spec.overrides?.walls, index, id)?.bracing
      return bracing ? [[id, bracing]] : []
    }),
  )
}

/** What a person set counts in full, as in all frames that were issued with it; whoever signs the frame must know. */
function acrossOpenings(panels: readonly FramePanel[], elements: readonly BracingElement[]): string[] {
  const names = elements
    .filter(({ user, panel, x0, x1 }) => {
      const openings = panels.find(({ label }) => label === panel)?.params.openings ?? []
      return user && openings.some(({ x, w }) => x < x1 && x + w > x0)
    })
    .map(({ panel, x0, x1 }) => `${panel} ${x0}–${x1}`)
  return names.length === 0
    ? []
    : [
        `Bracing walls that were set across an opening count in full, though nothing braces the opening — the engineer confirms them: ${names.join('; ')}.`,
      ]
}

/** So does each of two that share a stretch of wall, as sheets on both its faces may. */
function overEachOther(elements: readonly BracingElement[]): string[] {
  const own = elements.filter(({ user }) => user)
  const names = own
    .filter(({ panel, x0, x1 }, index) =>
      own.slice(0, index).some((other) => other.panel === panel && other.x0 < x1 && other.x1 > x0),
    )
    .map(({ panel, x0, x1 }) => `${panel} ${x0}–${x1}`)
  return names.length === 0
    ? []
    : [
        `Bracing walls that were set over others count in full beside them — the engineer confirms that the wall has both: ${names.join('; ')}.`,
      ]
}

/** Braces one storey, and says what the pressures rest on. */
function braceStorey(pass: DesignPass, storey: FrameStorey, outline: Outline): Record<Wind, string> {
  const { spec, wind, roofBlocks, storeys, bracing } = pass
  const { index, baseY } = storey
  const panels = pass.panels.filter(({ level = 0 }) => level === index)
  const tallest = Math.max(0, ...panels.map(({ height }) => height))
  const middle = baseY + tallest / 2
  const lowerStorey = storey !== storeys.at(-1)
  const [x, y] = [pressureFor('x', pass, lowerStorey, tallest), pressureFor('y', pass, lowerStorey, tallest)]
  const sectionOf = ({ params }: FramePanel) => sectionByKey(params.member, spec.sections)
  const found = designBracing({
    ...{ level: index, panels, material: spec.material, spec: spec.bracing, lowerStorey, counter: pass },
    memberT: (panel) =>
      sectionOf(panel)?.breadth ?? resolveMaterialDef(panel.params.member).section?.d ?? USUAL_THICKNESS,
    studBmt: (panel) => sectionOf(panel)?.profile?.bmt,
    area: { x: areaOver(middle, outline.x), y: areaOver(middle, outline.y) },
    pressure: { x: x.kPa, y: y.kPa },
    byWall: chosenBracing(pass, storey),
    ...{ windClass: wind.windClass, quKPa: wind.qu },
    roofPitchDeg: Math.max(0, ...roofBlocks.map(({ pitchDeg }) => pitchDeg)),
  })
  bracing.elements.push(...found.elements)
  bracing.directions.push(...found.directions)
  bracing.warnings.push(...found.warnings)
  return { x: x.basis, y: y.basis }
}

function directionCheck(
  { storeys, wind: site }: DesignPass,
  { level, wind, demandKN, nominalKN, structuralKN, status, detail }: BracingDirection,
  basis: string,
): FrameCheck {
  const capacity = nominalKN + structuralKN
  const name = storeys.find(({ index }) => index === level)?.name ?? level
  return {
    id: `bracing:${level}:${wind}`,
    application: 'bracing',
    subject: `Bracing — ${name}, wind along ${wind}`,
    ...{ section: '—', span: 0, status, basis: 'calc' },
    ratio: capacity > 0 ? demandKN / capacity : null,
    detail: `Indicative — ${detail} Racking pressure: ${basis} at q_u ${site.qu} kPa.`,
  }
}

function bracingStatement({ spec, bracing }: DesignPass): string {
  const types = bracingTypeTable(spec.bracing?.types)
  const used = [...new Set(bracing.elements.map(({ type }) => type))].flatMap((key) => types.get(key) ?? [])
  const texts = used.map(({ label, kind, strap, unitKNm, verified, source }) => {
    const rating =
      kind === 'strap' && strap
        ? `${strap.tensionKN} kN/strap, limited by ${strap.screwsEachEnd} × 10g each end, × cos θ`
        : `${unitKNm} kN/m × height factor`
    return `${label} ${rating} (${verified ? 'verified' : source})`
  })
  const [holdDown, steel] =
    spec.material === 'steel'
      ? [
          'F·h/L',
          ' Steel straps are rated per strap from the strap and its screw group — never from AS 1684 timber kN/m.',
        ]
      : ['rating × height', '']
  return `Bracing: ${texts.join('; ') || 'none placed'}. Nominal plasterboard bracing counted to half the demand. Hold-down at each end: ${holdDown}.${steel}`
}

export function bracingStage(pass: DesignPass): void {
  const { storeys, bracing } = pass
  const box = boundsOf(storeys.flatMap(({ extSegs }) => extSegs))
  if (!box) return
  const bases = new Map<number, Record<Wind, string>>()
  for (const [storey, outline] of outlines(pass, box)) bases.set(storey.index, braceStorey(pass, storey, outline))
  const { elements, warnings } = bracing
  pass.warnings.push(...warnings, ...acrossOpenings(pass.panels, elements), ...overEachOther(elements))
  for (const direction of bracing.directions) {
    const basis = bases.get(direction.level)?.[direction.wind] ?? 'derived'
    pass.checks.push(directionCheck(pass, direction, basis))
  }
  pass.assumptions.push(bracingStatement(pass))
}
