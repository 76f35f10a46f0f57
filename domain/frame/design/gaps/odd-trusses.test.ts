import { expect, test } from 'vitest'
import { designHouseFrame } from '@/domain/frame/design/design-house-frame'
import { machineMembers } from '@/domain/frame/production/machine-members'
import type { PlanPoint } from '@/domain/frame/records/frame-records'
import type { FrameSpec } from '@/domain/frame/records/house-frame-design'
import type { FloorPlan } from '@/domain/plans/plan-record'

const houseOf = (corners: PlanPoint[], material: FrameSpec['material'] = 'timber') => {
  const plan: FloorPlan = {
    level: { name: '', ffl: 0, ceilingH: 2400 },
    nodes: corners.map((p, index) => ({ id: `n${index}`, p })),
    walls: corners.map((_, index) => {
      const b = `n${(index + 1) % corners.length}`
      return { id: `w${index}`, a: `n${index}`, b, t: 90, type: 'stud' }
    }),
  }
  const roof = { kind: 'hip-truss', pitchDeg: 22.5, overhang: 600, spacing: 900, cladding: 'sheet' } as const
  return designHouseFrame(plan, { material, roof })
}
const plain = (x: number, y: number): PlanPoint[] => [
  [0, 0],
  [x, 0],
  [x, y],
  [0, y],
]
const withWing = (deep: number): PlanPoint[] => [
  [0, 0],
  [12000, 0],
  [12000, 8000],
  [7600, 8000],
  [7600, 8000 + deep],
  [0, 8000 + deep],
]

test.each<[string, PlanPoint[], string[]]>([
  ['a hip that passes by the end of a jack', plain(12000, 8000), ['stub']],
  ['a hip that leaves a whole chord', plain(12000, 7200), []],
  ['a wing shorter than its hip', withWing(1600), ['hip', 'stub']],
])('the design names the trusses that nobody can make: %s', (_, corners, expected) => {
  const { assumptions } = houseOf(corners)
  const found = [
    ...(assumptions.some((text) => text.includes('Hips are deeper')) ? ['hip'] : []),
    ...(assumptions.some((text) => text.includes('shorter than it is deep')) ? ['stub'] : []),
  ]
  expect(found).toEqual(expected)
})

test('the shortest chord has its punches on it', () => {
  const members = machineMembers(houseOf(withWing(1600), 'steel'))
  const chords = members.filter(({ name, length }) => name.includes('-T') && length < 40)
  expect(chords.length).toBeGreaterThan(0)
  for (const { length, ops } of members) expect(ops.filter(({ at }) => at < 0 || at > length)).toEqual([])
})
