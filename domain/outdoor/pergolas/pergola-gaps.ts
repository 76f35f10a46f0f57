import { lengthOnEnd } from '@/domain/outdoor/members/even-load'
import type { PergolaDesign } from '@/domain/outdoor/pergolas/pergola-record'
import { groupBy } from '@/domain/shared/lists'
import { roundTo } from '@/domain/shared/rounding'

/**
 * What a pergola's design leaves out on the unsafe side, for the engineer. Certificates hold its members and footings as
 * they are, so these stay, and each sentence names what isn't covered.
 */

// Footings

type Footing = PergolaDesign['footings'][number]

interface SmallFooting {
  /** What it has to hold, for what it may. */
  ratio: number
  text: string
}

/** Null where the footing also holds as much more as its share says. */
function tooSmall({ post, type, demand, capacity, status }: Footing, share: number): SmallFooting | null {
  if (status !== 'pass') return null
  // How much a slab bears is not known: its capacity is what presses on it.
  const ways = type === 'slab-anchor' ? (['up'] as const) : (['up', 'down'] as const)
  const [worst] = ways
    .map((way) => ({ way, load: roundTo(demand[way] * share, 2), most: capacity[way] }))
    .filter(({ load, most }) => load > most)
    .sort((one, other) => other.load / other.most - one.load / one.most)
  if (!worst) return null
  const { way, load, most } = worst
  return { ratio: load / most, text: `${post} (${load.toFixed(2)} kN ${way}, ${most.toFixed(2)} allowed)` }
}

/**
 * The posts at the ends of a beam are given half a bay of roof, but the overhang past them hangs on them as well.
 */
function smallFootings({ footings, form, mount, overhang }: PergolaDesign): string[] {
  if (form !== 'flat' && form !== 'gable') return []
  const [along, across] = form === 'gable' ? ([2, 0] as const) : ([0, 2] as const)
  const past = form === 'gable' ? overhang.front : overhang.sides
  // The beams of a gable on a house begin at its wall, where the roof ends too
  const isFromWall = form === 'gable' && mount !== 'freestanding'
  const small = [...groupBy(footings, ({ at }) => at[across]).values()].flatMap((line) => {
    const posts = [...line].sort((one, other) => one.at[along] - other.at[along])
    const [from = 0, to = 0] = [...(isFromWall ? [0] : []), ...posts.map(({ at }) => at[along])]
    const [spans, span] = [isFromWall ? posts.length : posts.length - 1, to - from]
    const [first, last] = [posts[0], posts.at(-1)]
    if (!first || !last || spans < 1) return []
    const share = lengthOnEnd({ spans, span, past, pastOther: isFromWall ? 0 : past }) / (span / 2)
    return (isFromWall ? [last] : [first, last]).flatMap((footing) => tooSmall(footing, share) ?? [])
  })
  if (small.length === 0) return []
  const named = small.sort((one, other) => other.ratio - one.ratio).map(({ text }) => text)
  return [
    `Footings at the ends are sized without the roof's overhang past them — the engineer sizes them: ${named.join(', ')}.`,
  ]
}

// Headroom

const LEAST_HEADROOM = 2000

/** A roof that falls away from the house's eave may end low. Of one that meets the ground the design tells itself. */
function lowBeams({ heights: { underBeam } }: PergolaDesign): string[] {
  if (underBeam >= LEAST_HEADROOM || underBeam <= 0) return []
  return [
    `Headroom: the lowest beam leaves ${underBeam} mm under it, ${LEAST_HEADROOM} needed — flatten the pitch, shorten the projection or mount it higher.`,
  ]
}

// All

export const pergolaGaps = (design: PergolaDesign): string[] => [...smallFootings(design), ...lowBeams(design)]
