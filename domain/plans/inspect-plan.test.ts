import { expect, test } from 'vitest'
import { inspectPlan, planInspectionSummary } from '@/domain/plans/inspect-plan'
import { normalisePlan } from '@/domain/plans/normalise-plan'
import { MAX_WALLS } from '@/domain/plans/plan-limits'
import type { PlanPlacement, PlanPoint, PlanWall } from '@/domain/plans/plan-record'
import { planSchema } from '@/domain/plans/plan-schema'
import { boxPlan, linePlan } from '@/tests/plans'

test('a closed room is measured on the basis that the plan names', () => {
  expect(inspectPlan(boxPlan())).toMatchObject({ ok: true, faces: 1, rooms: 1, totalAreaM2: 11.36, areaBasis: 'net' })
  expect(inspectPlan(boxPlan({ areaBasis: 'gross' }))).toMatchObject({ totalAreaM2: 12, areaBasis: 'gross' })
  expect(planInspectionSummary(inspectPlan(boxPlan()))).toEqual({
    rooms: 1,
    regions: 1,
    floor_area_m2: 11.36,
    area_basis: 'net',
  })
})

test('rooms are measured also where their walls have more pieces than a plan may hold', () => {
  const lines = Array.from({ length: 33 }, (_, index) => [
    [`h${index}`, [0, index * 3000, 96_000, index * 3000]],
    [`v${index}`, [index * 3000, 0, index * 3000, 96_000]],
  ]).flat()
  const inspection = inspectPlan(linePlan(Object.fromEntries(lines)))
  expect([inspection.faces, inspection.warnings]).toEqual([32 * 32, []])
  expect(planSchema(inspection.plan).ok).toBe(true)
  const again = inspectPlan(inspection.plan)
  expect([again.faces, again.plan]).toEqual([inspection.faces, inspection.plan])
})

test('a sound plan comes back as it is framed, with its nodes in the same order', () => {
  const plan = linePlan({ h: [0, 2000, 6000, 2000], v2: [4000, 0, 4000, 4000], v1: [1000, 0, 1000, 4000] })
  expect(inspectPlan(plan).plan).toMatchObject(normalisePlan(plan).plan)
})

test('what is no plan is refused with the first errors', () => {
  const plan = boxPlan()
  const thin = Array.from({ length: 20 }, () => ({ ...(plan.walls[0] as PlanWall), t: 5 }))
  const refused = inspectPlan({ ...plan, walls: thin })
  expect(refused).toMatchObject({ ok: false, plan: null, totalAreaM2: 0, migrated: [] })
  expect(refused.errors).toHaveLength(12)
  expect(refused.errors[0]).toMatch(/^walls\.0\.t: ./)
  expect(inspectPlan(null).errors[0]).not.toMatch(/^:/)
  const tooMany = Array.from({ length: MAX_WALLS + 1 }, (_, index) => ({
    ...(plan.walls[0] as PlanWall),
    id: `${index}`,
  }))
  expect(inspectPlan({ ...plan, walls: tooMany }).errors).toEqual([expect.stringMatching(/^walls: .*2000/)])
})

test('a plan with broken references is refused, with what its migration says', () => {
  const { version: _, ...first } = boxPlan({ areaBasis: 'gross' })
  const openings = [{ id: 'o', wall: 'gone', offset: 0, w: 820, h: 2040, sill: 0, kind: 'door' }]
  expect(inspectPlan({ ...first, openings })).toMatchObject({
    ok: false,
    areaBasis: 'gross',
    errors: ['openings.o.wall: no wall "gone"'],
    migrated: ['plan document v1 → v2'],
  })
})

test('a room with a corner left open has no area, and its ends are told', () => {
  const box = boxPlan({ placements: [{ id: 'bed', kind: 'equipment', p: [2000, 1500], rot: 0 }] })
  const nodes = [...box.nodes, { id: 'e', p: [0, 30] as PlanPoint }]
  const walls = box.walls.map((wall) => (wall.id === 'w4' ? { ...wall, b: 'e' } : wall))
  const open = inspectPlan({ ...box, nodes, walls })
  expect(open).toMatchObject({ ok: true, faces: 0, rooms: 0, totalAreaM2: 0, orphanPlacements: [] })
  expect(planInspectionSummary(open)).toMatchObject({
    unclosed_regions: ['gap 30mm near [0, 0]', 'gap 30mm near [0, 30]'],
    unclosed_hint: expect.stringContaining('UNMEASURABLE'),
  })
})

test('placements off the plan are told from those that only lack a service', () => {
  const placement = (id: string, x: number): PlanPlacement => ({
    id,
    kind: 'equipment',
    p: [x, 1500],
    rot: 0,
    needs: { gas: true },
  })
  const inspection = inspectPlan(boxPlan({ placements: [placement('in', 2000), placement('out', 9000)] }))
  expect(inspection.warnings).toHaveLength(3)
  expect(inspection.orphanPlacements).toEqual(['out'])
  expect(planInspectionSummary(inspection)).toMatchObject({ placements_off_plan: ['out'] })
})

test('ten repairs deserve a look, nine do not', () => {
  const inspection = inspectPlan(boxPlan())
  const repaired = (welded: number) =>
    planInspectionSummary({ ...inspection, repaired: { welded, splitAtCrossings: 0, splitAtTees: 0, dropped: 4 } })
  expect(repaired(6).repaired).toEqual({ welded: 6, split_at_crossings: 0, split_at_tees: 0, dropped: 4 })
  expect(repaired(5)).not.toHaveProperty('repaired')
  expect(repaired(5)).not.toHaveProperty('repair_hint')
})
