import { expect, test } from 'vitest'
import { designHouseFrame } from '@/domain/frame/design/design-house-frame'
import type { FrameSpec } from '@/domain/frame/records/house-frame-design'
import type { PlanOpening } from '@/domain/plans/plan-record'
import { linePlan } from '@/tests/plans'

/** The offset and the width of an opening in the north wall. */
type Opening = [offset: number, w: number]

/** 10 m by 8 m under tiles. The trusses stand on the north and the south wall. */
function storey(index: number, openings: Opening[]) {
  const windows = openings.map(
    ([offset, w]): PlanOpening => ({ id: `o${offset}`, wall: 'N', offset, w, h: 1200, sill: 900, kind: 'window' }),
  )
  return linePlan(
    { N: [0, 0, 5500, 0], N2: [5500, 0, 10_000, 0], E: [10_000, 0, 10_000, 8000], S: [10_000, 8000, 0, 8000], W: [0, 8000, 0, 0], M: [0, 4000, 10_000, 4000] }, // biome-ignore format: a row
    { level: { name: '', ffl: 0, ceilingH: 2400, storey: index }, openings: windows },
  )
}

const wide: Opening = [1000, 3000]

/** What the engineer reads of the house. */
const engineersList = (material: FrameSpec['material'], upper: Opening[], lower: Opening[]): string[] =>
  designHouseFrame([storey(0, lower), storey(1, upper)], {
    material,
    site: { windClass: 'N2' },
    roof: { cladding: 'tile', ridge: 'x' },
  }).assumptions

test.each<[string, FrameSpec['material'], Opening[], Opening[], string[]]>([
  ['on those of a lower one', 'timber', [wide], [wide], []],
  ['on a lintel and a stud that hold it', 'timber', [[1000, 900]], [[1500, 900]], []],
  ['on a lintel', 'timber', [wide], [[3200, 1800]], ['G.N opening 1 (131%)']],
  ['on a single stud', 'steel', [[1100, 3600]], [], ['G.N at 4800 (132%)', 'G.N at 1200 (119%)']],
])('where the studs beside an upper window stand: %s', (_, material, upper, lower, tooWeak) => {
  const weak = engineersList(material, upper, lower).flatMap(
    (text) => text.match(/[^,:]*\(\d+% beside an upper opening\)/g) ?? [],
  )
  expect(weak.map((member) => member.trim().replace(' beside an upper opening', ''))).toEqual(tooWeak)
})

// 1.5 m of tiles press 10 kN on each side of the wide window. In the middle of the 450 mm between two studs, with 3 kN
// from the wall and 2.6 kN from a joist beside it, that bends the plates by 1.1 kNm, and they hold 0.66.
test('between two studs, they bend the top plates too far', () => {
  const bent = expect.stringMatching(/No check sizes top plates, .*: G\.N \(168%\), /)
  expect(engineersList('timber', [[1200, 3000]], [])).toContainEqual(bent)
})
