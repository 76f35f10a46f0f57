import { panelsAlong } from '@/domain/frame/bracing/design-bracing'
import type { MemberUse } from '@/domain/frame/design/gaps/design-gap'
import type { BracingDuty, DesignPass } from '@/domain/frame/design/pass/design-pass'
import type { BracingDirection } from '@/domain/frame/records/house-frame-design'
import { fixed } from '@/domain/shared/rounding'

/**
 * Bracing is designed for the pressure on the largest roof, and only the gaps between braced walls are measured. Here
 * it is held against what really pushes on the house, and against the outer walls that have none.
 */

/** Ends of a wall that differ less across the wind: it runs with it. */
const SAME_LINE = 200

const dutyOf = ({ bracingDuties }: DesignPass, { level, wind }: BracingDirection): BracingDuty | undefined =>
  bracingDuties.find((duty) => duty.level === level && duty.wind === wind)

/** Storeys that are pushed harder than their bracing is designed for, and than it holds. */
export const underBraced = (pass: DesignPass): MemberUse[] =>
  pass.bracing.directions.flatMap((direction) => {
    const duty = dutyOf(pass, direction)
    if (!duty || duty.push.kN <= direction.demandKN) return []
    const { push, plasterboardKN } = duty
    // Of the linings, no more than half of the push counts.
    const holds = Math.min(plasterboardKN, push.kN / 2) + direction.structuralKN
    const storey = pass.storeys.find(({ index }) => index === direction.level)?.name ?? direction.level
    return [
      {
        name: `${storey} along ${direction.wind}`,
        use: holds > 0 ? push.kN / holds : Number.POSITIVE_INFINITY,
        figures: `${fixed(push.kN, 1)} kN on ${fixed(holds, 1)} kN`,
      },
    ]
  })

/** Where the walls stand that resist the wind, measured across it. Masonry needs no bracing for that. */
function bracedLines({ panels, storeys, bracing }: DesignPass, { level, wind }: BracingDirection): number[] {
  const across = wind === 'x' ? 1 : 0
  const elements = bracing.elements.filter((element) => element.level === level && element.wind === wind)
  const framed = panels.filter(({ label }) => elements.some(({ panel }) => panel === label))
  const masonry = storeys.find(({ index }) => index === level)?.walls.masonry ?? []
  const alongWind = masonry.filter(({ seg: { a, b } }) => Math.abs(b[across] - a[across]) < SAME_LINE)
  return [...framed.map(({ origin }) => origin[across]), ...alongWind.map(({ seg }) => seg.a[across])]
}

/**
 * Outer walls beside all the bracing of their direction. The ceiling carries the wind from them to the nearest braced
 * wall, and reaches past that only half as far as it spans between two. If all the bracing stands on one side of where
 * the wind pushes, it can't hold the house from turning at all.
 */
export function openSides(pass: DesignPass): string[] {
  const found = pass.bracing.directions.flatMap((direction) => {
    const duty = dutyOf(pass, direction)
    const lines = bracedLines(pass, direction)
    if (!duty || lines.length === 0) return []
    const [low, high] = [Math.min(...lines), Math.max(...lines)]
    const outer = pass.panels.filter(({ external, level }) => external && level === direction.level)
    return panelsAlong(direction.wind, outer)
      .map(({ label, origin }) => {
        const at = origin[direction.wind === 'x' ? 1 : 0]
        const isPushBeyond = at < low ? duty.push.at < low : duty.push.at > high
        return { label, away: Math.max(low - at, at - high), isPushBeyond }
      })
      .filter(({ away, isPushBeyond }) => away > duty.widestGap / 2 || (away > 0 && isPushBeyond))
  })
  return found
    .sort((one, other) => other.away - one.away)
    .map(({ label, away }) => `${label} (${Math.round(away)} from the nearest)`)
}
