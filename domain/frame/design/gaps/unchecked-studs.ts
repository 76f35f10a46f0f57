import { type DesignGap, usedUp } from '@/domain/frame/design/gaps/design-gap'
import { weakJambs } from '@/domain/frame/design/gaps/weak-jambs'
import { overloadedStuds } from '@/domain/frame/design/gaps/whole-loads'
import type { DesignPass } from '@/domain/frame/design/pass/design-pass'
import { MAX_NOGGIN_GAP } from '@/domain/frame/design/walls/frame-walls'
import { frameKey } from '@/domain/frame/records/frame-key'
import { MIN_MEMBER_SPACING_MM } from '@/domain/joinery/model/model-limits'

/** What the checks of studs leave out. */

/** Studs are never made closer than the least spacing, but checked at the one that was set. */
const closeStuds = ({ storeys, choices }: DesignPass): string[] =>
  storeys.flatMap(({ index, prefix, walls }) =>
    walls.walls.flatMap(({ wallId }) => {
      const spacing = choices.walls[frameKey(index, wallId)]?.spacing
      return spacing && spacing < MIN_MEMBER_SPACING_MM ? [`${prefix}${wallId} (${spacing} set)`] : []
    }),
  )

/** If no studs are strong enough, a wall keeps its first ones, though a wall with less load may get stronger ones. */
function withoutStrongerStuds(pass: DesignPass): string[] {
  if (pass.spec.autoStuds === false) return []
  const failed = new Set(pass.checks.filter(({ status }) => status === 'fail').map(({ id }) => id))
  return pass.storeys.flatMap(({ index, prefix, walls }) =>
    walls.walls
      .map(({ wallId }) => ({ key: frameKey(index, wallId), name: `${prefix}${wallId}` }))
      .filter(({ key }) => pass.choices.walls[key]?.auto && failed.has(`stud:${key}`))
      .map(({ name }) => name),
  )
}

/** The check counts a row of noggins by the height of the frame, the framing sets it by the length of the studs. */
const withoutNoggins = ({ panels }: DesignPass): string[] =>
  panels
    .filter(({ height, params, parts }) => {
      const longest = Math.max(0, ...parts.filter(({ role }) => role === 'stud').map(({ h }) => h))
      return params.noggins === undefined && height >= MAX_NOGGIN_GAP && longest < MAX_NOGGIN_GAP
    })
    .map(({ label }) => label)

export const studGaps = (pass: DesignPass): DesignGap[] => [
  {
    matter:
      'Studs are checked at their usual spacing, but those beside an opening also hold half of it, and these look too weak for that — the engineer sizes them, or more studs go beside the opening',
    members: usedUp(weakJambs(pass)),
  },
  {
    matter: 'No studs in stock carry these walls, so they keep the usual ones — the engineer sizes them',
    members: withoutStrongerStuds(pass),
  },
  {
    matter: `Studs set closer than ${MIN_MEMBER_SPACING_MM}mm are made at ${MIN_MEMBER_SPACING_MM}mm, but checked as set — stronger studs are chosen, or the engineer checks them`,
    members: closeStuds(pass),
  },
  {
    matter:
      'Studs are checked as if a row of noggins held them, which these low frames lack — noggins are added, or the engineer checks them',
    members: withoutNoggins(pass),
  },
  {
    matter:
      'Studs are checked for the floor on one side of their wall, and against the wind without the live load on it; with all of it these look too weak — the engineer sizes them',
    members: usedUp(overloadedStuds(pass)),
  },
]
