import { gapSentence } from '@/domain/frame/design/gaps/design-gap'
import type { DesignPass, OneOfMany } from '@/domain/frame/design/pass/design-pass'
import { groupBy } from '@/domain/shared/lists'
import { sum } from '@/domain/shared/numbers'
import { roundTo } from '@/domain/shared/rounding'

/**
 * Upper walls that stand on no wall below get beams, and these may need posts. The design warns of each by itself. Where
 * a house has several alike, the builder reads one sentence with a list in their place.
 */

interface ListOfAlike {
  kind: OneOfMany['kind']
  /** What the list is about, and the unit of its figures. Null when an assumption has the list already. */
  list: { matter: string; unit: string } | null
  /** It comes before other warnings, also when there is only one. */
  mayFall?: true
}

/** The gravest first. */
const LISTS: readonly ListOfAlike[] = [
  {
    kind: 'bare-wall',
    list: {
      matter:
        'Upper walls stand on no wall below, and nothing could be designed under them — walls go there, or the engineer designs beams',
      unit: ' mm',
    },
    mayFall: true,
  },
  {
    kind: 'weak-beam',
    list: {
      matter:
        'Beams under upper walls are too weak, even in the largest section tried — walls or posts go under them part-way, or the engineer designs them',
      unit: '%',
    },
    mayFall: true,
  },
  {
    kind: 'post',
    list: {
      matter:
        'Posts stand in rooms, because upper walls have no wall under them — a wall or a beam goes there instead, or the engineer designs each post and what it stands on',
      unit: ' kN',
    },
  },
  {
    kind: 'beam-on-bearer',
    list: {
      matter:
        'Beams under upper walls end on floor bearers, which are designed without them — the engineer confirms the bearers',
      unit: ' kN',
    },
  },
  {
    kind: 'deep-beam',
    list: {
      matter:
        'Beams under upper walls are deeper than the floor joists and show below the ceiling — they are boxed in, or the engineer designs flush steel beams',
      unit: ' mm',
    },
  },
  { kind: 'carried-wall', list: null },
]

/** The worst first. What several beams bring to one place adds up. */
const listed = (alike: readonly OneOfMany[], unit: string): string[] =>
  [...groupBy(alike, ({ about }) => about)]
    .map(([about, together]) => ({ about, total: sum(together.map(({ figure }) => figure)) }))
    .sort((one, other) => other.total - one.total)
    .map(({ about, total }) => `${about} (${roundTo(total, 1)}${unit})`)

export function joinAlike(pass: DesignPass): void {
  for (const { kind, list, mayFall } of LISTS) {
    const alike = pass.manyAlike.filter((warning) => warning.kind === kind)
    if (alike.length < (mayFall ? 1 : 2)) continue
    const sentences = alike.map(({ sentence }) => sentence)
    pass.warnings = pass.warnings.filter((warning) => !sentences.includes(warning))
    const warnings = mayFall ? pass.gravest.mayFall : pass.warnings
    if (alike.length === 1) {
      warnings.push(...sentences)
    } else if (list) {
      const members = listed(alike, list.unit)
      warnings.push(gapSentence({ matter: list.matter, members, isForBuilder: true }))
    }
  }
}
