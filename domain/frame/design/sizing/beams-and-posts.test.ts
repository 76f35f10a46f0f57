import { describe, expect, test } from 'vitest'
import { designHouseFrame } from '@/domain/frame/design/design-house-frame'
import { startPass } from '@/domain/frame/design/pass/start-pass'
import { storeyStage } from '@/domain/frame/design/pass/storeys'
import { beamAndPostStage } from '@/domain/frame/design/sizing/beams-and-posts'
import type { PlanPoint } from '@/domain/frame/records/frame-records'
import type { FloorPlan, PlanBeam, PlanPost } from '@/domain/plans/plan-record'
import { linePlan } from '@/tests/plans'

const WALLS = {
  N: [0, 0, 8000, 0],
  E: [8000, 0, 8000, 6000],
  S: [8000, 6000, 0, 6000],
  W: [0, 6000, 0, 0],
} satisfies Parameters<typeof linePlan>[0]
const house = (beams: PlanBeam[], posts: PlanPost[] = []): FloorPlan =>
  linePlan(WALLS, { level: { name: '', ffl: 0, ceilingH: 2400 }, structure: { beams, posts } })

/** A beam north of the house that carries 2000 of roof, on posts at these places. */
function verandah(posts: PlanPoint[], { length = 6000, ...beam }: Partial<PlanBeam> & { length?: number } = {}) {
  const plan = house(
    [{ id: 'V', a: [1000, -2000], b: [1000 + length, -2000], role: 'verandah', ...beam }],
    posts.map((p, index) => ({ id: `P${index}`, p: [1000 + p[0], p[1] - 2000], role: 'verandah' })),
  )
  const pass = startPass([plan], { material: 'timber' }, new Map(), null)
  storeyStage(pass)
  for (const { fp } of pass.storeys) fp.plateLevel = 2440
  pass.rlw.set('0/beam:V', 2000)
  beamAndPostStage(pass)
  return pass
}

describe('a drawn beam', () => {
  test('runs over its posts and brings each half the spans beside it', () => {
    const { checks, postLoads, posts } = verandah([[0, 0], [3000, 100], [6000, 0]]) // biome-ignore format: a row
    expect(checks[0]).toMatchObject({ id: 'beam:0/V', section: 'mgp10-190x45', span: 3000, status: 'pass' })
    expect(checks[0]?.subject).toBe('Verandah beam V — 2 spans, longest 3000 (2000 roof load width)')
    // g 0.8 and q 0.84 kN/m: 6 m² of roof are walked on at 0.42 kPa
    expect(postLoads.map(({ kN }) => kN)).toEqual([2.5, 4.9, 2.5])
    expect(posts[1]).toMatchObject({ id: 'post:0:P1', section: 'f7-90x90', length: 2440 - 190 })
  })

  test.each<[string, PlanPoint[], number[]]>([
    ['100 past the end: it carries', [[-100, 0]], [4]], // biome-ignore format: a row
    ['200 off the line: it carries nothing', [[0, 200]], [0]], // biome-ignore format: a row
  ])('a post %s', (_, at, loads) => {
    const { postLoads, warnings } = verandah(at)
    expect(postLoads.map(({ kN }) => kN)).toEqual(loads)
    expect(warnings).toEqual(loads[0] ? [] : ['post P0 stands under nothing — no beam runs over it.'])
  })

  test('keeps the section that a person chose, and names the one that passes', () => {
    const [check] = verandah([], { section: 'mgp10-190x45' }).checks
    expect(check).toMatchObject({ status: 'fail', section: 'mgp10-190x45', suggestion: expect.stringMatching(/^LVL/) })
    expect(check?.detail).toMatch(/^Pinned on the plan\. Indicative/)
    const unknown = verandah([], { section: 'Oak', label: 'Old beam' })
    expect([unknown.warnings, unknown.beams]).toEqual([["Old beam: unknown section 'Oak'."], []])
  })

  test('that carries nothing is said and not checked', () => {
    const design = designHouseFrame(house([{ id: 'X', a: [1000, -3000], b: [3000, -3000], role: 'roof' }]), {
      material: 'timber',
    })
    expect(design.checks[0]).toMatchObject({ id: 'beam:0/X', status: 'unchecked', ratio: null })
    expect(design.warnings).toContain('Roof beam X carries nothing — no truss or joist bears on it.')
  })

  test('that ends on a wall loads its footing there', () => {
    const pass = verandah([], { a: [0, 3000], b: [8000, 3000], role: 'roof' })
    expect(pass.transfers).toEqual([
      { key: '0/W', at: [0, 3000], kN: 5.2, label: 'Roof beam V on W' },
      { key: '0/E', at: [8000, 3000], kN: 5.2, label: 'Roof beam V on E' },
    ])
    expect(pass.strayLoads).toEqual([])
  })

  test.each<[string, Partial<PlanBeam>]>([
    ['in the middle of a room', { a: [0, 3000], b: [5000, 3000], role: 'roof', label: 'V' }],
    ['past the last stump', { a: [0, 3000], b: [5000, 3000], role: 'floor-bearer', label: 'V' }],
  ])('whose end hangs %s brings that load to no footing', (_, beam) => {
    expect(verandah([[-1000, 5000]], beam).strayLoads).toEqual(['V'])
  })
})

test('posts above each other bring their loads down to the lowest', () => {
  const plans = [0, 1, 2].map((index) => {
    const plan = house(
      [{ id: 'V', a: [1000, -2000], b: [7000, -2000], role: 'verandah' }],
      [1000, 7000].map((x) => ({ id: `P${x}`, p: [x, -2000], role: 'verandah' })),
    )
    return { ...plan, level: { ...plan.level, storey: index } }
  })
  const pass = startPass(plans, { material: 'timber' }, new Map(), null)
  storeyStage(pass)
  pass.rlw.set('1/beam:V', 2000)
  pass.rlw.set('2/beam:V', 2000)
  beamAndPostStage(pass)
  // 0.8 and 0.54 kN/m over 3 m: 12 m² of roof are walked on at 0.27 kPa
  const onFirst = pass.transfers.filter(({ key }) => key === '0/post:P1000')
  expect(onFirst.map(({ kN, label }) => [kN, label])).toEqual([
    [4, 'L1.Post P1000 on post:P1000'],
    [4, 'L2.Post P1000 on post:P1000'],
  ])
})

test('each wall carries its half of the trusses, with the eaves', () => {
  const { checks } = designHouseFrame(house([]), { material: 'timber' })
  expect(checks.find(({ id }) => id === 'stud:0/N')?.subject).toMatch(
    /^Studs — N \(external, 34\d\d roof load width\)$/,
  )
  expect(checks.find(({ id }) => id === 'stud:0/W')?.subject).toBe('Studs — W (external)')
})
