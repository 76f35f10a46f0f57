import { expect, test } from 'vitest'
import { usedUp } from '@/domain/frame/design/gaps/design-gap'
import { pressedStuds } from '@/domain/frame/design/gaps/pressed-studs'
import type { BracingElement } from '@/domain/frame/house-frame-design'
import { steelHouse, timberHouse } from '@/tests/frames'

test('a strap brace that presses the stud at its end too hard', () => {
  const { panels, spec, bracing } = steelHouse()
  const [first] = bracing.elements as [BracingElement]
  const pressedBy = (holdDownKN: number, house = { panels, spec }) =>
    usedUp(pressedStuds({ ...house, bracing: { ...bracing, elements: [{ ...first, holdDownKN }] } }))
  expect(pressedBy(4)).toEqual([])
  expect(pressedBy(25)).toEqual([`${first.panel} (25 kN)`])
  expect(pressedBy(25, timberHouse())).toEqual([])
})
