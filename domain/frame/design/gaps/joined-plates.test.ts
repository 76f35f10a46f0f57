import { expect, test } from 'vitest'
import { designHouseFrame } from '@/domain/frame/design/design-house-frame'
import { handedOver, joinedPlates, type LiftedPlate } from '@/domain/frame/design/gaps/joined-plates'
import type { PointLoad } from '@/domain/frame/design/roof-loads/moments'
import type { FramePanel } from '@/domain/frame/records/frame-records'
import type { FrameSpec } from '@/domain/frame/records/house-frame-design'
import type { PlanOpening } from '@/domain/plans/plan-record'
import { linePlan } from '@/tests/plans'

const NAILS = 2250
const [near, far, loose] = [1 / 100 ** 2, 1 / 200 ** 2, 0]

// A plate that runs on past its last anchor gives way by the pull times the square of how far. With 100 mm on one side
// of the joint and 200 on the other, four fifths of the pull bend one plate as far as a fifth bends the other.
test.each<[string, [pull: number, hold: number], [pull: number, hold: number], number]>([
  ['both pull alike', [4000, near], [4000, near], 0],
  ['only one pulls', [4000, near], [0, near], 2000],
  ['harder than the nails carry', [9000, near], [0, near], NAILS],
  ['the other way', [0, near], [9000, near], -NAILS],
  ['one is held nearer to the joint', [2500, near], [2500, far], -1500],
  ['no room for an anchor beside a doorway', [2000, loose], [1000, near], 2000],
])('what one plate hands to the next: %s', (_, [pull, hold], [otherPull, otherHold], handed) => {
  expect(handedOver({ pull, hold }, { pull: otherPull, hold: otherHold }, NAILS)).toBeCloseTo(handed, 6)
})

test('a truss beside the end stud bends its own plate less, and the next one no more than that', () => {
  const plate = (pulls: PointLoad[]): LiftedPlate => {
    const panel = { length: 3000, height: 2440, params: { member: 'mgp10-90x45' } } as FramePanel
    return { panel, anchors: [150, 2850], left: new Map(), pulls }
  }
  const one = plate([{ x: 2975, P: 0 }])
  const next = plate([
    { x: 25, P: 0 },
    { x: 70, P: 6000 },
  ])
  const joint = [
    { panel: one.panel, end: 3000 },
    { panel: next.panel, end: 0 },
  ] as const
  const bending = joinedPlates([one, next], [joint]).map(({ pulls }) =>
    pulls.reduce((moment, { x, P }) => moment + P * (x < 150 ? 150 - x : x - 2850), 0),
  )
  // Of 6000 N, 80 mm past its anchor, the nails hand 2250 N to the other end stud, 125 mm past its own.
  expect(bending).toEqual([281_250, 300_000])
})

const door: PlanOpening = { id: 'o1', wall: 'N', offset: 3000, w: 1800, h: 2100, sill: 0, kind: 'door' }
const window: PlanOpening = { id: 'o1', wall: 'N', offset: 2000, w: 1800, h: 1200, sill: 900, kind: 'window' }

type Size = [width: number, depth: number]

// A plate holds 0.8 × 17 MPa × 90 × 45² / 6 = 413,100 N·mm.
test.each<[string, Size, NonNullable<FrameSpec['site']>['windClass'], PlanOpening[], string | null]>([
  // The nails bring 2250 N of the jamb to the next panel, whose end stud has 2726 N, 127.5 mm past its anchor.
  ['a doorway ends at the joint', [12_000, 9000], 'N3', [door], 'N-2 (154%)'],
  // The jamb has 9606 N, 67.5 mm past the anchor. Five nails hand 2250 N to the next panel.
  ['a window ends at the joint', [7000, 9000], 'C1', [window], 'N-1 (120%)'],
  // Half of it stands on either panel.
  ['a truss stands over the joint', [10_000, 9000], 'N4', [window], null],
  // The longest panel gets the bracing, and so the hold-downs.
  ['panels differ by a millimetre', [13_420, 8000], 'N3', [], null],
  ['a hold-down stands 10 mm beside an anchor', [5000, 7000], 'N3', [{ ...window, offset: 1000 }], null],
])('bottom plates in the wind where %s', (_, [width, depth], windClass, openings, tooWeak) => {
  const plan = linePlan(
    { N: [0, 0, width, 0], E: [width, 0, width, depth], S: [width, depth, 0, depth], W: [0, depth, 0, 0] },
    { level: { name: '', ffl: 0, ceilingH: 2400 }, openings },
  )
  const { assumptions } = designHouseFrame(plan, {
    material: 'timber',
    site: { windClass },
    roof: { cladding: 'sheet', ridge: 'x' },
  })
  const said = assumptions.find((text) => text.includes('No check sizes bottom plates'))
  expect(said?.split(': ').at(-1) ?? null).toBe(tooWeak && `${tooWeak}.`)
})
