import type { DesignGap } from '@/domain/frame/design/gaps/design-gap'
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
    matter: `Studs set closer than ${MIN_MEMBER_SPACING_MM}mm are made at ${MIN_MEMBER_SPACING_MM}mm, but checked as set — stronger studs are chosen, or the engineer checks them`,
    members: closeStuds(pass),
    isForBuilder: true,
  },
  {
    matter:
      'Studs are checked as if a row of noggins held them, which these low frames lack — noggins are added, or the engineer checks them',
    members: withoutNoggins(pass),
    isForBuilder: true,
  },
]
