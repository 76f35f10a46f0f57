import { bentPlates } from '@/domain/frame/design/gaps/bent-plates'
import { type DesignGap, usedUp } from '@/domain/frame/design/gaps/design-gap'
import { weakUnderGirders } from '@/domain/frame/design/gaps/girder-heels'
import { hipsTooShort, trussesWithStubs } from '@/domain/frame/design/gaps/odd-trusses'
import { weakOwnTrusses } from '@/domain/frame/design/gaps/own-trusses'
import { weakUnderJambs } from '@/domain/frame/design/gaps/under-jambs'
import type { DesignPass } from '@/domain/frame/design/pass/design-pass'
import { wholePoint } from '@/domain/plans/geometry'

/** The trusses themselves, and what they stand on. */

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
  },
  {
    matter:
      'Girder trusses stand on walls where no studs are strong enough for them — a pack of studs goes under each of these heels, and the engineer sizes it',
    members: usedUp(weakUnderGirders(pass)),
  },
  {
    matter:
      'Lower walls are checked for an even load, but the studs beside upper openings and the joists beside stairs press on single places of them, which look too weak — more studs go there, and the engineer sizes the lintels',
    members: usedUp(weakUnderJambs(pass)),
  },
  {
    matter:
      'No truss plant designs the trusses that the firm makes itself, and these look too weak for the roof on them or for the wind that lifts it — the engineer designs them',
    members: usedUp(weakOwnTrusses(pass)),
  },
  {
    matter:
      'No check sizes top plates, and these look too weak for the trusses or joists that stand between their studs — the trusses and joists go over studs, or the engineer sizes the plates',
    // Of steel plates the design states it.
    members: pass.spec.material === 'steel' ? [] : usedUp(bentPlates(pass)),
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
