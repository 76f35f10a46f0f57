import type { DesignGap } from '@/domain/frame/design/gaps/design-gap'
import { isBearer } from '@/domain/frame/design/gaps/drawn-beams'
import { frameClashes } from '@/domain/frame/design/gaps/frame-clashes'
import { lintelOver } from '@/domain/frame/design/gaps/framed-lintels'
import { longestStock } from '@/domain/frame/design/pass/cut-pieces'
import { type DesignPass, lookup } from '@/domain/frame/design/pass/design-pass'
import { distToSeg } from '@/domain/frame/design/pass/segment-distance'
import { UNDER_POINT } from '@/domain/frame/design/sizing/point-loads'
import { ceilingKind } from '@/domain/frame/design/stages/ceiling-framing'
import { SHORTEST_PANEL } from '@/domain/frame/design/walls/wall-panels'
import { frameKey, openingName } from '@/domain/frame/records/frame-key'
import type { FrameMember, PlanPoint, PlanSegment } from '@/domain/frame/records/frame-records'
import { sectionByKey } from '@/domain/joinery/frame-sections'
import { resolveMaterialKey } from '@/domain/joinery/materials'
import { MAX_FRAME_PANEL_H_MM, MAX_FRAME_PANEL_W_MM } from '@/domain/joinery/model/model-limits'
import { dot, norm, sub } from '@/domain/plans/geometry'

/** What is cut or framed otherwise than it was drawn, chosen or checked. */

/** A wall that turns this far from the joists, by the cosine, is one that they run up to. */
const BESIDE_JOISTS = 0.7

/** Joists bear at their ends only, so each join is in the air. */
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

/** Beams are cut in equal pieces, wherever the posts stand. */
function joinedBeams({ spec, beams, posts }: DesignPass): string[] {
  const isJoinedInTheAir = ({ length, section, level, a, b }: FrameMember): boolean => {
    const pieces = Math.max(1, Math.ceil(length / longestStock(section, spec.sections)))
    return Array.from({ length: pieces - 1 }, (_, index) => (index + 1) / pieces).some((share) => {
      const join: PlanPoint = [a[0] + (b[0] - a[0]) * share, a[1] + (b[1] - a[1]) * share]
      return !posts.some((post) => post.level === level && distToSeg(join, post.a, post.b) <= UNDER_POINT)
    })
  }
  // Those that fail get another section first.
  return beams.filter((beam) => !beam.transfer?.fails && isJoinedInTheAir(beam)).map(({ label }) => label)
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
 * Lintels that the frame is made with in place of those that a person chose, or in place of deeper ones: where an
 * opening is cut to its frame, the framer picks for what is left of it. Stronger studs make stronger lintels, which do
 * no harm, and neither do any over which the wall carries nothing.
 */
function otherLintels({ panels, choices, checks, spec }: DesignPass): string[] {
  const loaded = new Set(checks.filter(({ application }) => application === 'lintel').map(({ id }) => id))
  const depthOf = (key: string) => sectionByKey(key, spec.sections)?.depth ?? 0
  return panels.flatMap((panel) =>
    panel.openingIds.flatMap((id, index) => {
      const choice = choices.lintels[frameKey(panel.level ?? 0, id)]
      const lintel = lintelOver(panel, index)
      if (!choice || !lintel || lintel.material === resolveMaterialKey(choice.section)) return []
      const isWeaker = depthOf(lintel.material) < depthOf(choice.section)
      if (choice.auto && !(isWeaker && loaded.has(`lintel:${panel.label}:${index + 1}`))) return []
      return [`${openingName(panel, index)} (${choice.section} chosen, ${lintel.material} framed)`]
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

const madeOtherwise = (pass: DesignPass): DesignGap[] => [
  {
    matter:
      'Beams longer than their stock are cut in equal pieces, joined where no post stands — the engineer details the joins, or the beams are bought in one length',
    members: joinedBeams(pass),
  },
  {
    matter:
      'Joists and posts longer than their stock are cut in equal pieces — they are bought in one length, or the engineer details the joins',
    members: joinedJoists(pass),
  },
  {
    matter:
      'No ceiling joist reaches these outer walls, which are declared non-loadbearing — the ceiling beside them is framed on site, or the walls are made loadbearing',
    members: wallsWithoutCeiling(pass),
  },
  {
    matter: `Members of frames higher than ${MAX_FRAME_PANEL_H_MM}mm are cut for ${MAX_FRAME_PANEL_H_MM}mm, so they are too short — measure them before cutting`,
    members: pass.panels.filter(({ height }) => height > MAX_FRAME_PANEL_H_MM).map(({ label }) => label),
  },
  {
    matter: `Members of frames longer than ${MAX_FRAME_PANEL_W_MM}mm are cut for ${MAX_FRAME_PANEL_W_MM}mm, so the end of the frame is missing — a joint of the panels is set in these walls`,
    members: pass.panels.filter(({ length }) => length > MAX_FRAME_PANEL_W_MM).map(({ label }) => label),
  },
  {
    matter: `Members of frames shorter than ${SHORTEST_PANEL}mm are cut for ${SHORTEST_PANEL}mm, so they are too long — measure them before cutting, or move the joint of the panels`,
    members: pass.panels.filter(({ length }) => length < SHORTEST_PANEL).map(({ label }) => label),
  },
  {
    matter:
      'Frames run into each other where they meet, by these mm — the one that butts is cut back, or the walls are moved on the plan',
    members: frameClashes(pass.panels),
  },
  {
    matter: 'Posts under bearers are listed shorter than they have to be — measure them before cutting',
    members: shortPosts(pass),
  },
  {
    matter:
      'Lintels were chosen and checked, but the frame is made with another section — the frame is checked before it is made',
    members: otherLintels(pass),
  },
  {
    matter:
      'Walls are split where another wall meets them, and what was set for such a wall holds for its first piece only — check and set the others',
    members: unsetPieces(pass),
  },
]

/** Whoever cuts and orders can mend all of these. */
export const makingGaps = (pass: DesignPass): DesignGap[] =>
  madeOtherwise(pass).map((gap) => ({ ...gap, isForBuilder: true }))
