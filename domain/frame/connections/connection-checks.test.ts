import { expect, test } from 'vitest'
import {
  battenRestraintCheck,
  crossing,
  jambScrewCheck,
  plateShearCheck,
  screwCombinedCheck,
  webCripplingCheck,
  webCripplingKN,
} from '@/domain/frame/connections/connection-checks'
import type { PlanPoint } from '@/domain/frame/records/frame-records'

test('a jack under the lintel leaves its screws only the uplift', () => {
  const onJack = jambScrewCheck({ reactionKN: 3, upliftKN: 1, jack: true, phiVbKN: 1.2 })
  expect(onJack).toMatchObject({ pairs: 2, demandKN: 1, capacityKN: 4.8, ok: true })
  expect(onJack.detail).toBe('R* 3 kN bears on the jack; the screws carry the 1 kN uplift — 2 pairs × 2 × 1.2 kN')
  const onScrews = jambScrewCheck({ reactionKN: 12, upliftKN: 1, jack: false, phiVbKN: 1.2 })
  expect(onScrews).toMatchObject({ pairs: 4, capacityKN: 9.6, ratio: 1.25, ok: false })
  expect(onScrews.detail).toContain('5 pairs needed of 4 the flange holds, 4 × 2 × 1.2 kN')
})

test('a thin web gives way over its support', () => {
  const section = { web: 89, flange: 41, lip: 12, t: 0.75 }
  const [end, interior] = [webCripplingKN(section, 495, 41), webCripplingKN(section, 495, 41, 'interior')]
  expect([end.RbKN, end.phiRbKN, interior.phiRbKN].map((kN) => kN.toFixed(2))).toEqual(['2.52', '2.15', '4.00'])
  const over = webCripplingCheck({ reactionKN: 3, section, fy: 495, bearing: 41 })
  expect([over.ok, over.detail]).toEqual([
    false,
    'web crippling: R* 3 kN vs φRb 2.15 kN on 41 bearing (end, C89 0.75 BMT) — fit a web stiffener / bearing stiffener at this end',
  ])
  const slender = webCripplingCheck({ reactionKN: 0.1, section: { ...section, web: 200 }, fy: 495, bearing: 41 })
  expect([slender.ok, slender.detail.endsWith("— outside the method's range")]).toEqual([false, true])
})

test.each([
  [0, 0, 4, Number.POSITIVE_INFINITY, false],
  [3, 7.5, 4, 10 / 7.5, false],
  [4, 10, 4, 1, true],
])('10 kN through %i fixings of 2.5 kN', (fixings, capacityKN, need, ratio, ok) => {
  const check = plateShearCheck({ shearKN: 10, fixings, perFixingKN: 2.5, what: 'bolts', basis: 'calc', clause: '' })
  expect(check).toMatchObject({ capacityKN, need, ratio, ok })
  expect(check.detail.endsWith(' — 4 needed')).toBe(!ok)
})

test('a batten holds its chord, and the ceiling on the same screw', () => {
  expect(battenRestraintCheck({ chordCompressionKN: 8, capacityKN: 1.5 })).toMatchObject({ demandKN: 0.2, ok: true })
  const pulled = battenRestraintCheck({ chordCompressionKN: -8, capacityKN: 1.5 })
  expect([pulled.demandKN, pulled.ok, pulled.detail.includes('2.5 % of -8 kN')]).toEqual([0, true, true])
  const both = screwCombinedCheck({ shearKN: 0.2, tensionKN: 0.3, phiVbKN: 1, phiNtKN: 0.6 })
  expect(both).toMatchObject({ demandKN: 0.36, capacityKN: 0.6, ratio: 0.7, ok: true })
  expect(both.detail).toBe('shear 0.2 / 1 + tension 0.3 / 0.6 = 70%')
})

test.each<[string, PlanPoint, PlanPoint, PlanPoint | null]>([
  ['in the middle', [5, -5], [5, 5], [5, 0]],
  ['at its end', [10, -5], [10, 5], [10, 0]],
  ['past its end', [11, -5], [11, 5], null],
  ['not, being parallel', [0, 5], [10, 5], null],
])('a line crosses another %s', (_, c, d, at) => {
  expect(crossing([0, 0], [10, 0], c, d)).toEqual(at)
})
