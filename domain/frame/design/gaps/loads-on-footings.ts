import { isUnder } from '@/domain/frame/connections/connection-context'
import type { DesignGap } from '@/domain/frame/design/gaps/design-gap'
import { isBearer, isNear, isOnBeam, labelOf } from '@/domain/frame/design/gaps/drawn-beams'
import type { DesignPass } from '@/domain/frame/design/pass/design-pass'
import { distToSeg } from '@/domain/frame/design/pass/segment-distance'
import { UNDER_POINT, wallUnder } from '@/domain/frame/design/sizing/point-loads'
import { standsOn, wallsOf } from '@/domain/frame/design/sizing/stacked-loads'
import { frameKey } from '@/domain/frame/records/frame-key'
import type { BearingLine, FrameStorey, PlanPoint } from '@/domain/frame/records/frame-records'
import { cross, sub } from '@/domain/plans/geometry'

/**
 * Loads that are left out on their way down. What they stand on is designed for too little, and the loads on the
 * footings are smaller than they are.
 */

const HALF_FLOORS =
  'Bearers and beams on which joists end from both sides are designed for the floor on one side only, the wider one — the engineer checks them, and what stands under them, for both'
const BARE_BEARERS =
  'Bearers are sized for the joists on them alone, without the walls and the roof that the floor carries — the engineer sizes them, and the posts under them'
const BEAMS_ON_BEAMS =
  'Beams are sized without the beams that end on them — the engineer sizes them, and what stands under them'
const STRAY_LOADS =
  'Loads end where no wall or post stands under them, so the loads on the footings lack them — the engineer follows them down'
const STRAY_GIRDERS =
  'Girder trusses on upper storeys stand over no wall of the lowest one, so neither the beams under them nor the loads on the footings have their load — the engineer follows it down'
const GIRDERS_ON_BEAMS =
  'Beams are sized without the girder trusses that stand on them — the engineer sizes them, and what stands under them'
const MASONRY_ON_WALLS =
  'Masonry walls on upper storeys hand on their own weight, but not the roof and the floors on them, so neither the walls below nor the loads on the footings have these — the engineer follows them down'
const BARE_FLOORS =
  'Floors have no joists past the last wall or bearer under them, and the loads on the footings lack that part — a bearer or a wall is added there'

/** What a gap is about when the footings' engineer must know of it. */
export const FOOTING_MATTERS: ReadonlySet<string> = new Set([
  HALF_FLOORS,
  BARE_BEARERS,
  BEAMS_ON_BEAMS,
  STRAY_LOADS,
  STRAY_GIRDERS,
  GIRDERS_ON_BEAMS,
  MASONRY_ON_WALLS,
  BARE_FLOORS,
])

const HALF_LINE_LOADS =
  'Where joists end on a wall from both sides, the loads on the footings have only the wider floor'

/** What stands no farther from the end of a joist counts as under it. */
const JOIST_END = 120

const bearersOf = ({ beams }: FrameStorey): BearingLine[] =>
  beams.filter(({ role }) => role === 'floor-bearer').map(({ id, a, b }) => ({ wallId: `beam:${id}`, a, b, ft: 0 }))

const sideOf = ({ a, b }: BearingLine, point: PlanPoint): number => Math.sign(cross(sub(b, a), sub(point, a)))

interface CarryingLine {
  /** The `frameKey` of the wall or bearer. */
  key: string
  name: string
  isWall: boolean
  /** The floor on its narrower side, as a share of that on the wider one. */
  otherSide: number
}

/** What carries joists from both sides: only those of the wider side are counted. */
export function halfFloorLines({ storeys, floors, flw }: DesignPass): CarryingLine[] {
  const found: CarryingLine[] = []
  for (const [at, storey] of storeys.entries()) {
    const joists = floors.filter(({ role, level }) => role === 'floor-joist' && level === storey.index)
    const below = storeys[at - 1]
    const carriers = [storey, ...(below ? [below] : [])].flatMap((on) =>
      (on === storey ? bearersOf(on) : on.fp.walls).map((line) => ({ on, line })),
    )
    for (const { on, line } of carriers) {
      const key = frameKey(on.index, line.wallId)
      if (!flw.get(key)) continue
      const ends = joists.flatMap(({ a, b, length }) => [
        ...(isNear(a, line, JOIST_END) ? [{ side: sideOf(line, b), width: length / 2 }] : []),
        ...(isNear(b, line, JOIST_END) ? [{ side: sideOf(line, a), width: length / 2 }] : []),
      ])
      const widthOn = (side: number) =>
        Math.max(0, ...ends.filter((end) => end.side === side).map(({ width }) => width))
      const [narrower = 0, wider = 0] = [widthOn(1), widthOn(-1)].sort((one, other) => one - other)
      if (narrower > 0) {
        const name = `${on.prefix}${line.wallId.replace(/^beam:/, on === storey ? 'bearer ' : 'beam ')}`
        found.push({ key, name, isWall: !isOnBeam(key), otherSide: narrower / wider })
      }
    }
  }
  return found
}

const halfFloorNames = (pass: DesignPass, ofWalls: boolean): string[] => [
  ...new Set(
    halfFloorLines(pass)
      .filter(({ isWall }) => isWall === ofWalls)
      .map(({ name }) => name),
  ),
]

/**
 * The walls that carry floors on both sides: nearly every house of two storeys has some, so this is a statement and no
 * gap. Their studs and lintels are held against both floors, and named where they look too weak.
 */
export function halfLineLoads(pass: DesignPass): string[] {
  const walls = halfFloorNames(pass, true)
  return walls.length > 0 ? [`${HALF_LINE_LOADS} — the footings' engineer adds the other: ${walls.join(', ')}.`] : []
}

export const isOnLineLoads = (statement: string): boolean => statement.startsWith(HALF_LINE_LOADS)

/** The beams under the ends of others. */
function beamsUnderBeams(pass: DesignPass): string[] {
  return pass.storeys.flatMap((storey) => {
    const drawn = storey.beams.filter(({ role }) => role !== 'floor-bearer')
    const ends = drawn
      .flatMap(({ id, a, b }) => [a, b].map((end) => ({ id, end })))
      .filter(
        ({ end }) => !storey.posts.some(({ p }) => distToSeg(end, p, p) <= UNDER_POINT) && !wallUnder(storey, end),
      )
    return drawn
      .filter(({ id, a, b }) => ends.some((other) => other.id !== id && distToSeg(other.end, a, b) <= UNDER_POINT))
      .flatMap(({ id }) => labelOf(pass, storey, id))
  })
}

function strayGirders({ storeys, girders, panels }: DesignPass): string[] {
  const lowest = storeys[0]?.index ?? 0
  const stray = girders.filter(({ key, p }) => {
    const isUpper = !key.startsWith(frameKey(lowest, ''))
    return isUpper && !panels.some((panel) => panel.level === lowest && isUnder(panel, lowest + 1, p))
  })
  return [...new Set(stray.map(({ key }) => key))].map((key) => {
    const storey = storeys.find(({ index }) => key.startsWith(frameKey(index, '')))
    return `${storey?.prefix ?? ''}${key.slice(key.indexOf('/') + 1).replace(/^beam:/, 'beam ')}`
  })
}

function beamsUnderGirders(pass: DesignPass): string[] {
  const keys = new Set(pass.girders.map(({ key }) => key).filter(isOnBeam))
  return pass.storeys.flatMap((storey) =>
    storey.beams.flatMap(({ id }) => (keys.has(frameKey(storey.index, `beam:${id}`)) ? labelOf(pass, storey, id) : [])),
  )
}

/** Those over a wall: what carries the others is designed for all that is on them. */
const loadedMasonry = ({ storeys, rlw, flw }: DesignPass): string[] =>
  storeys.flatMap(({ index, prefix, walls }, at) => {
    const below = storeys[at - 1]
    if (!below) return []
    return walls.masonry
      .filter(({ wallId }) => [rlw, flw].some((widths) => (widths.get(frameKey(index, wallId)) ?? 0) > 0))
      .filter(({ seg }) => wallsOf(below).some((lower) => standsOn(seg, lower.seg)))
      .map(({ wallId }) => `${prefix}${wallId}`)
  })

export const lostLoads = (pass: DesignPass): DesignGap[] => [
  { matter: HALF_FLOORS, members: halfFloorNames(pass, false) },
  { matter: BARE_BEARERS, members: pass.beams.filter(isBearer).map(({ label }) => label) },
  { matter: BEAMS_ON_BEAMS, members: beamsUnderBeams(pass) },
  { matter: STRAY_LOADS, members: [...new Set(pass.strayLoads)] },
  { matter: STRAY_GIRDERS, members: strayGirders(pass) },
  { matter: GIRDERS_ON_BEAMS, members: beamsUnderGirders(pass) },
  { matter: MASONRY_ON_WALLS, members: loadedMasonry(pass) },
  { matter: BARE_FLOORS, members: pass.bareFloors, isForBuilder: true },
]
