import { beamsInWind } from '@/domain/frame/design/gaps/beams-in-wind'
import { bentPlates } from '@/domain/frame/design/gaps/bent-plates'
import { type BracingPushes, bracingPushes } from '@/domain/frame/design/gaps/bracing-pushes'
import { because, type DesignGap, lookTooWeak, type MemberUse, usedUp } from '@/domain/frame/design/gaps/design-gap'
import { missingLintels, withoutStrips } from '@/domain/frame/design/gaps/framed-lintels'
import { liftedPlates } from '@/domain/frame/design/gaps/held-down'
import { lintelsUnderPoints } from '@/domain/frame/design/gaps/lintels-under-points'
import { lintelsUnderRooms } from '@/domain/frame/design/gaps/lintels-under-rooms'
import { lintelsUnderTrusses } from '@/domain/frame/design/gaps/lintels-under-trusses'
import { weakOwnTrusses } from '@/domain/frame/design/gaps/own-trusses'
import { pressedLintels } from '@/domain/frame/design/gaps/pressed-lintels'
import { pressedStuds } from '@/domain/frame/design/gaps/pressed-studs'
import { weakTrimmers } from '@/domain/frame/design/gaps/stair-trimmers'
import { weakUnderBeams, weakUnderGirders } from '@/domain/frame/design/gaps/studs-under-points'
import { weakUnderJambs } from '@/domain/frame/design/gaps/under-jambs'
import { weakJambs } from '@/domain/frame/design/gaps/weak-jambs'
import { weakPosts } from '@/domain/frame/design/gaps/weak-posts'
import { failedLintels, overloadedLintels, overloadedStuds } from '@/domain/frame/design/gaps/whole-loads'
import type { DesignPass } from '@/domain/frame/design/pass/design-pass'
import type { FrameCheck } from '@/domain/frame/records/frame-check'
import { groupBy } from '@/domain/shared/lists'

/**
 * Members that are too weak, by what they are: each is named once, with what uses the most of it. First those that fail
 * their own check, which anybody can read; then those that pass it and look too weak for what it leaves out.
 */

const SIZED: ReadonlySet<FrameCheck['application']> = new Set([
  'floor-joist',
  'bearer',
  'beam',
  'stud',
  'ceiling-joist',
])

/** "Studs — G.N (external, …)" and "Upper floor joists — longest clear span …" without their figures and places. */
const nameOf = ({ application, subject }: FrameCheck): string =>
  application === 'stud' || application === 'lintel'
    ? subject.replace(' — ', ' ').replace(/ \(.*$/, '')
    : subject.replace(/ (?:—|under wall) .*$/, '')

/** Of the lintels only those by a table fail as they are. Beams under upper walls have warnings of their own. */
const isPlain = ({ id, application, basis }: FrameCheck): boolean =>
  application === 'lintel' ? basis === 'table' : SIZED.has(application) && !id.startsWith('transfer:')

/** What fails by less than half a per cent fails all the same. */
const BY_A_HAIR = 1.01

export const failedMembers = (pass: DesignPass): DesignGap => ({
  matter: 'These are too weak — they get a shorter span or a stronger section, or the engineer designs them',
  members: usedUp([
    ...withoutStrips(pass, failedLintels(pass)).map((lintel) => ({
      ...lintel,
      name: `Lintel ${lintel.name}`,
      use: Math.max(lintel.use, BY_A_HAIR),
    })),
    ...pass.checks
      .filter((check) => check.status === 'fail' && isPlain(check))
      .map((check) => ({ name: nameOf(check), use: Math.max(check.ratio ?? 0, BY_A_HAIR) })),
  ]),
  isForBuilder: true,
})

function weakLintels(pass: DesignPass, pushes: BracingPushes, pressed: readonly MemberUse[]): MemberUse[] {
  const failed = new Set(failedLintels(pass).map(({ name }) => name))
  const uses = [
    ...missingLintels(pass),
    ...because('under its whole load', overloadedLintels(pass)),
    ...because('under one truss', lintelsUnderTrusses(pass)),
    ...because('under a beam, a post or a girder', lintelsUnderPoints(pass)),
    ...because('under bracing', pressedLintels(pass, pushes)),
    ...because('in the wind', beamsInWind(pass)),
    ...pressed,
  ]
  return withoutStrips(
    pass,
    uses.filter(({ name }) => !failed.has(name)),
  )
}

/** Those that pass their own check, and look too weak for what it leaves out. */
export function weakMembers(pass: DesignPass): DesignGap[] {
  const pushes = bracingPushes(pass)
  const pressed = groupBy(weakUnderJambs(pass), ({ of }) => of)
  const lintels = weakLintels(pass, pushes, pressed.get('lintels') ?? [])
  return [
    lookTooWeak(
      'lintels',
      'Lintels are checked for an even load of roof and floor, and look too weak for what else presses, lifts or pushes on them — the engineer sizes them',
      lintels,
    ),
    lintelsUnderRooms(pass, lintels),
    lookTooWeak(
      'studs',
      'Studs are checked at their usual spacing for an even load, and look too weak for what else presses on them — the engineer sizes them, or more studs go there',
      [
        ...because('beside it', weakJambs(pass)),
        ...because('under all floors', overloadedStuds(pass)),
        ...because('under bracing', pressedStuds(pass, pushes)),
        ...(pressed.get('studs') ?? []),
      ],
    ),
    lookTooWeak(
      'studs',
      'Girder trusses and beams end on walls where no studs are strong enough for them — a pack of studs goes under each end, and the engineer sizes it',
      [...weakUnderGirders(pass), ...weakUnderBeams(pass)],
    ),
    lookTooWeak(
      'posts',
      'No check sizes posts, and these look too weak for what stands on them — the engineer sizes them',
      weakPosts(pass),
    ),
    lookTooWeak(
      'plates',
      'No check sizes top plates, and these look too weak between their studs — trusses, joists and the studs above go over studs, or the engineer sizes the plates',
      bentPlates(pass, pushes),
    ),
    lookTooWeak(
      'plates',
      'No check sizes bottom plates, and these look too weak for the wind between their anchors — the engineer adds anchors, or sizes the plates',
      liftedPlates(pass, pushes),
    ),
    lookTooWeak(
      'joists',
      'Joists are checked, but not the headers and the doubled joists around stairs and voids, and these look too weak — the engineer sizes them',
      weakTrimmers(pass),
    ),
    lookTooWeak(
      'trusses',
      'No truss plant designs the trusses that the firm makes itself, and these look too weak for the roof on them or for the wind that lifts it — the engineer designs them',
      weakOwnTrusses(pass),
    ),
  ]
}
