import type { PergolaDesign } from '@/domain/outdoor/pergolas/pergola-record'
import { groupBy } from '@/domain/shared/lists'

/**
 * What a pergola's design leaves out on the unsafe side, for the engineer. The posts at the ends of a beam are given half
 * a bay of roof, but the overhang past them hangs on them as well. Certificates hold the footings as they are, so these
 * stay, and those that are too small are named.
 */

type Footing = PergolaDesign['footings'][number]

/** What an end post gets of a beam that runs on past it, for what half a bay gives it. */
function endShare(bay: number, overhang: number, isContinuous: boolean): number {
  const half = bay / 2
  // Over three posts or more the first inner one takes some of the end bay, and is lifted by what hangs past the end
  const length = isContinuous
    ? 0.375 * bay + overhang + (0.625 * overhang ** 2) / bay
    : half + overhang + overhang ** 2 / (2 * bay)
  return length / half
}

/** Null where the footing holds that too. */
function tooSmall({ post, demand, capacity, status }: Footing, share: number): string | null {
  if (status !== 'pass') return null
  const [up, down] = [demand.up * share, demand.down * share]
  if (up > capacity.up) return `${post} (${up.toFixed(2)} kN up, ${capacity.up.toFixed(2)} allowed)`
  if (down > capacity.down) return `${post} (${down.toFixed(2)} kN down, ${capacity.down.toFixed(2)} allowed)`
  return null
}

export function pergolaGaps({ footings, form, mount, overhang }: PergolaDesign): string[] {
  if (form !== 'flat' && form !== 'gable') return []
  const [along, across] = form === 'gable' ? ([2, 0] as const) : ([0, 2] as const)
  const beyond = form === 'gable' ? overhang.front : overhang.sides
  const lines = [...groupBy(footings, ({ at }) => at[across]).values()]
  const small = lines.flatMap((line) => {
    const posts = [...line].sort((one, other) => one.at[along] - other.at[along])
    const [first, second] = posts
    const last = posts.at(-1)
    if (!first || !second || !last) return []
    const share = endShare(second.at[along] - first.at[along], beyond, posts.length > 2)
    // A gable on a house has its first posts by the wall, where the roof ends
    const ends = form === 'gable' && mount !== 'freestanding' ? [last] : [first, last]
    return ends.flatMap((footing) => tooSmall(footing, share) ?? [])
  })
  if (small.length === 0) return []
  return [
    `Footings at the ends are sized without the roof's overhang past them — the engineer sizes them: ${small.join(', ')}.`,
  ]
}
