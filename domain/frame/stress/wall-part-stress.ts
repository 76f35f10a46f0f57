import {
  areaOf,
  caps,
  interact,
  r1,
  r2,
  sectionFor,
  ts,
  weak,
  weakMoment,
} from '@/domain/frame/members/member-capacity'
import type { StressSample } from '@/domain/frame/members/truss-solver'
import type { FramePart } from '@/domain/frame/records/frame-records'
import type { HouseFrameDesign } from '@/domain/frame/records/house-frame-design'
import type { LoadPaths } from '@/domain/frame/stress/frame-load-paths'
import {
  add3,
  largest,
  type MemberStress,
  type StressRecords,
  sampledStress,
  scale3,
  ssDeflection,
  ssMoment,
  stretch,
  type Worked,
} from '@/domain/frame/stress/member-stress'
import type { Move } from '@/domain/frame/stress/racking'
import {
  openingsOf,
  type PointLoad,
  type StudLoad,
  selfWeight,
  type WallLoadEntry,
} from '@/domain/frame/stress/wall-loads'
import type { FrameSection } from '@/domain/joinery/frame-sections'
import { isTopPlate } from '@/domain/joinery/model/frames/wall-members'

/*
 * How hard the parts of a wall work. Studs carry what stands on them and are bent by the wind on the wall; plates are
 * bent between studs or between anchors, and crushed under studs; lintels carry what lies over their opening. N and mm.
 */

interface Wall {
  entry: WallLoadEntry
  paths: LoadPaths
  sections: HouseFrameDesign['spec']['sections']
  /** The pressure of the wind on the wall's face, in kPa; below 0 it sucks. */
  wallP: number
  /** The direction in which the wind pushes the wall. */
  faceDir: Move
  /** Rows of noggins. */
  rows: number
  /** The first few things that load it. */
  sourcesText: string
  /** The places along the panel where the bottom plate is held down. */
  anchors: number[]
}

type PartStress = Worked & { samples: StressSample[] }

const sectionOfLying = ({ material, h, d }: FramePart, { sections }: Wall): FrameSection =>
  sectionFor(material, [h, d], sections)

/** How the wall moves where the part lies. */
const moveAt = ({ pos, h }: FramePart, { entry, paths }: Wall): Move =>
  paths.racking.sway(entry.p.baseY + pos[1] + h / 2)

const openingAt = ({ pos, w }: FramePart, { entry }: Wall) => {
  const index = entry.openingOf(pos[0] + w / 2)
  const opening = index === null ? undefined : openingsOf(entry.p)[index]
  return { opening, points: (index === null ? undefined : entry.lintel.get(index)) ?? [] }
}

/** Lintel and sill carry half of the wind on their opening each, per mm. */
const openingWind = ({ wallP }: Wall, opening?: { h: number }): number =>
  opening ? (Math.abs(wallP) * 0.001 * opening.h) / 2 : 0

// Studs

const USUAL_SPACING = 450

/** How wide a strip of the wall's face a stud holds against the wind. */
function faceWidth({ p, full, studs }: WallLoadEntry, { x, kind, king, opening: index, side }: StudLoad): number {
  const opening = index === null ? undefined : openingsOf(p)[index]
  if (kind === 'cripple') return p.params.spacing ?? USUAL_SPACING
  if (kind === 'jack') return opening ? opening.w / 4 : 0
  const place = full.findIndex((stud) => stud.x === x)
  const [before, after] = [full[place - 1], full[place + 1]]
  const left = before ? (x - before.x) / 2 : 0
  const right = after ? (after.x - x) / 2 : 0
  if (!king || !opening) return left + right
  const hasJack = studs.some((stud) => stud.kind === 'jack' && stud.opening === index && stud.side === side)
  return (side === 'L' ? left : right) + opening.w / (hasJack ? 4 : 2)
}

function studNote({ wallP, sourcesText }: Wall, N: number, width: number): string {
  const notes: string[] = []
  if (Math.abs(N) > 50) {
    const sources = sourcesText && ` (${sourcesText})`
    notes.push(`${N > 0 ? 'tension' : 'compression'} ${r1(Math.abs(N) / 1000)} kN${sources}`)
  }
  if (Math.abs(wallP) * width > 0) {
    const side = wallP >= 0 ? 'pressure' : 'suction'
    notes.push(`${r2(Math.abs(wallP))} kPa face ${side} over ${Math.round(width)} mm`)
  }
  return notes.join('; ') || 'lightly loaded'
}

function studStress(part: FramePart, load: StudLoad, wall: Wall): PartStress {
  const { entry, paths, sections, wallP, faceDir, rows } = wall
  const { material, pos, w: thickness, h, d } = part
  const section = sectionFor(material, [thickness, d], sections)
  const { E, Ix, Zx } = section
  const width = faceWidth(entry, load)
  const w = Math.abs(wallP) * 0.001 * width
  const N = 0 - load.N
  const capacity = caps(section, paths.load.k1, h, h / (rows + 1))
  const samples = ts(16).map((t): StressSample => {
    const M = ssMoment(h, w, [], t * h)
    return { t, u: interact(capacity, N, M), s: Math.abs(N) / areaOf(section) + M / Zx }
  })
  const bottom = entry.p.baseY + pos[1]
  const foot = paths.racking.sway(bottom)
  const top = add3(paths.racking.sway(bottom + h), [0, stretch(N, h, section), 0])
  const middle = add3(scale3(add3(foot, top), 0.5), scale3(faceDir, ssDeflection(h, w, [], E * Ix)))
  return {
    samples,
    N: r2(N / 1000),
    M: r2((w * h ** 2) / 8 / 1e6),
    axis: 1,
    basis: capacity.basis,
    d: [foot, middle, top],
    note: studNote(wall, N, width),
  }
}

// Plates

/** The moment of a top plate between the studs that bear it, shared by as many plates as lie on each other. */
function topPlateMoment({ entry: { p, bays } }: Wall): (x: number) => number {
  const plates = Math.max(1, p.parts.filter(isTopPlate).length)
  return (x) => {
    const bay = bays.find(({ x0, x1 }) => x0 <= x && x <= x1)
    return bay ? ssMoment(bay.x1 - bay.x0, 0, bay.pts, x - bay.x0) / plates : 0
  }
}

/** The moment of the bottom plate between the anchors that hold it, where studs pull it up. */
function bottomPlateMoment({ entry: { p, studs }, anchors }: Wall): (x: number) => number {
  const lifted = studs.filter(({ N }) => N < 0)
  return (x) => {
    const from = anchors.findLast((anchor) => anchor <= x) ?? 0
    const to = anchors.find((anchor) => anchor >= x) ?? p.length
    const points = lifted
      .filter((stud) => stud.x >= from && stud.x <= to)
      .map((stud): PointLoad => ({ x: stud.x - from, P: -stud.N }))
    return points.length > 0 && to > from ? ssMoment(to - from, 0, points, x - from) : 0
  }
}

function plateStress(part: FramePart, wall: Wall): PartStress {
  const { entry, paths, sourcesText } = wall
  const section = sectionOfLying(part, wall)
  const isTop = isTopPlate(part)
  const capacity = caps(section, paths.load.k1, part.w, part.w)
  const strength = weakMoment(capacity, section)
  const { Z } = weak(section)
  const momentAt = isTop ? topPlateMoment(wall) : bottomPlateMoment(wall)
  const pressing = entry.studs.filter(({ N, kind }) => N > 0 && (isTop || kind !== 'cripple'))
  let most = 0
  const samples = ts(64).map((t): StressSample => {
    const x = part.pos[0] + t * part.w
    const M = Math.abs(momentAt(x))
    most = Math.max(most, M)
    const under = pressing.filter((stud) => Math.abs(stud.x - x) <= entry.mt / 2)
    const bearing = largest(under.map(({ N }) => N / (entry.mt * section.depth)))
    const crushed = capacity.basis === 'timber' ? bearing / capacity.bear : 0
    return { t, u: Math.max(crushed, M / strength), s: Math.max(bearing, M / Z) }
  })
  const move = moveAt(part, wall)
  return {
    samples,
    N: 0,
    M: r2(most / 1e6),
    axis: 0,
    basis: capacity.basis,
    d: [move, move, move],
    note: isTop
      ? `carries ${sourcesText || 'nothing from above'} between studs; bearing under the studs`
      : 'bears the studs onto the slab / floor; bends between anchors under uplift',
  }
}

// What frames an opening

export function lintelLoad(total: number, any: boolean, sources: string): string {
  if (!any) return 'carrying its own weight'
  return `${total >= 0 ? 'carrying' : 'lifted by'} ${r1(Math.abs(total) / 1000)} kN (${sources})`
}

/** Bent down by what it carries and sideways by the wind. */
function lintelStress(part: FramePart, wall: Wall): PartStress {
  const { entry, paths, faceDir, sourcesText } = wall
  const section = sectionOfLying(part, wall)
  const { E, Ix, Zx } = section
  const { opening, points } = openingAt(part, wall)
  const span = opening ? opening.w + entry.mt : part.w
  const own = selfWeight(section, paths.load.self)
  const wind = openingWind(wall, opening)
  const capacity = caps(section, paths.load.k1, span, span)
  const aside = weak(section)
  const strengthAside = weakMoment(capacity, section)
  let most = 0
  const samples = ts(32).map((t): StressSample => {
    const down = Math.abs(ssMoment(span, own, points, t * span))
    const across = ssMoment(span, wind, [], t * span)
    most = Math.max(most, down)
    return { t, u: down / capacity.Mx + across / strengthAside, s: down / Zx + across / aside.Z }
  })
  const move = moveAt(part, wall)
  const sag: Move = [0, -ssDeflection(span, own, points, E * Ix), 0]
  const bulge = scale3(faceDir, ssDeflection(span, wind, [], E * aside.I))
  const total = points.reduce((sum, { P }) => sum + P, 0)
  const words = lintelLoad(total, points.length > 0, sourcesText)
  return {
    samples,
    N: 0,
    M: r2(most / 1e6),
    axis: 0,
    basis: capacity.basis,
    d: [move, add3(add3(move, sag), bulge), move],
    note: `${Math.round(span)} span ${words}${wind === 0 ? '' : " and the opening's wind"}`,
  }
}

function sillStress(part: FramePart, wall: Wall): PartStress {
  const { w } = part
  const section = sectionOfLying(part, wall)
  const { E, Ix, Zx } = section
  const wind = openingWind(wall, openingAt(part, wall).opening)
  const capacity = caps(section, wall.paths.load.k1, w, w)
  const samples = ts(16).map((t): StressSample => {
    const M = ssMoment(w, wind, [], t * w)
    return { t, u: M / capacity.Mx, s: M / Zx }
  })
  const move = moveAt(part, wall)
  const bulge = scale3(wall.faceDir, ssDeflection(w, wind, [], E * Ix))
  return {
    samples,
    N: 0,
    M: r2((wind * w ** 2) / 8 / 1e6),
    axis: 0,
    basis: capacity.basis,
    d: [move, add3(move, bulge), move],
    note: wind === 0 ? 'lightly loaded' : "the window's wind, sideways",
  }
}

// The rest

/** Noggins bend under their own weight. Linings are fixed to the studs all over, and bend under nothing. */
function restStress(part: FramePart, wall: Wall): PartStress {
  const { paths } = wall
  const section = sectionOfLying(part, wall)
  const own = part.role === 'lining' ? 0 : selfWeight(section, paths.load.self)
  const capacity = caps(section, paths.load.k1, part.w, part.w)
  const strength = weakMoment(capacity, section)
  const { Z } = weak(section)
  const samples = ts(8).map((t): StressSample => {
    const M = ssMoment(part.w, own, [], t * part.w)
    return { t, u: M / strength, s: M / Z }
  })
  const move = moveAt(part, wall)
  return {
    samples,
    N: 0,
    M: 0,
    axis: 0,
    basis: capacity.basis,
    d: [move, move, move],
    note: 'restraint (noggin) — carries no load path',
  }
}

function partStress(part: FramePart, index: number, wall: Wall): PartStress {
  const stud = wall.entry.studs.find((load) => load.part === index)
  if (stud) return studStress(part, stud, wall)
  if (part.role === 'plate') return plateStress(part, wall)
  if (part.role === 'lintel') return lintelStress(part, wall)
  return part.role === 'sill' ? sillStress(part, wall) : restStress(part, wall)
}

const NAMED_SOURCES = 3

function wallOf(entry: WallLoadEntry, { spec, tieDown }: HouseFrameDesign, paths: LoadPaths): Wall {
  const { faceA, external, parts, label, level = 0 } = entry.p
  const wallP = paths.load.wallP?.(faceA, external) ?? 0
  const towards = wallP < 0 ? 1 : -1
  const anchored = tieDown.anchors.find((anchors) => anchors.level === level && anchors.panel === label)
  return {
    entry,
    paths,
    sections: spec.sections,
    wallP,
    faceDir: [faceA[0] * towards, 0, faceA[1] * towards],
    rows: new Set(parts.filter(({ role }) => role === 'noggin').map(({ pos }) => Math.round(pos[1]))).size,
    sourcesText: [...entry.sources].slice(0, NAMED_SOURCES).join(', '),
    anchors: [...(anchored?.positions ?? [])].sort((one, other) => one - other),
  }
}

export function wallPartStress(design: HouseFrameDesign, paths: LoadPaths, records: StressRecords): void {
  for (const entry of paths.walls) {
    const wall = wallOf(entry, design, paths)
    const put = (index: number, { samples, ...worked }: PartStress) => {
      const stress: MemberStress = { ...sampledStress(samples, worked), samples }
      records.set(`p:${entry.p.id}:${index}`, stress)
    }
    for (const [index, part] of entry.p.parts.entries()) put(index, partStress(part, index, wall))
  }
}
