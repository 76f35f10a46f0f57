import { isUnder, planPointOn } from '@/domain/frame/connection-context'
import { connectorTable } from '@/domain/frame/connectors'
import { ceilingKind } from '@/domain/frame/design/ceiling-framing'
import { longestStock } from '@/domain/frame/design/cut-pieces'
import { type DesignPass, lookup } from '@/domain/frame/design/design-pass'
import { MAX_NOGGIN_GAP } from '@/domain/frame/design/frame-walls'
import { bentPlates } from '@/domain/frame/design/gaps/bent-plates'
import { frameClashes } from '@/domain/frame/design/gaps/frame-clashes'
import { liftedBeams } from '@/domain/frame/design/gaps/lifted-beams'
import { MASONRY_ON_FOOTINGS, masonryGaps } from '@/domain/frame/design/gaps/masonry'
import { hipsTooShort, trussesWithStubs } from '@/domain/frame/design/gaps/odd-trusses'
import { pressedStuds } from '@/domain/frame/design/gaps/pressed-studs'
import { isStoreyHigh, UNDER_POINT, wallUnder } from '@/domain/frame/design/point-loads'
import { distToSeg } from '@/domain/frame/design/segment-distance'
import { standsOn, wallsOf } from '@/domain/frame/design/stacked-loads'
import { SHORTEST_PANEL } from '@/domain/frame/design/wall-panels'
import { frameKey } from '@/domain/frame/frame-key'
import type {
  BearingLine,
  FrameMember,
  FramePanel,
  FrameStorey,
  PlanPoint,
  PlanSegment,
} from '@/domain/frame/frame-records'
import { memberCheckGaps } from '@/domain/frame/member-check-gaps'
import { heaviestPull } from '@/domain/frame/plate-anchors'
import { sectionByKey } from '@/domain/joinery/frame-sections'
import { resolveMaterialKey } from '@/domain/joinery/materials'
import type { FrameOpening } from '@/domain/joinery/model/build-model'
import { MAX_FRAME_PANEL_H_MM, MAX_FRAME_PANEL_W_MM, MIN_MEMBER_SPACING_MM } from '@/domain/joinery/model/model-limits'
import { cross, dist, dot, norm, sub, wholePoint } from '@/domain/plans/geometry'
import { roundTo } from '@/domain/shared/rounding'

/**
 * What the design leaves out on the unsafe side. Issued frames rely on its members and checks as they are, so these stay;
 * but an engineer signs the design, and has to know which members it does not cover. So each gap is one warning that
 * names them. The bracing and tie-down schedule prints these warnings in full, on every house; the floor framing plan has
 * them as its last note, as far as there is room.
 */

/** Every such warning starts with it. */
const FOR_THE_ENGINEER = 'For the engineer: '

export const designGapsIn = (warnings: readonly string[]): string[] =>
  warnings.filter((warning) => warning.startsWith(FOR_THE_ENGINEER))

/** These also make the loads on the footings smaller than they are. */
const ONE_SIDE =
  'Walls and bearers on which joists end from both sides are designed for the floor on one side only, the wider one — the engineer checks them, and what stands under them, for both'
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
const ON_FOOTINGS = [
  ...[ONE_SIDE, BARE_BEARERS, BEAMS_ON_BEAMS, STRAY_LOADS],
  ...[STRAY_GIRDERS, GIRDERS_ON_BEAMS, MASONRY_ON_WALLS, BARE_FLOORS, ...MASONRY_ON_FOOTINGS],
].map((gap) => `${FOR_THE_ENGINEER}${gap}`)

/** Of the warnings of a house, the one on floors that are carried on one side only. */
export const halfFloorsIn = (warnings: readonly string[]): string[] =>
  warnings.filter((warning) => warning.startsWith(FOR_THE_ENGINEER + ONE_SIDE))

/** What the footings' engineer must know of them. */
export const footingGapsIn = (warnings: readonly string[]): string[] =>
  warnings.filter((warning) => ON_FOOTINGS.some((gap) => warning.startsWith(gap)))

/** What stands no farther from the end of a joist counts as under it. */
const JOIST_END = 120
/** A load this far past the side of an opening still bears over it. */
const BESIDE_OPENING = 50
/** Beams of several depths may meet on one post, which ends under the deepest. */
const PACKING = 300
/** A wall that turns this far from the joists, by the cosine, is one that they run up to. */
const BESIDE_JOISTS = 0.7

const isNear = (point: PlanPoint, { a, b, ft }: BearingLine, reach: number): boolean =>
  distToSeg(point, a, b) - ft / 2 <= reach

const isOnBeam = (key: string): boolean => key.includes('/beam:')

const isBearer = ({ planRole }: FrameMember): boolean => planRole === 'floor-bearer'

const bearersOf = ({ beams }: FrameStorey): BearingLine[] =>
  beams.filter(({ role }) => role === 'floor-bearer').map(({ id, a, b }) => ({ wallId: `beam:${id}`, a, b, ft: 0 }))

/** Where joists come from both sides, only those of the wider side are counted. */
function halfFloors({ storeys, floors, flw }: DesignPass): string[] {
  const names: string[] = []
  for (const [at, storey] of storeys.entries()) {
    const joists = floors.filter(({ role, level }) => role === 'floor-joist' && level === storey.index)
    const below = storeys[at - 1]
    const carriers = [storey, ...(below ? [below] : [])].flatMap((on) =>
      (on === storey ? bearersOf(on) : on.fp.walls).map((line) => ({ on, line })),
    )
    for (const { on, line } of carriers) {
      if (!flw.get(frameKey(on.index, line.wallId))) continue
      const sides = joists.flatMap(({ a, b }) => [
        ...(isNear(a, line, JOIST_END) ? [sideOf(line, b)] : []),
        ...(isNear(b, line, JOIST_END) ? [sideOf(line, a)] : []),
      ])
      if (sides.includes(1) && sides.includes(-1)) {
        names.push(`${on.prefix}${line.wallId.replace(/^beam:/, on === storey ? 'bearer ' : 'beam ')}`)
      }
    }
  }
  return [...new Set(names)]
}

const sideOf = ({ a, b }: BearingLine, point: PlanPoint): number => Math.sign(cross(sub(b, a), sub(point, a)))

const openingNames = (panel: FramePanel): string[] =>
  panel.openingIds.map((_, index) => `${panel.label} opening ${index + 1}`)

const underWalls = ({ panels, wallsAbove }: DesignPass): string[] =>
  panels.filter(({ level, wallId }) => wallsAbove.get(frameKey(level ?? 0, wallId))).flatMap(openingNames)

/** Openings over which a beam, a post or, storeys higher, a girder truss stands: no lintel's check knows of it. */
const underPointLoads = ({ panels, transfers, girders }: DesignPass): string[] =>
  panels.flatMap((panel) => {
    const { level = 0, wallId, origin, dir } = panel
    const above = girders.filter(
      ({ key, p }) => !isOnBeam(key) && Number.parseInt(key, 10) > level && isUnder(panel, level + 1, p),
    )
    const places = [
      ...transfers.filter(({ key }) => key === frameKey(level, wallId)).map(({ at }) => at),
      ...above.map(({ p }) => p),
    ].map((point) => dot(sub(point, origin), dir))
    const isLoaded = ({ x, w }: FrameOpening) =>
      places.some((place) => place > x - BESIDE_OPENING && place < x + w + BESIDE_OPENING)
    const openings = panel.params.openings ?? []
    return openingNames(panel).filter((_, index) => openings[index] && isLoaded(openings[index]))
  })

const labelOf = ({ beams }: DesignPass, { index }: FrameStorey, id: string): string[] =>
  beams.filter((beam) => beam.id === `beam:${index}:${id}`).map(({ label }) => label)

/** Beams over the floor that count a post under it among their supports. */
const overShortPosts = (pass: DesignPass): string[] =>
  pass.storeys.flatMap((storey) => {
    const short = storey.posts.filter((post) => !isStoreyHigh(post))
    return storey.beams
      .filter(({ role, a, b }) => role !== 'floor-bearer' && short.some(({ p }) => distToSeg(p, a, b) <= UNDER_POINT))
      .flatMap(({ id }) => labelOf(pass, storey, id))
  })

/** The ends of drawn beams under which neither a post nor a wall is drawn. */
function looseBeamEnds(pass: DesignPass): string[] {
  const { storeys } = pass
  return storeys.flatMap((storey, at) =>
    storey.beams.flatMap(({ id, role, a, b }) => {
      const lines = role === 'floor-bearer' ? (storeys[at - 1]?.fp.walls ?? []) : storey.fp.walls
      const isHeld = (end: PlanPoint) =>
        storey.posts.some(({ p }) => distToSeg(end, p, p) <= UNDER_POINT) ||
        lines.some((line) => line.wallId !== `beam:${id}` && isNear(end, line, UNDER_POINT))
      return isHeld(a) && isHeld(b) ? [] : labelOf(pass, storey, id)
    }),
  )
}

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

/** Connections are designed where a beam meets a post. */
function beamsWithoutConnection({ beams, posts }: DesignPass): string[] {
  const isOnPost = ({ level, y }: FrameMember, end: PlanPoint) =>
    posts.some(
      (post) => post.level === level && post.y + post.length >= y - PACKING && dist(end, post.a) <= UNDER_POINT,
    )
  return beams.filter((beam) => [beam.a, beam.b].some((end) => !isOnPost(beam, end))).map(({ label }) => label)
}

/** Walls of the middle storeys under the ends of bracing walls: the tie below each holds its own storey's pull alone. */
function tiesUnderTies({ storeys, panels, bracing }: DesignPass): string[] {
  const byLabel = new Map(panels.map((panel) => [panel.label, panel]))
  const lowest = storeys[0]?.index
  const walls = bracing.elements.flatMap(({ panel: label, level, x0, x1, holdDownKN }) => {
    const panel = byLabel.get(label)
    if (!panel || !(holdDownKN > 0) || level - 1 === lowest) return []
    return [x0, x1].flatMap((x) =>
      panels.filter((below) => isUnder(below, level, planPointOn(panel, x))).map((below) => below.label),
    )
  })
  return [...new Set(walls)]
}

/** Panels of which an anchor is lifted harder than it holds. */
function weakAnchors({ panels, tieDown, spec }: DesignPass): string[] {
  const connectors = connectorTable(spec.tieDown?.connectors)
  const byLabel = new Map(panels.map((panel) => [panel.label, panel]))
  return (tieDown?.anchors ?? []).flatMap((row) => {
    const panel = byLabel.get(row.panel)
    const holds = connectors.get(row.connector)?.capacityKN ?? 0
    const pull = panel ? roundTo(heaviestPull(panel, row), 1) : 0
    if (pull <= holds) return []
    return `${row.panel} (${pull === Number.POSITIVE_INFINITY ? 'no room for one' : `${pull} kN on ${holds} kN`})`
  })
}

/** Their low end is the heel that the connections show. */
const trussesOnTwoWalls = ({ placements }: DesignPass): string[] => [
  ...new Set(
    placements.filter(({ role, bearing }) => role === 'mono' && bearing.end === 'wall').map(({ mark }) => mark),
  ),
]

/** Studs are never made closer than the least spacing, but checked at the one that was set. */
const closeStuds = ({ storeys, choices }: DesignPass): string[] =>
  storeys.flatMap(({ index, prefix, walls }) =>
    walls.walls.flatMap(({ wallId }) => {
      const spacing = choices.walls[frameKey(index, wallId)]?.spacing
      return spacing && spacing < MIN_MEMBER_SPACING_MM ? [`${prefix}${wallId} (${spacing} set)`] : []
    }),
  )

/** Where no studs are strong enough, a wall keeps those it was framed with: weaker ones than a wall with less load may get. */
function overloadedStuds({ storeys, checks, choices, spec }: DesignPass): string[] {
  if (spec.autoStuds === false) return []
  const failed = new Set(checks.filter(({ status }) => status === 'fail').map(({ id }) => id))
  return storeys.flatMap(({ index, prefix, walls }) =>
    walls.walls
      .map(({ wallId }) => ({ key: frameKey(index, wallId), name: `${prefix}${wallId}` }))
      .filter(({ key }) => choices.walls[key]?.auto && failed.has(`stud:${key}`))
      .map(({ name }) => name),
  )
}

/** Two trusses that end in one free corner each find the other to hang on, and neither holds the corner up. */
function trussesOnEachOther({ placements }: DesignPass): string[] {
  const byId = new Map(placements.map((truss) => [truss.id, truss]))
  return placements.flatMap((one) =>
    (one.carries ?? []).flatMap((id) => {
      const other = byId.get(id)
      if (!other?.carries?.includes(one.id) || one.id > id) return []
      const [alongX, alongY] = one.dir[0] === 0 ? [other, one] : [one, other]
      return [`${one.mark} and ${other.mark} at ${wholePoint([alongY.origin[0], alongX.origin[1]])}`]
    }),
  )
}

/** The outline that the wind meets is measured on points, and only a roof covers those on the outer walls. */
const withoutRoof = ({ storeys, roofBlocks, bracing }: DesignPass): string[] =>
  roofBlocks.length > 0
    ? []
    : storeys.filter(({ index }) => bracing.directions.some(({ level }) => level === index)).map(({ name }) => name)

/** The check counts a row of noggins by the height of the frame, the framing sets it by the length of the studs. */
const withoutNoggins = ({ panels }: DesignPass): string[] =>
  panels
    .filter(({ height, params, parts }) => {
      const longest = Math.max(0, ...parts.filter(({ role }) => role === 'stud').map(({ h }) => h))
      return params.noggins === undefined && height >= MAX_NOGGIN_GAP && longest < MAX_NOGGIN_GAP
    })
    .map(({ label }) => label)

/** They bear at their ends only, so each join is in the air. */
function joinedJoists(pass: DesignPass): string[] {
  const members = [...pass.floors, ...pass.ceiling.filter(({ role }) => role === 'ceiling-joist'), ...pass.posts]
  const joined = members.filter((member) => member.length > longestStock(member.section, pass.spec.sections))
  return [...new Set(joined.map(({ label }) => label))]
}

/** Outer walls on which no ceiling joist may bear: beside them the ceiling has none. */
function wallsWithoutCeiling(pass: DesignPass): string[] {
  const top = pass.storeys.at(-1)
  if (!top || ceilingKind(pass) !== 'joists') return []
  const [joist] = pass.ceiling
  const isBeside = ({ a, b }: PlanSegment) =>
    !joist || Math.abs(dot(norm(sub(b, a)), norm(sub(joist.b, joist.a)))) < BESIDE_JOISTS
  return [...top.walls.walls, ...top.walls.masonry]
    .filter(({ external, bearing, seg }) => external && !bearing && isBeside(seg))
    .map(({ wallId }) => `${top.prefix}${wallId}`)
}

/** They are cut in equal pieces, wherever the posts stand. */
function joinedBeams({ spec, beams, posts }: DesignPass): string[] {
  const isJoinedInTheAir = ({ length, section, level, a, b }: FrameMember): boolean => {
    const pieces = Math.max(1, Math.ceil(length / longestStock(section, spec.sections)))
    return Array.from({ length: pieces - 1 }, (_, index) => (index + 1) / pieces).some((share) => {
      const join: PlanPoint = [a[0] + (b[0] - a[0]) * share, a[1] + (b[1] - a[1]) * share]
      return !posts.some((post) => post.level === level && distToSeg(join, post.a, post.b) <= UNDER_POINT)
    })
  }
  return beams.filter(isJoinedInTheAir).map(({ label }) => label)
}

/** Under a bearer, only the stumps of the lowest floor have the length that they are given. */
function shortPosts({ storeys, beams, posts }: DesignPass): string[] {
  const lowest = storeys[0]?.index
  return posts
    .filter(({ level, planRole, transfer }) => !transfer && !(level === lowest && planRole === 'subfloor'))
    .filter((post) => beams.some((beam) => isBearer(beam) && beam.level === post.level && distToSeg(post.a, beam.a, beam.b) <= UNDER_POINT)) // biome-ignore format: a row
    .map(({ label }) => label)
}

/**
 * Lintels that the frame is made with in place of those that a person chose, or in place of deeper ones: where an opening
 * is cut to its frame, the framer picks for what is left of it. Stronger studs make stronger lintels, which do no harm, and
 * neither do any over which the wall carries nothing.
 */
function otherLintels({ panels, choices, checks, spec }: DesignPass): string[] {
  const loaded = new Set(checks.filter(({ application }) => application === 'lintel').map(({ id }) => id))
  const depthOf = (key: string) => sectionByKey(key, spec.sections)?.depth ?? 0
  return panels.flatMap((panel) =>
    panel.openingIds.flatMap((id, index) => {
      const choice = choices.lintels[frameKey(panel.level ?? 0, id)]
      const lintel = panel.parts.find(
        ({ role, label }) => role === 'lintel' && label.endsWith(` — opening ${index + 1}`),
      )
      if (!choice || !lintel || lintel.material === resolveMaterialKey(choice.section)) return []
      const isWeaker = depthOf(lintel.material) < depthOf(choice.section)
      if (choice.auto && !(isWeaker && loaded.has(`lintel:${panel.label}:${index + 1}`))) return []
      return [`${panel.label} opening ${index + 1} (${choice.section} chosen, ${lintel.material} framed)`]
    }),
  )
}

/** Pieces of a split wall that lack what was set for the wall. A piece is named after its wall: "w1:2". */
function unsetPieces({ spec, storeys }: DesignPass): string[] {
  return storeys.flatMap(({ index, prefix, plan, wallTypeByWall, externalByWall }) => {
    const isSet = (id: string) =>
      lookup(spec.overrides?.walls, index, id) !== null ||
      Object.hasOwn(wallTypeByWall, id) ||
      Object.hasOwn(externalByWall, id)
    return plan.walls
      .filter(({ id }) => !isSet(id) && [...id.matchAll(/:/g)].some(({ index: end }) => isSet(id.slice(0, end))))
      .map(({ id }) => `${prefix}${id}`)
  })
}

export function designGaps(pass: DesignPass): string[] {
  const gaps: [text: string, members: string[]][] = [
    ...masonryGaps(pass).map(({ matter, members }): [string, string[]] => [matter, members]),
    [ONE_SIDE, halfFloors(pass)],
    [BARE_BEARERS, pass.beams.filter(isBearer).map(({ label }) => label)],
    [
      'Lintels are sized without the weight of the walls that stand on the wall over them — the engineer checks them',
      underWalls(pass),
    ],
    [
      'Lintels are sized without the beams, the posts and the girder trusses of upper storeys that bear on the wall over them — the engineer checks them',
      underPointLoads(pass),
    ],
    [
      'The ends of beams count as supported, also where neither a post nor a wall is drawn under them — the engineer confirms what carries them',
      looseBeamEnds(pass),
    ],
    [
      'Posts that end under the floor count as supports of the beams over it, which have longer spans than they are sized for — the engineer sizes them, or posts are added',
      overShortPosts(pass),
    ],
    [BEAMS_ON_BEAMS, beamsUnderBeams(pass)],
    [STRAY_LOADS, [...new Set(pass.strayLoads)]],
    [STRAY_GIRDERS, strayGirders(pass)],
    [GIRDERS_ON_BEAMS, beamsUnderGirders(pass)],
    [MASONRY_ON_WALLS, loadedMasonry(pass)],
    [BARE_FLOORS, pass.bareFloors],
    [
      'No connection and no stud pack is designed for the ends of beams that stand on no post — the engineer details them',
      beamsWithoutConnection(pass),
    ],
    [
      'Ties through a floor hold the pull of the storey on it alone, not that of the storeys above — the engineer sizes those under these walls for all of them',
      tiesUnderTies(pass),
    ],
    [
      'Anchors of bottom plates are spaced for an even uplift, but those beside openings also take the uplift over these, more than they hold — the engineer ties these jambs down',
      weakAnchors(pass),
    ],
    [
      'Skillion trusses are tied down at both ends, but the connections and the fixings to order have the ties of one end only — the other end gets the same',
      trussesOnTwoWalls(pass),
    ],
    [
      'Lintels and beams are checked for what presses on them, not for the wind that lifts the roof, and these look too weak for that — the engineer sizes them',
      liftedBeams(pass),
    ],
    [
      'Studs are checked without the push of the bracing, which is more than one stud carries at the ends of the strap braces here — the engineer sizes these studs',
      pressedStuds(pass),
    ],
    [
      'No check sizes top plates, and these look too weak for the trusses or joists that stand between their studs — these are set over studs, or the engineer sizes the plates',
      bentPlates(pass),
    ],
    [
      'No studs in stock carry these walls, so they keep the usual ones — the engineer sizes them',
      overloadedStuds(pass),
    ],
    [
      `Studs set closer than ${MIN_MEMBER_SPACING_MM}mm are made at ${MIN_MEMBER_SPACING_MM}mm, but checked as set — stronger studs are chosen, or the engineer checks them`,
      closeStuds(pass),
    ],
    [
      'Trusses hang on each other, so nothing carries the corner where they meet — a wall, a beam or a post is added there',
      trussesOnEachOther(pass),
    ],
    [
      'Hips are deeper than the roofs that they close, so their girders stand over the next roof, their jacks are too long, and trusses stand above the hip — a smaller hip setback is set, or the truss plant lays these roofs out',
      hipsTooShort(pass.roofBlocks, pass.placements),
    ],
    [
      "Trusses have a flat top chord shorter than it is deep, which can't be made — the truss plant lets the slopes beside it meet, or another truss spacing is set",
      trussesWithStubs(pass.trussTypes, pass.spec.sections),
    ],
    [
      'Without a roof, the wind is taken on an outline that ends short of the outer walls, so the bracing is designed for too little of it — the engineer checks the bracing of each storey',
      withoutRoof(pass),
    ],
    [
      'Studs are checked as if a row of noggins held them, which these low frames lack — noggins are added, or the engineer checks them',
      withoutNoggins(pass),
    ],
    [
      'Beams longer than their stock are cut in equal pieces, joined where no post stands — the engineer details the joins, or the beams are bought in one length',
      joinedBeams(pass),
    ],
    [
      'Joists and posts longer than their stock are cut in equal pieces — they are bought in one length, or the engineer details the joins',
      joinedJoists(pass),
    ],
    [
      'No ceiling joist reaches these outer walls, which are declared non-loadbearing — the ceiling beside them is framed on site, or the walls are made loadbearing',
      wallsWithoutCeiling(pass),
    ],
    [
      `Members of frames higher than ${MAX_FRAME_PANEL_H_MM}mm are cut for ${MAX_FRAME_PANEL_H_MM}mm, so they are too short — measure them before cutting`,
      pass.panels.filter(({ height }) => height > MAX_FRAME_PANEL_H_MM).map(({ label }) => label),
    ],
    [
      `Members of frames longer than ${MAX_FRAME_PANEL_W_MM}mm are cut for ${MAX_FRAME_PANEL_W_MM}mm, so the end of the frame is missing — a joint of the panels is set in these walls`,
      pass.panels.filter(({ length }) => length > MAX_FRAME_PANEL_W_MM).map(({ label }) => label),
    ],
    [
      `Members of frames shorter than ${SHORTEST_PANEL}mm are cut for ${SHORTEST_PANEL}mm, so they are too long — measure them before cutting, or move the joint of the panels`,
      pass.panels.filter(({ length }) => length < SHORTEST_PANEL).map(({ label }) => label),
    ],
    [
      'Frames run into each other where they meet, by these mm — the one that butts is cut back, or the walls are moved on the plan',
      frameClashes(pass.panels),
    ],
    ['Posts under bearers are listed shorter than they have to be — measure them before cutting', shortPosts(pass)],
    [
      'Lintels were chosen and checked, but the frame is made with another section — the frame is checked before it is made',
      otherLintels(pass),
    ],
    [
      'Walls are split where another wall meets them, and what was set for such a wall holds for its first piece only — check and set the others',
      unsetPieces(pass),
    ],
  ]
  return [
    ...gaps.filter(([, members]) => members.length > 0).map(([text, members]) => `${text}: ${members.join(', ')}.`),
    ...memberCheckGaps(pass.checks, pass.flw),
  ].map((gap) => `${FOR_THE_ENGINEER}${gap}`)
}
