import type { DesignGap } from '@/domain/frame/design/gaps/design-gap'
import type { DesignPass } from '@/domain/frame/design/pass/design-pass'
import { floorsOnMasonry, storeysUnder } from '@/domain/frame/design/result/masonry-storeys'
import { heelsPastWalls } from '@/domain/frame/design/roof/heels-past-walls'
import { nearestWall } from '@/domain/frame/design/sizing/floor-framing'
import { standsOn, wallsOf } from '@/domain/frame/design/sizing/stacked-loads'
import { isStandingWall } from '@/domain/frame/design/walls/wall-geometry'
import { frameKey } from '@/domain/frame/records/frame-key'
import { isOldWall } from '@/domain/plans/building-readers'
import { add, scale } from '@/domain/plans/geometry'
import { groupBy } from '@/domain/shared/lists'

/** The places where a frame meets walls that nobody frames: of blocks, or of the house that was there. */

const MASONRY_OVER_FRAME =
  'Storeys without stud walls are left out, so the frame under them and the footings are designed as if they were not there — the engineer designs these for them'
const WALLS_ON_JOISTS =
  'Walls of frames stand on no wall of the masonry storey under them, so the joists there are too weak and the loads on the footings lack what these walls carry — walls or beams are added under them, or the engineer designs the floor for them'
const HEELS_PAST_WALLS =
  'Trusses end outside of walls that stand back from those in line with them, so the studs, the lintels and the ties there are designed without the roof — the outer faces are drawn flush, or the engineer designs these walls for it'

/** The matters of which the footings' engineer must know. */
export const MASONRY_ON_FOOTINGS = [MASONRY_OVER_FRAME, WALLS_ON_JOISTS]

/** Storeys that are skipped, but not empty sheets. */
function skippedStoreys({ plans, storeys }: DesignPass): { index: number; name: string }[] {
  const framed = new Set(storeys.map(({ index }) => index))
  return plans.flatMap(({ level, walls }, index) =>
    framed.has(index) || !walls.some(isStandingWall)
      ? []
      : [{ index, name: level.name || (index === 0 ? 'Ground' : `Level ${index}`) }],
  )
}

const trusses = (count: number): string => `${count} truss${count === 1 ? '' : 'es'}`

/** The walls beside which trusses stand, by how much and how many. */
function wallsUnderHeels(pass: DesignPass): string[] {
  const walls = groupBy(
    heelsPastWalls(pass),
    ({ storey, wallId }) => `${storey.prefix}${wallId.replace(/^beam:/, 'beam ')}`,
  )
  return [...walls]
    .sort(([, one], [, other]) => other.length - one.length)
    .map(([name, heels]) => {
      const past = Math.round(Math.min(...heels.map((heel) => heel.past)))
      return `${name} (${trusses(heels.length)}, ${past} mm past it)`
    })
}

/** The walls of the frame's lowest storey that bring roof or floor onto joists, which can carry a partition at most. */
function wallsOnJoists(pass: DesignPass): string[] {
  const [storey] = pass.storeys
  const below = storeysUnder(pass).at(-1)
  if (!storey || !below) return []
  const walls = wallsOf(below)
  return wallsOf(storey)
    .filter(({ wallId }) => [pass.rlw, pass.flw].some((widths) => widths.get(frameKey(storey.index, wallId))))
    .filter(({ seg }) => !walls.some((lower) => standsOn(seg, lower.seg)))
    .map(({ wallId }) => `${storey.prefix}${wallId}`)
}

const UNDER_HEEL = 150

/** Roofs that stand on old walls alone. */
function roofsOverOldHouse({ placements, trussTypes, storeys }: DesignPass): string[] {
  const spans = new Map(trussTypes.map(({ mark, span }) => [mark, span]))
  const old = new Set(storeys.flatMap(({ plan }) => plan.walls.filter(isOldWall).map(({ id }) => id)))
  if (old.size === 0) return []
  return [...groupBy(placements, ({ block }) => block)].flatMap(([block, placed]) => {
    const under = placed.flatMap(({ origin, dir, level, mark }) => {
      const storey = storeys.find(({ index }) => index === level)
      const heels = [origin, add(origin, scale(dir, spans.get(mark) ?? 0))]
      return storey ? heels.flatMap((heel) => nearestWall(storey, heel, UNDER_HEEL) ?? []) : []
    })
    const isOverOld = under.length > 0 && under.every((wallId) => old.has(wallId))
    return isOverOld ? [`${block} (${trusses(placed.length)})`] : []
  })
}

export function masonryGaps(pass: DesignPass): DesignGap[] {
  const lowest = pass.storeys[0]?.index ?? 0
  const skipped = skippedStoreys(pass)
  const namesOf = (storeys: typeof skipped) => storeys.map(({ name }) => name)
  return [
    { matter: MASONRY_OVER_FRAME, members: namesOf(skipped.filter(({ index }) => index > lowest)) },
    { matter: WALLS_ON_JOISTS, members: wallsOnJoists(pass), isForBuilder: true },
    {
      matter: HEELS_PAST_WALLS,
      members: wallsUnderHeels(pass),
      isForBuilder: true,
    },
    {
      matter:
        'The joists over storeys without stud walls do not reach from wall to wall — a wall or a bearer is added there, or the engineer sizes them',
      members: floorsOnMasonry(pass).flatMap(({ faults }) => faults),
      isForBuilder: true,
    },
    {
      matter:
        'Storeys without stud walls are not framed, so their beams, posts and lintels are in no list, and no check covers the joists on them — the engineer designs these, and how the storey above is fixed to the masonry',
      members: namesOf(skipped.filter(({ index }) => index < lowest)),
    },
    {
      matter:
        'Trusses are laid out and listed over the old house too, where no new wall carries them — these roofs are taken out if the old one stays',
      members: roofsOverOldHouse(pass),
      isForBuilder: true,
    },
  ]
}
