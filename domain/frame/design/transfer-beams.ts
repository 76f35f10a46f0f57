import { defaultPost, reactionsOf, spansOf } from '@/domain/frame/design/beams-and-posts'
import type { DesignPass } from '@/domain/frame/design/design-pass'
import { bearerSegs } from '@/domain/frame/design/floor-framing'
import { bringDown, bringDownByBearer, UNDER_POINT, wallUnder } from '@/domain/frame/design/point-loads'
import { beamLadder, floorLimits } from '@/domain/frame/design/section-ladders'
import { distToSeg } from '@/domain/frame/design/segment-distance'
import { weightOf } from '@/domain/frame/design/storey-wall-weights'
import {
  beamDetail,
  beamResult,
  beamSubject,
  bearerWarning,
  bearsText,
  deepWarning,
  failsText,
  failsWarning,
  joistDetail,
  joistSubject,
  postDetail,
  postWarning,
  type Support,
  transferAssumptions,
  upsizeReason,
  type WallLine,
  whereText,
} from '@/domain/frame/design/transfer-texts'
import { subtractIntervals } from '@/domain/frame/design/wall-geometry'
import type { FrameCheck } from '@/domain/frame/frame-check'
import { frameKey } from '@/domain/frame/frame-key'
import type {
  FramedWall,
  FrameMember,
  FrameStorey,
  MasonryBoundary,
  PlanPoint,
  PlanSegment,
} from '@/domain/frame/frame-records'
import { runCheck } from '@/domain/frame/run-check'
import { type FrameSection, sectionByKey } from '@/domain/joinery/frame-sections'
import { add, cross, dist, dot, norm, scale, sub, wholePoint } from '@/domain/plans/geometry'
import { groupBy } from '@/domain/shared/lists'
import { sum } from '@/domain/shared/numbers'
import { roundTo } from '@/domain/shared/rounding'
import { counted } from '@/domain/shared/texts'

/**
 * Upper walls that stand on no wall below, stretch by stretch. Across the joists these may carry the wall, if need be
 * deeper ones, for which the whole design starts again. Otherwise a beam takes the stretch: from one lower wall that
 * crosses its line to the next, and to a post where there is none. A place is measured along the upper wall, in mm.
 */

const SHORTEST = 300
const PARALLEL = 0.99
/** Between a wall and the line of the one below that it still stands on, and past the end of one that it crosses. */
const REACH = 150
/** How far outside its stretch a beam looks for a wall to bear on. */
const BEYOND = 300
const SAME_PLACE = 1
const ACROSS = 0.7
const SHORTEST_POST = 300

interface LowerLine extends PlanSegment {
  id: string
  bearer: boolean
}

type Overlap = { t0: number; t1: number } & Pick<LowerLine, 'id' | 'bearer'>
type Crossing = { t: number } & Pick<LowerLine, 'id' | 'bearer'>

/** A joist under a wall. */
interface CrossedJoist {
  joist: FrameMember
  span: number
  /** From the joist's start to the wall. */
  a: number
}

interface Storeys {
  /** The place of the lower storey among the framed ones. */
  at: number
  upper: FrameStorey
  lower: FrameStorey
  lines: LowerLine[]
  joists: FrameMember[]
}

/** A wall, or a stretch of it, with what it weighs. */
interface CarriedWall extends Storeys {
  wallId: string
  start: PlanPoint
  dir: PlanPoint
  length: number
  line: WallLine
  isAcross: boolean
  crossings: Crossing[]
  overlaps: Overlap[]
}

interface Stretch {
  range: [number, number]
  /** Marks it when the wall has several. */
  suffix: string
}

/** What carries a stretch; 'deeper' when its joists are to be made deeper first. */
type Result = { ok: boolean; text: string } | 'deeper' | null

// Over what the wall stands

/** Where two lines cross, from the start of each. */
function crossingOf(start: PlanPoint, dir: PlanPoint, otherStart: PlanPoint, otherDir: PlanPoint): [number, number] {
  const turn = cross(dir, otherDir)
  const between = sub(otherStart, start)
  return [cross(between, otherDir) / turn, cross(between, dir) / turn]
}

function linesUnder(start: PlanPoint, dir: PlanPoint, length: number, lines: readonly LowerLine[]) {
  const overlaps: Overlap[] = []
  const crossings: Crossing[] = []
  for (const { id, bearer, a, b } of lines) {
    const lower = dist(a, b)
    if (lower < 1) continue
    const along = norm(sub(b, a))
    if (Math.abs(dot(dir, along)) >= PARALLEL) {
      if (Math.abs(cross(along, sub(start, a))) > REACH) continue
      const ends = [dot(sub(a, start), dir), dot(sub(b, start), dir)]
      const [t0, t1] = [Math.max(0, Math.min(...ends)), Math.min(length, Math.max(...ends))]
      if (t1 > t0) overlaps.push({ t0, t1, id, bearer })
    } else {
      const [t, s] = crossingOf(start, dir, a, along)
      if (s >= -REACH && s <= lower + REACH) crossings.push({ t, id, bearer })
    }
  }
  return { overlaps, crossings: crossings.sort((one, other) => one.t - other.t) }
}

function wallLine(pass: DesignPass, storey: FrameStorey, wall: FramedWall | MasonryBoundary): WallLine {
  const { rlw, flw, wallsAbove, loads, roof: spec } = pass
  const key = frameKey(storey.index, wall.wallId)
  const [roof, floor, above] = [rlw, flw, wallsAbove].map((table) => table.get(key) ?? 0) as [number, number, number]
  const weight = weightOf(pass, storey, wall)
  const self = weight.kNm + weight.veneerKNm + above
  return {
    ...{ weight, above, roof, floor, self },
    G: self + (loads.roofG[spec?.cladding ?? 'sheet'] * roof + loads.floorG * floor) / 1000,
    Q: (loads.roofQ * roof + loads.floorQ * floor) / 1000,
  }
}

// Joists first

function crossedJoists({ start, dir, joists }: CarriedWall, [from, to]: Stretch['range']): CrossedJoist[] {
  return joists.flatMap((joist) => {
    const length = dist(joist.a, joist.b)
    const along = norm(sub(joist.b, joist.a))
    if (length < 1 || Math.abs(cross(dir, along)) < 1e-6) return []
    const [t, a] = crossingOf(start, dir, joist.a, along)
    return t >= from && t <= to && a > 0 && a < length ? [{ joist, span: joist.span ?? joist.length, a }] : []
  })
}

/**
 * Each joist shares its load between the walls or bearers under its ends. One load goes on to each of these, at the middle
 * of them all.
 */
function loadWallsUnder(pass: DesignPass, wall: CarriedWall, crossed: readonly CrossedJoist[], Pg: number): void {
  const { at, upper, lower, lines, wallId } = wall
  const bearers = lines.filter(({ bearer }) => bearer)
  const bearerUnder = (point: PlanPoint) => bearers.find(({ a, b }) => distToSeg(point, a, b) <= UNDER_POINT)?.id
  const ends = crossed.flatMap(({ joist, a }) => {
    const share = a / dist(joist.a, joist.b)
    return [
      { point: joist.a, kN: Pg * (1 - share) },
      { point: joist.b, kN: Pg * share },
    ]
  })
  for (const [under, loads] of groupBy(ends, ({ point }) => wallUnder(lower, point) ?? bearerUnder(point))) {
    const kN = sum(loads.map((load) => load.kN))
    const middle = loads.reduce<PlanPoint>((point, load) => add(point, scale(load.point, load.kN / kN)), [0, 0])
    const what = `${upper.prefix}${wallId} through ${counted(loads.length, 'joist')}`
    if (bearers.some(({ id }) => id === under)) bringDownByBearer(pass, at, upper, under, middle, kN, what)
    else bringDown(pass, at, middle, kN, what)
  }
}

function carryOnJoists(
  pass: DesignPass,
  wall: CarriedWall,
  { range, suffix }: Stretch,
  crossed: readonly CrossedJoist[],
): Result {
  const { loads, floorSpacing: spacing, joistRequests } = pass
  const { upper, wallId, line } = wall
  const { floor } = upper
  if (!floor || crossed.length === 0) return null
  const Pg = ((line.G + line.Q) * spacing) / 1000
  const where = whereText(range)
  const limits = floorLimits(pass.limits)
  // Joists of one span that are crossed at one place are the same case.
  const cases = new Map(crossed.map(({ span, a }) => [`${span}:${a}`, { span, a }]))
  const worstFor = (section: FrameSection): FrameCheck | null => {
    let worst: FrameCheck | null = null
    for (const { span, a } of cases.values()) {
      const check = runCheck(
        {
          id: `transfer:${frameKey(upper.index, wallId)}${suffix}`,
          application: 'floor-joist',
          subject: joistSubject(upper.name, wallId, where, Pg, spacing),
          ...{ section, span, spacing },
          load: {
            ...{ g: (loads.floorG * spacing) / 1000, q: (loads.floorQ * spacing) / 1000 },
            ...{ P: loads.floorQPoint, Pg, a },
          },
        },
        [],
        limits,
      )
      if (!worst || (check.ratio ?? 0) > (worst.ratio ?? 0)) worst = check
    }
    return worst
  }
  const passes = (section: FrameSection) => worstFor(section)?.status === 'pass'

  const check = worstFor(floor.section)
  if (check?.status === 'pass') {
    pass.checks.push({ ...check, detail: joistDetail(Pg, line, check.detail) })
    loadWallsUnder(pass, wall, crossed, Pg)
    return { ok: true, text: `${where}: the ${floor.section.label} joists take it` }
  }

  const current = floor.cands.findIndex(({ key }) => key === floor.section.key)
  if (!joistRequests || floor.pinned || current < 0) return null
  const step = floor.cands.findIndex((section, index) => index > current && passes(section))
  const deeper = floor.cands[step]
  if (!deeper) return null
  if (step > (joistRequests.get(upper.index)?.step ?? -1)) {
    const why = upsizeReason(wallId, Pg, step - current, floor.section)
    joistRequests.set(upper.index, { section: deeper.key, step, why })
  }
  return 'deeper'
}

// Else a beam

const nearestTo = (place: number, crossings: readonly Crossing[]): Crossing | null =>
  crossings.reduce<Crossing | null>(
    (nearest, next) => (nearest && Math.abs(nearest.t - place) <= Math.abs(next.t - place) ? nearest : next),
    null,
  )

function supportsOf({ overlaps, crossings }: CarriedWall, [start, end]: Stretch['range']): Support[] {
  const supportAt = (place: number, overlap: Overlap | undefined, near: readonly Crossing[]): Support => {
    if (overlap) return { t: place, on: overlap }
    const crossing = nearestTo(place, near)
    return crossing ? { t: crossing.t, on: crossing } : { t: place, on: null }
  }
  const first = supportAt(
    start,
    overlaps.find(({ t1 }) => Math.abs(t1 - start) <= SAME_PLACE),
    crossings.filter(({ t }) => t >= start - BEYOND && t <= start + REACH),
  )
  const last = supportAt(
    end,
    overlaps.find(({ t0 }) => Math.abs(t0 - end) <= SAME_PLACE),
    // One wall under the middle of a short stretch can't be both its supports.
    crossings.filter(({ t }) => t >= end - REACH && t <= end + BEYOND && t > first.t),
  )
  const inner = crossings.filter(({ t }) => t > first.t + REACH && t < last.t - REACH)
  return [first, ...inner.map((crossing) => ({ t: crossing.t, on: crossing })), last]
}

interface PlacedBeam {
  beam: FrameMember
  name: string
  suffix: string
  transfer: NonNullable<FrameMember['transfer']>
}

/** Under the end of a beam that no wall carries. */
function standPost(
  pass: DesignPass,
  { upper, lower, at }: Storeys,
  { beam, name, suffix, transfer }: PlacedBeam,
  number: number,
  point: PlanPoint,
  kN: number,
): void {
  const key = defaultPost(pass)
  const section = sectionByKey(key, pass.spec.sections)
  const length = Math.max(SHORTEST_POST, Math.round(beam.y - lower.baseY))
  const label = `${upper.prefix}Post under ${name}`
  const id = `${beam.id}:p${number}`
  if (section) {
    pass.posts.push({
      id: `post:${upper.index}:${transfer.wallId}${suffix}:${number}`,
      ...{ label, role: 'post', section: key, a: point, b: point, y: lower.baseY, length, level: upper.index },
      transfer,
    })
  }
  pass.postLoads.push({ id, label, level: lower.index, at: point, kN, role: 'general' })
  bringDown(pass, at - 1, point, kN, label)
  pass.checks.push({
    id: `post:${frameKey(upper.index, id)}`,
    application: 'post',
    subject: `${label} (${section?.label ?? key}, ${length} tall, standing in ${lower.name})`,
    ...{ section: key, span: length, status: 'unchecked', basis: 'calc', ratio: null },
    detail: postDetail(kN, lower.name, at === 0),
  })
  pass.warnings.push(postWarning(`${upper.prefix}${name}`, lower.name, point, kN, at === 0))
}

function carryOnBeam(
  pass: DesignPass,
  wall: CarriedWall,
  { range, suffix }: Stretch,
  crossed: readonly CrossedJoist[],
  ladder: readonly FrameSection[],
): Result {
  const { loads, floorSpacing, flooring, warnings } = pass
  const { upper, lower, wallId, line, isAcross, start, dir, at } = wall
  const supports = supportsOf(wall, range)
  const spans = spansOf(supports.map(({ t }) => t))
  const span = Math.max(0, ...spans)
  const width = Math.max(floorSpacing, ...crossed.map((joist) => joist.span / 2))
  const floor = { width, G: (loads.floorG * width) / 1000, Q: (loads.floorQ * width) / 1000 }
  const load = { g: line.G + floor.G, q: line.Q + floor.Q }

  const name = `Transfer beam ${wallId}${suffix}`
  const fullName = `${upper.prefix}${name}`
  const where = whereText(range)
  const id = `transfer:${frameKey(upper.index, wallId)}${suffix}`
  const subject = beamSubject(fullName, wallId, where, isAcross, spans)
  const limits = floorLimits(pass.limits)
  const checkOf = (section: FrameSection, upsizes: readonly FrameSection[]) =>
    runCheck({ id, application: 'beam', subject, section, span, load, upsizes }, [], limits)
  const section = ladder.find((option) => checkOf(option, []).status === 'pass') ?? ladder.at(-1)
  if (!section) return null
  const check = checkOf(section, ladder.slice(ladder.indexOf(section) + 1))
  const passes = check.status === 'pass'
  const bears = bearsText(supports)
  const detail = beamDetail(lower.name, line, floor, bears, check.detail)
  pass.checks.push({ ...check, detail: passes ? detail : `${failsText(ladder, span, section)}${detail}` })
  if (!passes) warnings.push(failsWarning(fullName, span, section, check))

  const points = supports.map(({ t }) => wholePoint(add(start, scale(dir, t))))
  const [first, last] = [supports[0]?.t ?? 0, supports.at(-1)?.t ?? 0]
  const transfer: PlacedBeam['transfer'] = {
    ...{ level: upper.index, wallId },
    mode: isAcross ? 'perpendicular' : 'parallel',
  }
  const beam: FrameMember = {
    id: `transfer:${upper.index}:${wallId}${suffix}`,
    label: `${fullName}${passes ? '' : ' (FAILS — placeholder)'}`,
    role: 'beam',
    section: section.key,
    ...{ a: points[0] ?? start, b: points.at(-1) ?? start, y: upper.baseY - flooring - section.depth },
    ...{ length: Math.round(last - first), span: Math.round(span), level: upper.index },
    loadWidth: { roof: Math.round(line.roof), floor: Math.round(line.floor) + Math.round(width) },
    transfer: passes ? transfer : { ...transfer, fails: true },
  }
  pass.beams.push(beam)
  const joistDepth = upper.floor?.section.depth ?? 0
  if (joistDepth > 0 && section.depth > joistDepth) {
    warnings.push(deepWarning(fullName, section, joistDepth, lower.name))
  }

  const reactions = reactionsOf(spans, load.g + load.q + (section.kgPerM * 9.81) / 1000)
  for (const [index, { on }] of supports.entries()) {
    const point = points[index] ?? start
    const kN = roundTo(reactions[index] ?? 0, 1)
    if (!on) standPost(pass, wall, { beam, name, suffix, transfer }, index + 1, point, kN)
    else if (on.bearer) {
      warnings.push(bearerWarning(fullName, on.id, kN))
      bringDownByBearer(pass, at, upper, on.id, point, kN, fullName)
    } else {
      const key = frameKey(lower.index, on.id)
      pass.transfers.push({ key, at: point, kN, label: `${fullName} on ${on.id}` })
      bringDown(pass, at - 1, point, kN, fullName)
    }
  }
  return { ok: passes, text: beamResult(where, section, bears, passes) }
}

// All walls

interface Seen {
  walls: string[]
  isAnyFlat: boolean
}

function carryWall(
  pass: DesignPass,
  storeys: Storeys,
  wall: FramedWall | MasonryBoundary,
  ladder: readonly FrameSection[],
  seen: Seen,
): void {
  const { upper, lower } = storeys
  const { wallId, seg } = wall
  const length = dist(seg.a, seg.b)
  if (length < SHORTEST) return
  const dir = norm(sub(seg.b, seg.a))
  const under = linesUnder(seg.a, dir, length, storeys.lines)
  const ranges = subtractIntervals(
    0,
    length,
    under.overlaps.map(({ t0, t1 }) => [t0, t1]),
  ).filter(([start, end]) => end - start >= SHORTEST)
  if (ranges.length === 0) return

  seen.walls.push(`${upper.prefix}${wallId}`)
  const line = wallLine(pass, upper, wall)
  if (line.weight.height === null) seen.isAnyFlat = true
  const isAcross = upper.floor !== undefined && Math.abs(dot(dir, upper.floor.dir)) < ACROSS
  const carried: CarriedWall = { ...storeys, ...under, wallId, start: seg.a, dir, length, line, isAcross }
  const results = ranges.map((range, index): Result => {
    const stretch = { range, suffix: ranges.length > 1 ? `:${index + 1}` : '' }
    const crossed = isAcross ? crossedJoists(carried, range) : []
    return carryOnJoists(pass, carried, stretch, crossed) ?? carryOnBeam(pass, carried, stretch, crossed, ladder)
  })
  if (results.includes('deeper')) return // it is designed again, on those joists

  const done = results.filter((result) => result !== null && result !== 'deeper')
  const open = Math.round(ranges.reduce((total, [start, end]) => total + end - start, 0))
  const texts = done.map(({ text }) => text).join('; ')
  pass.checks.push({
    id: `support:${upper.index}:${wallId}`,
    application: 'support',
    subject: `${upper.name} wall ${wallId} — support below`,
    ...{ section: '—', span: Math.round(length), basis: 'calc', ratio: null },
    status: done.length > 0 && done.every(({ ok }) => ok) ? 'pass' : 'fail',
    detail: `${open} of ${Math.round(length)} is not over a wall of ${lower.name}: ${texts || 'nothing could be designed under it'}. Indicative — the engineer confirms the support.`,
  })
  pass.warnings.push(
    `${upper.name} wall ${wallId}: ${open} of its ${Math.round(length)} is not over a wall of ${lower.name} — ${
      texts || "nothing could be designed under it; a beam or engineer's detail is needed"
    }. Indicative; the engineer confirms it.`,
  )
}

/** Carries the upper walls that stand on no wall below. */
export function transferStage(pass: DesignPass): void {
  const seen: Seen = { walls: [], isAnyFlat: false }
  const ladder = pass.storeys.length > 1 ? beamLadder(pass) : []
  for (const [at, lower] of pass.storeys.entries()) {
    const upper = pass.storeys[at + 1]
    if (!upper) continue
    const storeys: Storeys = {
      ...{ at, upper, lower },
      lines: [
        ...[...lower.walls.walls, ...lower.walls.masonry].map(({ wallId, seg }) => ({
          ...{ id: wallId, bearer: false },
          ...seg,
        })),
        ...bearerSegs(upper).map(({ id, a, b }) => ({ id: `beam:${id}`, bearer: true, a, b })),
      ],
      joists: pass.floors.filter(({ role, level }) => role === 'floor-joist' && level === upper.index),
    }
    for (const wall of [...upper.walls.walls, ...upper.walls.masonry]) carryWall(pass, storeys, wall, ladder, seen)
  }
  if (seen.walls.length > 0) pass.assumptions.push(...transferAssumptions(pass, seen.walls, seen.isAnyFlat))
}
