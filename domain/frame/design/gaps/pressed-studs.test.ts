import { expect, test } from 'vitest'
import { usedUp } from '@/domain/frame/design/gaps/design-gap'
import { pressedStuds } from '@/domain/frame/design/gaps/pressed-studs'
import { steelHouse, timberHouse } from '@/tests/frames'

test.each([
  ['a steel stud', steelHouse(), 4],
  ['a timber one', timberHouse(), 12],
])('bracing that presses %s at its end too hard', (_, { panels, spec, bracing }, holds) => {
  const pressedBy = (holdDownKN: number) => {
    const elements = bracing.elements.slice(0, 1).map((element) => ({ ...element, holdDownKN }))
    return usedUp(pressedStuds({ panels, spec, bracing: { ...bracing, elements } }))
  }
  expect(pressedBy(holds)).toEqual([])
  expect(pressedBy(25)).toEqual([`${bracing.elements[0]?.panel} (25 kN)`])
})
