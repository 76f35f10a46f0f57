import type { DesignGap } from '@/domain/frame/design/gaps/design-gap'
import { hipsTooShort, trussesWithStubs } from '@/domain/frame/design/gaps/odd-trusses'
import type { DesignPass } from '@/domain/frame/design/pass/design-pass'
import { wholePoint } from '@/domain/plans/geometry'

/** Trusses that can't be made or set as they are laid out. */

/** Two trusses that end in one free corner each find the other to hang on, and neither holds the corner up. */
function trussesOnEachOther({ placements }: DesignPass): string[] {
  const byId = new Map(placements.map((truss) => [truss.id, truss]))
  return placements.flatMap((one) =>
    (one.carries ?? []).flatMap((id) => {
      const other = byId.get(id)
      if (!other?.carries?.includes(one.id) || one.id > id) return []
      const [alongX, alongY] = one.dir[0] === 0 ? [other, one] : [one, other]
      return [`${one.mark} and ${other.mark} at ${wholePoint([alongY.origin[0], alongX.origin[1]])}`]
    }),
  )
}

export const roofGaps = (pass: DesignPass): DesignGap[] => [
  {
    matter:
      'Trusses hang on each other, so nothing carries the corner where they meet — a wall, a beam or a post is added there',
    members: trussesOnEachOther(pass),
    isForBuilder: true,
  },
  {
    matter:
      'Hips are deeper than the roofs that they close, so their girders stand over the next roof, their jacks are too long, and trusses stand above the hip — a smaller hip setback is set, or the truss plant lays these roofs out',
    members: hipsTooShort(pass.roofBlocks, pass.placements),
  },
  {
    matter:
      "Trusses have a flat top chord shorter than it is deep, which can't be made — the truss plant lets the slopes beside it meet, or another truss spacing is set",
    members: trussesWithStubs(pass.trussTypes, pass.spec.sections),
  },
]
