import type { DesignPass } from '@/domain/frame/design/design-pass'
import { MAX_NOGGIN_GAP } from '@/domain/frame/design/frame-walls'
import { type DesignGap, usedUp } from '@/domain/frame/design/gaps/design-gap'
import { weakJambs } from '@/domain/frame/design/gaps/weak-jambs'
import { frameKey } from '@/domain/frame/frame-key'
import { MIN_MEMBER_SPACING_MM } from '@/domain/joinery/model/model-limits'

/** What the checks of studs leave out. */

/** The walls of which a test holds, by their `frameKey`. */
const wallsWith = ({ storeys }: DesignPass, holds: (key: string) => boolean): string[] =>
  storeys.flatMap(({ index, prefix, walls }) =>
    walls.walls.filter(({ wallId }) => holds(frameKey(index, wallId))).map(({ wallId }) => `${prefix}${wallId}`),
  )

/** Studs are never made closer than the least spacing, but checked at the one that was set. */
const closeStuds = ({ storeys, choices }: DesignPass): string[] =>
  storeys.flatMap(({ index, prefix, walls }) =>
    walls.walls.flatMap(({ wallId }) => {
      const spacing = choices.walls[frameKey(index, wallId)]?.spacing
      return spacing && spacing < MIN_MEMBER_SPACING_MM ? [`${prefix}${wallId} (${spacing} set)`] : []
    }),
  )

/** Where no studs are strong enough, a wall keeps those it was framed with: weaker ones than a wall with less load may get. */
function overloadedStuds(pass: DesignPass): string[] {
  if (pass.spec.autoStuds === false) return []
  const failed = new Set(pass.checks.filter(({ status }) => status === 'fail').map(({ id }) => id))
  return wallsWith(pass, (key) => !!pass.choices.walls[key]?.auto && failed.has(`stud:${key}`))
}

function studsUnderFloors(pass: DesignPass): string[] {
  const checked = new Set(pass.checks.map(({ id }) => id))
  return wallsWith(pass, (key) => checked.has(`stud:${key}`) && (pass.flw.get(key) ?? 0) > 0)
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
    members: overloadedStuds(pass),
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
      'Studs below a floor are checked against wind without the live load of the floors above — the engineer confirms them',
    members: studsUnderFloors(pass),
  },
]
