import { panelsAlong } from '@/domain/frame/bracing/design-bracing'
import { CLEARLY, type MemberUse } from '@/domain/frame/design/gaps/design-gap'
import type { BracedLine, BracingDuty, DesignPass, WindPush } from '@/domain/frame/design/pass/design-pass'
import type { BracingDirection } from '@/domain/frame/records/house-frame-design'
import { groupBy } from '@/domain/shared/lists'
import { sum } from '@/domain/shared/numbers'
import { fixed } from '@/domain/shared/rounding'

/**
 * Bracing is designed for the pressure on the largest roof, and only the gaps between braced walls are measured. Here
 * it is held against what really pushes on the house, and against the outer walls that have none.
 */

/** Ends of a wall that differ less across the wind: it runs with it. */
const SAME_LINE = 200

const dutyOf = ({ bracingDuties }: DesignPass, { level, wind }: BracingDirection): BracingDuty | undefined =>
  bracingDuties.find((duty) => duty.level === level && duty.wind === wind)

/** What a storey holds, in kN. Of the linings, no more than half of the push counts. */
const heldBy = ({ structuralKN }: BracingDirection, { push, linings }: BracingDuty): number =>
  Math.min(totalOf(linings), push.kN / 2) + structuralKN

/** Whether a storey is clearly pushed harder than its bracing is designed for, and than it holds. */
const isUnderBraced = (direction: BracingDirection, duty: BracingDuty): boolean =>
  duty.push.kN > direction.demandKN && duty.push.kN > CLEARLY * heldBy(direction, duty)

export const underBraced = (pass: DesignPass): MemberUse[] =>
  pass.bracing.directions.flatMap((direction) => {
    const duty = dutyOf(pass, direction)
    if (!duty || !isUnderBraced(direction, duty)) return []
    const holds = heldBy(direction, duty)
    const storey = pass.storeys.find(({ index }) => index === direction.level)?.name ?? direction.level
    return [
      {
        name: `${storey} along ${direction.wind}`,
        use: holds > 0 ? duty.push.kN / holds : Number.POSITIVE_INFINITY,
        figures: `${fixed(duty.push.kN, 1)} kN on ${fixed(holds, 1)} kN`,
      },
    ]
  })

const totalOf = (lines: readonly BracedLine[]): number => sum(lines.map(({ kN }) => kN))

/** The walls that run with the wind and are braced. Masonry needs no bracing: it takes whatever pushes on the house. */
function bracedLines(pass: DesignPass, { level, wind }: BracingDirection, pushKN: number): BracedLine[] {
  const across = wind === 'x' ? 1 : 0
  const elements = pass.bracing.elements.filter((element) => element.level === level && element.wind === wind)
  const masonry = pass.storeys.find(({ index }) => index === level)?.walls.masonry ?? []
  return [
    ...pass.panels.flatMap(({ label, origin }) =>
      elements.filter(({ panel }) => panel === label).map(({ capacityKN }) => ({ at: origin[across], kN: capacityKN })),
    ),
    ...masonry
      .filter(({ seg: { a, b } }) => Math.abs(b[across] - a[across]) < SAME_LINE)
      .map(({ seg }) => ({ at: seg.a[across], kN: pushKN })),
  ]
}

/** The braced walls, and as much of the linings as the design counts. */
function resisting(pass: DesignPass, direction: BracingDirection, pushKN: number): BracedLine[] {
  const linings = dutyOf(pass, direction)?.linings ?? []
  const counted = direction.nominalKN / (totalOf(linings) || 1)
  return [...bracedLines(pass, direction, pushKN), ...linings.map(({ at, kN }) => ({ at, kN: counted * kN }))]
}

/**
 * Whether the wind would twist a storey: it pushes beside the middle of the walls that resist it, and those across them,
 * which hold against a turn in pairs, are too weak for that.
 */
function isTwisted(pass: DesignPass, direction: BracingDirection, push: WindPush): boolean {
  const lines = resisting(pass, direction, push.kN)
  const middle = sum(lines.map(({ at, kN }) => at * kN)) / totalOf(lines)
  const across = pass.bracing.directions.find(({ level, wind }) => level === direction.level && wind !== direction.wind)
  const pairs = across ? resisting(pass, across, push.kN) : []
  const turnAbout = (point: number) => sum(pairs.map(({ at, kN }) => kN * Math.abs(at - point)))
  const holds = pairs.length > 0 ? Math.min(...pairs.map(({ at }) => turnAbout(at))) : 0
  return push.kN * Math.abs(push.at - middle) > holds
}

/** The wind twists the house, or the walls across hold it; then the builder hears only of bracing that is clearly far away. */
type OpenSide = 'twisted' | 'far' | 'near'

/**
 * Outer walls beside all the bracing of their direction. The ceiling carries the wind from them to the nearest braced
 * wall, and reaches past that only half as far as it spans between two. If all the bracing stands on one side of where
 * the wind pushes, only the walls across can hold the house from turning.
 */
export function openSides(pass: DesignPass): Record<OpenSide, string[]> {
  const found = pass.bracing.directions.flatMap((direction) => {
    const duty = dutyOf(pass, direction)
    const lines = duty ? bracedLines(pass, direction, duty.push.kN) : []
    if (!duty || lines.length === 0) return []
    const places = lines.map(({ at }) => at)
    const [low, high] = [Math.min(...places), Math.max(...places)]
    const outer = pass.panels.filter(({ external, level }) => external && level === direction.level)
    // One bracing wall does for all that stand in a line.
    const inLine = groupBy(panelsAlong(direction.wind, outer), ({ origin }) => origin[direction.wind === 'x' ? 1 : 0])
    const open = [...inLine]
      .map(([at, walls]) => {
        const isPushBeyond = at < low ? duty.push.at < low : duty.push.at > high
        const label = walls.map((wall) => wall.label).join(' or ')
        return { label, away: Math.max(low - at, at - high), isPushBeyond }
      })
      .filter(({ away, isPushBeyond }) => away > duty.widestGap / 2 || (away > 0 && isPushBeyond))
    const isHeld = open.length > 0 && !isTwisted(pass, direction, duty.push)
    // Bracing that doesn't do anyway gets more walls first, and is looked at again with these.
    const getsMore = direction.status === 'fail' || isUnderBraced(direction, duty)
    if (isHeld && getsMore) return []
    const heldAt = (away: number) => (away > (CLEARLY * duty.widestGap) / 2 ? 'far' : 'near')
    return open.map((line) => ({ ...line, side: isHeld ? heldAt(line.away) : 'twisted' }))
  })
  const farthest = found.sort((one, other) => other.away - one.away)
  const named = (wanted: OpenSide) =>
    farthest.filter(({ side }) => side === wanted).map(({ label, away }) => `${label} (${Math.round(away)} mm away)`)
  return { twisted: named('twisted'), far: named('far'), near: named('near') }
}
