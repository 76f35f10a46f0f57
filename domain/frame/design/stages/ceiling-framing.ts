import { longestStock } from '@/domain/frame/design/pass/cut-pieces'
import { type DesignPass, requiredSection } from '@/domain/frame/design/pass/design-pass'
import { memberLines } from '@/domain/frame/design/pass/member-lines'
import { knownSections, ladderOf } from '@/domain/frame/design/pass/section-ladders'
import { boundsOf } from '@/domain/frame/design/pass/storeys'
import { ptOf, uvRect } from '@/domain/frame/design/roof/roof-surface'
import { insideStretches, lineCrossings } from '@/domain/frame/design/walls/wall-geometry'
import { runCheck } from '@/domain/frame/members/run-check'
import type { FrameCheck } from '@/domain/frame/records/frame-check'
import type { BattenArea, FrameMember, FrameStorey, PlanPoint } from '@/domain/frame/records/frame-records'
import type { FrameSection } from '@/domain/joinery/frame-sections'

/*
 * What the ceiling is fixed to: battens under the trusses, or joists from wall to wall where there is no roof. Both lie
 * in lines; a place on a line is measured from where the line starts, outside the house. Lengths in mm.
 */

const BATTEN = { steel: 'lgs-tophat-40-055', timber: 'mgp10-70x35' }
const SPACING = { steel: 600, timber: 450 }
const JOISTS = {
  from: 89,
  steel: ['lgs-c89-095', 'lgs-c150-115'],
  timber: ['mgp10-90x45', 'mgp10-140x45', 'mgp10-190x45', 'mgp10-240x45'],
}
const LEAD = 1000
const SHORTEST_BATTEN = 300
const LONGEST_COIL = 12000
/** The width to bear on where no external wall is framed. */
const USUAL_BEARING = 90

export const ceilingKind = ({ spec, roof }: Pick<DesignPass, 'spec' | 'roof'>): 'battens' | 'joists' | 'none' => {
  const kind = spec.ceiling?.kind ?? 'auto'
  if (kind !== 'auto') return kind
  return roof ? 'battens' : 'joists'
}

const spacingOf = ({ spec }: DesignPass): number => spec.ceiling?.spacing ?? SPACING[spec.material]

const dirOf = (axis: 'x' | 'y'): PlanPoint => (axis === 'x' ? [1, 0] : [0, 1])

// Battens

function battensOf(
  { dir, rect, level, baseY }: BattenArea,
  { extSegs, outside }: FrameStorey,
  section: FrameSection,
  longest: number,
  spacing: number,
): Omit<FrameMember, 'id'>[] {
  const run = { ridge: dir }
  const { u0, u1, v0, v1 } = uvRect(run, rect)
  return memberLines(v0, v1, spacing, 'Ceiling battens').flatMap((v) =>
    insideStretches(ptOf(run, u0 - LEAD, v), dirOf(dir), extSegs, outside).flatMap(([start, end]) => {
      const from = Math.max(start, LEAD)
      const length = Math.min(end, LEAD + u1 - u0) - from
      if (length < SHORTEST_BATTEN) return []
      const count = Math.max(1, Math.ceil(length / longest))
      const place = (piece: number) => ptOf(run, u0 - LEAD + from + (length * piece) / count, v)
      return Array.from({ length: count }, (_, piece) => ({
        label: 'Ceiling batten',
        role: 'batten' as const,
        section: section.key,
        a: place(piece),
        b: place(piece + 1),
        y: baseY - section.depth,
        length: Math.round(length / count),
        level,
      }))
    }),
  )
}

function layBattens(pass: DesignPass): void {
  const { spec, storeys, ceiling, battenAreas } = pass
  const section = requiredSection(pass, spec.ceiling?.section ?? BATTEN[spec.material])
  const longest = section.stock === 'coil' ? LONGEST_COIL : longestStock(section.key, spec.sections)
  const spacing = spacingOf(pass)
  for (const area of battenAreas) {
    const storey = storeys.find(({ index }) => index === area.level)
    if (!storey) continue
    for (const batten of battensOf(area, storey, section, longest, spacing)) {
      ceiling.push({ id: `batten:${ceiling.length + 1}`, ...batten })
    }
  }
  pass.assumptions.push(
    `Ceiling: ${section.label} battens at ${spacing}mm centres under the truss bottom chords, square to them (hip ends turn with the jacks).`,
  )
}

// Joists

function chooseJoist(pass: DesignPass, span: number): { section: FrameSection; check: FrameCheck | null } | null {
  const { spec, loads, limits } = pass
  const spacing = spacingOf(pass)
  const ladder = spec.ceiling?.section ? knownSections(pass, [spec.ceiling.section]) : ladderOf(pass, JOISTS)
  const [first] = ladder
  if (!first) return null
  if (!(span > 0)) return { section: first, check: null } // no joist to check
  const checkOf = (section: FrameSection, upsizes: readonly FrameSection[]): FrameCheck =>
    runCheck(
      {
        id: 'ceiling-joist:worst',
        application: 'ceiling-joist',
        subject: `Ceiling joists — longest clear span ${Math.round(span)} at ${spacing} centres`,
        section,
        span,
        spacing,
        upsizes,
        load: { g: (loads.ceilingG * spacing) / 1000, q: 0, P: loads.ceilingQPoint },
      },
      pass.spanRules,
      limits,
    )
  const section = ladder.find((option) => checkOf(option, []).status === 'pass') ?? ladder.at(-1) ?? first
  return { section, check: checkOf(section, ladder.slice(ladder.indexOf(section) + 1)) }
}

function layJoists(pass: DesignPass): void {
  const { storeys, ceiling, loads } = pass
  const top = storeys.at(-1)
  const box = top && boundsOf(top.extSegs)
  if (!top || !box) return
  const axis = box.x1 - box.x0 >= box.y1 - box.y0 ? 'y' : 'x'
  const run = { ridge: axis } as const
  const { u0, v0, v1 } = uvRect(run, box)
  const spacing = spacingOf(pass)
  const pieces = memberLines(v0, v1, spacing, 'Ceiling joists').flatMap((v) => {
    const origin = ptOf(run, u0 - LEAD, v)
    const held = lineCrossings(origin, dirOf(axis), top.supportSegs)
    return insideStretches(origin, dirOf(axis), top.extSegs, top.outside).flatMap(([start, end]) => {
      const supports = held.filter((place) => place >= start - 1 && place <= end + 1)
      return supports.slice(1).map((to, index) => ({ v, from: supports[index] ?? to, to }))
    })
  })
  const chosen = chooseJoist(pass, Math.max(0, ...pieces.map(({ from, to }) => to - from)))
  if (!chosen) return
  const { section, check } = chosen
  if (check) pass.checks.push(check)

  const bearing = top.walls.walls.find(({ external }) => external)?.wallType.t ?? USUAL_BEARING
  for (const { v, from, to } of pieces) {
    ceiling.push({
      id: `joist:${ceiling.length + 1}`,
      label: 'Ceiling joist',
      role: 'ceiling-joist',
      section: section.key,
      a: ptOf(run, u0 - LEAD + from, v),
      b: ptOf(run, u0 - LEAD + to, v),
      y: top.fp.plateLevel,
      length: Math.round(to - from + bearing),
      span: Math.round(to - from),
      level: top.index,
    })
  }
  pass.assumptions.push(
    `Ceiling: ${section.label} joists at ${spacing}mm centres spanning ${axis === 'y' ? 'N–S' : 'E–W'}, supported on every load-bearing wall they cross — a wall declared non-load-bearing on the plan is passed over (G ${loads.ceilingG} kPa + ${loads.ceilingQPoint} kN point load).`,
  )
}

/** Battens under the trusses, or joists where there is no roof. */
export function ceilingStage(pass: DesignPass): void {
  const kind = ceilingKind(pass)
  if (kind === 'battens' && pass.roof) layBattens(pass)
  if (kind === 'joists') layJoists(pass)
}
