import { expect, test } from 'vitest'
import { topPlateUse } from '@/domain/frame/design/gaps/bent-plates'
import type { FramePart } from '@/domain/frame/records/frame-records'

const part = (label: string, role: string, x: number, w: number): FramePart => ({
  id: label,
  label,
  role,
  step: 1,
  group: 'frame',
  pos: [x, 0, 0],
  w,
  h: 45,
  d: 90,
  material: 'mgp10-90x45',
})
const studs = [0, 450, 900].map((x) => part(`Stud ${x}`, 'stud', x, 45))
const plate = part('Top plate', 'plate', 0, 945)
const between = { x: 22.5 + 225, P: 2000 }

// The plate lies flat: 0.8 × 0.8 × 17 MPa × 90 × 45² / 6 = 330,480 N·mm. It runs on over the middle stud, so that a load
// on one of its two bays bends it by 13/64 × 2000 N × 450.
const moment = 182_812.5
test.each<[string, Parameters<typeof topPlateUse>, number]>([
  ['a truss between two studs', [{ parts: [plate, ...studs], params: {} as never }, [between]], moment / 330_480],
  ['a doubled plate', [{ parts: [plate, plate, ...studs], params: {} as never }, [between]], moment / 660_960],
  [
    'two on the same bay',
    [{ parts: [plate, ...studs], params: {} as never }, [between, between]],
    (2 * moment) / 330_480,
  ],
  ['over a stud', [{ parts: [plate, ...studs], params: {} as never }, [{ x: 472.5, P: 9000 }]], 0],
  [
    'over a lintel',
    [{ parts: [plate, ...studs], params: { openings: [{ x: 100, w: 300, h: 600 }] } as never }, [between]],
    0,
  ],
])('how much of its top plate a wall uses: %s', (_, given, use) => {
  expect(topPlateUse(...given)).toBeCloseTo(use, 6)
})
