import { beamGaps } from '@/domain/frame/design/gaps/beams-and-lintels'
import { gapSentence, gapsAmong } from '@/domain/frame/design/gaps/design-gap'
import { tieDownGaps, WEAK_ANCHORS } from '@/domain/frame/design/gaps/held-down'
import { FOOTING_MATTERS, lostLoads } from '@/domain/frame/design/gaps/loads-on-footings'
import { makingGaps } from '@/domain/frame/design/gaps/made-otherwise'
import { MASONRY_ON_FOOTINGS, masonryGaps } from '@/domain/frame/design/gaps/masonry'
import { roofGaps } from '@/domain/frame/design/gaps/roof-on-walls'
import { studGaps } from '@/domain/frame/design/gaps/unchecked-studs'
import { bracingGaps } from '@/domain/frame/design/gaps/upright'
import type { DesignPass } from '@/domain/frame/design/pass/design-pass'
import { withWidthsInOnePlace } from '@/domain/frame/design/roof-loads/widths-in-one-place'

/**
 * What the design leaves out on the unsafe side, for the engineer who signs it: one warning a matter, with the members
 * that it is about. The searches stand in gaps/, by what a carpenter would call them. The bracing and tie-down schedule
 * prints these warnings in full, on every house; the floor framing plan has them as its last note, as far as there is
 * room.
 */

/** What may fall or break comes first, what is only made otherwise last. */
export function designGaps(design: DesignPass): string[] {
  const pass = withWidthsInOnePlace(design)
  return [
    ...bracingGaps(pass),
    ...roofGaps(pass),
    ...tieDownGaps(pass),
    ...studGaps(pass),
    ...beamGaps(pass),
    ...lostLoads(pass),
    ...masonryGaps(pass),
    ...makingGaps(pass),
  ]
    .filter(({ members }) => members.length > 0)
    .map(gapSentence)
}

const warningsAbout = (warnings: readonly string[], isMeant: (matter: string) => boolean): string[] =>
  gapsAmong(warnings)
    .filter(({ matter }) => isMeant(matter))
    .map(({ sentence }) => sentence)

export const designGapsIn = (warnings: readonly string[]): string[] => warningsAbout(warnings, () => true)

/** What the footings' engineer must know of. */
export const footingGapsIn = (warnings: readonly string[]): string[] =>
  warningsAbout(
    warnings,
    (matter) => FOOTING_MATTERS.has(matter) || MASONRY_ON_FOOTINGS.includes(matter) || matter === WEAK_ANCHORS,
  )
