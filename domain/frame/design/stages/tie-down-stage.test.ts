import { expect, test } from 'vitest'
import { designHouseFrame } from '@/domain/frame/design/design-house-frame'
import type { Connector } from '@/domain/frame/records/frame-settings'
import type { FrameSpec } from '@/domain/frame/records/house-frame-design'
import type { PlanLevel, PlanOpening } from '@/domain/plans/plan-record'
import { linePlan } from '@/tests/plans'

const tied = (spec: Partial<FrameSpec>, level: Partial<PlanLevel> = {}, openings: PlanOpening[] = []) => {
  const plan = linePlan(
    { N: [0, 0, 12000, 0], E: [12000, 0, 12000, 8000], S: [12000, 8000, 0, 8000], W: [0, 8000, 0, 0] },
    { level: { name: '', ffl: 0, ceilingH: 2400, ...level }, openings },
  )
  const { checks, assumptions, tieDown } = designHouseFrame(plan, { material: 'timber', ...spec })
  const statement = assumptions.find((text) => text.startsWith('Tie-down: '))
  return { tieDown, statement, checks: checks.filter(({ application }) => application === 'tie-down') }
}

const connector = (key: string, capacityKN: number): Connector => ({
  key,
  label: `${key} ${capacityKN}`,
  use: 'truss',
  family: 'any',
  capacityKN,
  cyclonic: true,
  source: '',
  verified: true,
})

test('each truss type is tied, and how near the tie is to its limit', () => {
  const { checks, tieDown } = tied({ site: { windClass: 'N3' } })
  const [tie] = tieDown.trussTies
  expect(tie?.connector).toBe('framing-anchor-pair')
  expect(checks).toHaveLength(1)
  expect(checks[0]).toMatchObject({ id: 'tie:T1', section: 'framing-anchor-pair', status: 'pass', ratio: (tie?.upliftKN ?? 0) / 6 }) // biome-ignore format: a row
  expect(checks[0]?.detail).toBe(
    `Indicative — ${tie?.upliftKN} kN uplift per heel (net 1.3 kPa = qu 1.5·(0.9 + 0.2) − 0.9·G). Framing anchors, one each face (6 kN, generic unless entered).`,
  )
})

test('of connectors entered twice the check reads the first', () => {
  const connectors = [connector('own', 20), connector('own', 40)]
  const { checks, tieDown } = tied({ site: { windClass: 'N3' }, tieDown: { connectors, truss: 'own' } })
  expect(checks[0]?.ratio).toBe((tieDown.trussTies[0]?.upliftKN ?? 0) / 20)
})

test('girders hand their uplift on to what the house stands on', () => {
  const hip = { site: { windClass: 'C3' as const }, roof: { kind: 'hip-truss' as const } }
  const onSlab = tied(hip)
  const girder = onSlab.checks.find(({ id }) => id.startsWith('girder-tie:'))
  expect([girder?.status, girder?.subject]).toEqual(['unchecked', 'Girder TG1 (R1) — uplift down to the slab'])
  expect(onSlab.statement).toContain('bottom plates to the slab at')
  const raised = tied(hip, { subfloor: 'posts-and-bearers' })
  expect(raised.checks.find(({ id }) => id.startsWith('girder-tie:'))?.subject).toMatch(/footings$/)
  expect(raised.statement).toContain('bottom plates to the floor frame (bearers and joists)')
})

test('without a roof the plates are still anchored', () => {
  const { tieDown, checks, statement } = tied({ roof: null })
  expect([tieDown.trussTies, checks, tieDown.anchors.length > 0, statement !== undefined]).toEqual([[], [], true, true])
})

test.each<[string, [offset: number, width: number] | null, Partial<FrameSpec>, string, number[]]>([
  ['evenly in a mild wind', null, { site: { windClass: 'N2' } }, 'anchor-m10', [150, 1083, 2015, 2948, 3880]],
  [
    'beside its studs where it would bend',
    null,
    { site: { windClass: 'N3' } },
    'anchor-m10',
    [150, 840, 1740, 2640, 3260, 3880],
  ],
  [
    'with stronger anchors beside a wide door',
    [1000, 2700],
    { site: { windClass: 'N3' } },
    'rod-m12',
    [150, 945, 3845, 3880],
  ],
  [
    'with the anchors that a person chose',
    [1000, 2700],
    { site: { windClass: 'N3' }, tieDown: { anchor: 'anchor-m10' } },
    'anchor-m10',
    [150, 945, 3845, 3880],
  ],
  [
    'by one anchor where two studs would have theirs in the same place',
    [800, 2100],
    { site: { windClass: 'N4' } },
    'rod-m12',
    [150, 745, 3090, 3540, 3880],
  ],
])('a bottom plate is held %s', (_, door, spec, connector, positions) => {
  const openings = door
    ? [{ id: 'd', wall: 'N', offset: door[0], w: door[1], h: 2100, sill: 0, kind: 'door' as const }]
    : []
  const [first] = tied(spec, {}, openings).tieDown.anchors
  expect([first?.connector, first?.positions]).toEqual([connector, positions])
})

test.each([
  ['', 1200, [], ['plate-bolt-m12', 'plate-strap', 'plate-nails']],
  [', also a short one between two trusses', 800, [735], ['plate-strap', 'plate-bolt-m12']],
])('what hangs over a wide door at the end of a panel, the next one holds too%s', (_, offset, joints, expected) => {
  const door = { id: 'd', wall: 'N', offset, w: 2700, h: 2100, sill: 0, kind: 'door' as const }
  const spec = { site: { windClass: 'N2' as const }, overrides: { walls: { N: { joints } } } }
  const { anchors } = tied(spec, { subfloor: 'posts-and-bearers' }, [door]).tieDown
  expect(anchors.filter(({ wallId }) => wallId === 'N').map(({ connector: key }) => key)).toEqual(expected)
})

test('anchors closer than anybody can set them are refused, and a spacing of nothing is none', () => {
  const anchored = (anchorMaxSpacing: number) => tied({ tieDown: { anchorMaxSpacing } }).tieDown.anchors[0]?.spacing
  expect(() => anchored(0.001)).toThrow("Bottom-plate anchors can't stand at 0.001mm centres")
  expect([anchored(0), anchored(150)]).toEqual([1200, 150])
})
