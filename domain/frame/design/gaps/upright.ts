import { openSides, underBraced } from '@/domain/frame/design/gaps/bracing-balance'
import { type DesignGap, usedUp } from '@/domain/frame/design/gaps/design-gap'
import type { DesignPass } from '@/domain/frame/design/pass/design-pass'

/** What keeps the house upright when the wind pushes it sideways. */

/** The outline that the wind meets is measured on points, and only a roof covers those on the outer walls. */
const withoutRoof = ({ storeys, roofBlocks, bracing }: DesignPass): string[] =>
  roofBlocks.length > 0
    ? []
    : storeys.filter(({ index }) => bracing.directions.some(({ level }) => level === index)).map(({ name }) => name)

const SPREAD =
  'Bracing should be spread evenly, and the nearest stands far from these outer walls — a bracing wall goes there'

export function bracingGaps(pass: DesignPass): DesignGap[] {
  const { twisted, far, near } = openSides(pass)
  return [
    {
      matter:
        'No bracing stands in these outer walls or near enough to them, so the wind would twist the house — bracing walls go there, or the engineer holds it another way',
      members: twisted,
      isForBuilder: true,
    },
    {
      matter:
        'The wind pushes gables and the upright sides of skillions harder than the bracing is designed for, and than it holds — bracing walls are added, or the engineer designs them',
      members: usedUp(underBraced(pass)),
      isForBuilder: true,
    },
    {
      matter:
        'Without a roof, the wind is taken on an outline that ends short of the outer walls, so the bracing is designed for too little of it — the engineer checks the bracing of each storey',
      members: withoutRoof(pass),
    },
    // Where the wind twists the house, the builder adds bracing there first.
    { matter: SPREAD, members: twisted.length > 0 ? [] : far, isForBuilder: true },
    { matter: SPREAD, members: twisted.length > 0 ? [...far, ...near] : near },
  ]
}
