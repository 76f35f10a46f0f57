import type { NormalisedBrief, PergolaFooting, PergolaLayout } from '@/domain/outdoor/pergolas/pergola-record'
import { isSheeted } from '@/domain/outdoor/pergolas/pergola-roofing'

/**
 * The roofing of a flat or gabled pergola may reach past the ends of its beams. The members there, the end posts, their
 * joints and footings are sized as if it ended with the beams, and certificates hold them so. Here the engineer is told
 * where that is not enough. Lengths in mm, forces in kN.
 */

interface RoofEnds {
  /** How far the roofing reaches past the beams. */
  past: number
  /** The posts at the ends of the beams. */
  posts: PergolaLayout['posts']
  /** How many times what they were sized for they carry. */
  factor: number
}

function roofEnds(terms: NormalisedBrief, { posts, postSpacing }: PergolaLayout): RoofEnds {
  const { form, length, projection, ovFront, ovSides } = terms
  const isGable = form === 'gable'
  const past = isGable ? ovFront : ovSides
  const isAtEnd = ({ x, z }: RoofEnds['posts'][number]) =>
    isGable ? z <= 1 || z >= projection - 1 : x <= 1 || x >= length - 1
  return { past, posts: posts.filter(isAtEnd), factor: 1 + past / (postSpacing / 2) }
}

function footingItem({ past, posts, factor }: RoofEnds, footings: readonly PergolaFooting[]): string[] {
  const short = posts.flatMap(({ key, up, down }) => {
    const footing = footings.find(({ post }) => post === key)
    if (footing?.status !== 'pass') return []
    const { capacity, type } = footing
    const isPressedIn = type === 'pier' && down * factor > capacity.down
    return up * factor > capacity.up || isPressedIn ? [{ key, up: up * factor, down: down * factor }] : []
  })
  if (short.length === 0) return []
  const most = (load: 'up' | 'down') => Math.max(...short.map((post) => post[load])).toFixed(1)
  return [
    `The roof reaches ${past} past the end posts, and their footings are sized without it: ${short.map(({ key }) => key).join(', ')} may bring ${most('up')} kN of uplift and ${most('down')} kN of load, more than the footing drawn holds — the engineer sizes them.`,
  ]
}

function jointItems({ past, posts, factor }: RoofEnds, { joints }: PergolaLayout): string[] {
  const uplift = factor * Math.max(0, ...posts.map(({ up }) => up))
  return joints
    .filter(({ id, status, capacity }) => (id === 'J-post' || id === 'J-base') && status === 'ok' && uplift > capacity)
    .map(
      ({ where, capacity }) =>
        `${where}: with the ${past} of roof past the end posts ${uplift.toFixed(1)} kN pull at it, more than its ${capacity} kN — the engineer details this joint.`,
    )
}

/** A purlin that reaches further is bent harder over the end rafter than between two. */
function purlinItem({ past }: RoofEnds, { deck, rafterSpacing }: PergolaLayout): string[] {
  if (deck || past <= rafterSpacing / 2) return []
  return [
    `The purlins reach ${past} past the end rafters, more than half the ${rafterSpacing} between rafters: there they and the end rafters carry more than they are sized for — the engineer checks them.`,
  ]
}

export function roofEndItems(
  terms: NormalisedBrief,
  layout: PergolaLayout,
  footings: readonly PergolaFooting[],
): string[] {
  if (layout.framed || !isSheeted(terms)) return []
  const ends = roofEnds(terms, layout)
  return [...footingItem(ends, footings), ...jointItems(ends, layout), ...purlinItem(ends, layout)]
}
