import { openSides, underBraced } from '@/domain/frame/design/gaps/bracing-balance'
import { bracingPushes } from '@/domain/frame/design/gaps/bracing-pushes'
import { type DesignGap, usedUp } from '@/domain/frame/design/gaps/design-gap'
import { pressedLintels } from '@/domain/frame/design/gaps/pressed-lintels'
import { pressedStuds } from '@/domain/frame/design/gaps/pressed-studs'
import type { DesignPass } from '@/domain/frame/design/pass/design-pass'

/** What keeps the house upright when the wind pushes it sideways. */

/** The outline that the wind meets is measured on points, and only a roof covers those on the outer walls. */
const withoutRoof = ({ storeys, roofBlocks, bracing }: DesignPass): string[] =>
  roofBlocks.length > 0
    ? []
    : storeys.filter(({ index }) => bracing.directions.some(({ level }) => level === index)).map(({ name }) => name)

export function bracingGaps(pass: DesignPass): DesignGap[] {
  const pushes = bracingPushes(pass)
  return [
    {
      matter:
        'No bracing stands in these outer walls or near enough to them, so the wind would twist the house — bracing walls are added there, or the engineer designs the ceiling to carry the wind to the others',
      members: openSides(pass),
    },
    {
      matter:
        'Bracing is designed for the pressure on the largest roof, but gables and the upright sides of skillions are pushed harder, by more than it holds — bracing walls are added, or the engineer designs them',
      members: usedUp(underBraced(pass)),
    },
    {
      matter:
        'Without a roof, the wind is taken on an outline that ends short of the outer walls, so the bracing is designed for too little of it — the engineer checks the bracing of each storey',
      members: withoutRoof(pass),
    },
    {
      matter:
        'Studs and lintels are checked without the push of the bracing on their storey and above, and those under its ends look too weak for that and the wind on the wall at once — the engineer sizes them',
      members: usedUp([...pressedStuds(pass, pushes), ...pressedLintels(pass, pushes)]),
    },
  ]
}
