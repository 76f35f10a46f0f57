import type { BracingDuty, DesignPass } from '@/domain/frame/design/design-pass'
import type { MemberUse } from '@/domain/frame/design/gaps/design-gap'
import { panelsAlong } from '@/domain/frame/design-bracing'
import type { BracingDirection } from '@/domain/frame/house-frame-design'
import { fixed } from '@/domain/shared/rounding'

/**
 * Bracing is designed for the pressure on the largest roof, and only the gaps between braced walls are measured. Here it is
 * held against what really pushes on the house, and against the outer walls that have none.
 */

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

/**
 * Outer walls beside all the bracing of their direction. The ceiling carries the wind from them to the nearest braced wall,
 * and reaches past that only half as far as it spans between two. If all the bracing stands on one side of where the wind
 * pushes, it can't hold the house from turning at all.
 */
export function openSides(pass: DesignPass): string[] {
  const found = pass.bracing.directions.flatMap((direction) => {
    const duty = dutyOf(pass, direction)
    const across = direction.wind === 'x' ? 1 : 0
    const panels = panelsAlong(
      direction.wind,
      pass.panels.filter(({ level }) => level === direction.level),
    )
    const braced = new Set(
      pass.bracing.elements
        .filter(({ wind, level }) => wind === direction.wind && level === direction.level)
        .map(({ panel }) => panel),
    )
    const lines = panels.filter(({ label }) => braced.has(label)).map(({ origin }) => origin[across])
    if (!duty || lines.length === 0) return []
    const [low, high] = [Math.min(...lines), Math.max(...lines)]
    return panels
      .filter(({ external }) => external)
      .map(({ label, origin }) => {
        const at = origin[across]
        const isPushBeyond = at < low ? duty.push.at < low : duty.push.at > high
        return { label, away: Math.max(low - at, at - high), isPushBeyond }
      })
      .filter(({ away, isPushBeyond }) => away > duty.widestGap / 2 || (away > 0 && isPushBeyond))
  })
  return found
    .sort((one, other) => other.away - one.away)
    .map(({ label, away }) => `${label} (${Math.round(away)} from the nearest)`)
}
