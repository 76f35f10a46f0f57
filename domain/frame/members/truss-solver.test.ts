import { expect, test } from 'vitest'
import { trussGeometry } from '@/domain/frame/design/roof/truss-geometry'
import { solve } from '@/domain/frame/members/linear-solve'
import { solveTruss, type TrussShape } from '@/domain/frame/members/truss-solver'
import type { TrussMember } from '@/domain/frame/records/frame-records'
import { FRAME_SECTIONS, sectionByKey } from '@/domain/joinery/frame-sections'

const CHORD = 'mgp10-90x35'
const sectionOf = (key: string) => sectionByKey(key) ?? (FRAME_SECTIONS[0] as (typeof FRAME_SECTIONS)[number])
const RESTRAINT = { top: 900, bottom: 450 }

const solved = (truss: TrussShape, { top = 0, bottom = 0, point = 0 }) =>
  solveTruss(truss, 1000, top, bottom, point, 1, RESTRAINT, sectionOf)

type Line = [x0: number, y0: number, x1: number, y1: number]
const shape = (span: number, lines: Partial<Record<TrussMember['role'], Line[]>>): TrussShape => ({
  span,
  members: (['top-chord', 'bottom-chord', 'web'] as const).flatMap((role) =>
    (lines[role] ?? []).map(([x0, y0, x1, y1]) => ({ role, section: CHORD, a: [x0, y0], b: [x1, y1] })),
  ),
})

const common = trussGeometry(7200, 22.5, 450, { key: CHORD, depth: 90 }, { key: 'mgp10-70x35' })

test('a common truss bears half its load on each heel', () => {
  const { ok, R0, R1, members } = solved(common, { top: 1, bottom: 0.5 })
  const total = 7200 + 2 * 450 + 0.5 * 7200
  expect(ok).toBe(true)
  expect([R0, R1]).toEqual([expect.closeTo(total / 2, 3), expect.closeTo(total / 2, 3)])
  expect(members.map(({ note }) => note.split(' ')[0])).toEqual(['compression', 'compression', 'tension', 'compression', 'compression', 'tension', 'tension']) // biome-ignore format: a row
  expect(members[2]?.samples).toHaveLength(27)
  const uplift = solved(common, { top: -1 })
  expect(uplift.R0).toBeCloseTo(-(7200 + 900) / 2, 3)
})

test('a bottom chord alone is a beam on two supports', () => {
  const beam = shape(4000, { 'bottom-chord': [[0, 0, 4000, 0]] })
  const { ok, R0, members } = solved(beam, { bottom: 0.5 })
  const { E, Ix } = sectionOf(CHORD)
  const [member] = members
  expect([ok, R0]).toEqual([true, expect.closeTo(1000, 6)])
  expect(member?.M).toBeCloseTo((0.5 * 4000 ** 2) / 8, 1)
  expect(member?.disp[1]?.[1]).toBeCloseTo((-5 * 0.5 * 4000 ** 4) / (384 * E * Ix), 6)
  expect(member?.note).toBe('tension 0 kN + bending 1 kNm')
})

test('a king post truss carries what hangs on it as worked out by hand', () => {
  const sides: Line[] = [[0, 0, 2000, 1500], [4000, 0, 2000, 1500]] // biome-ignore format: a row
  const truss = shape(4000, { 'bottom-chord': [[0, 0, 4000, 0]], 'top-chord': sides, web: [[2000, 0, 2000, 1500]] })
  const { members, R0 } = solved(truss, { point: 10_000 })
  // On a slope of 3-4-5, the 5 kN of a heel are 8.33 in the top chord and 6.67 in the bottom chord. Bending takes 1 %.
  const shares = [-25_000 / 3, -25_000 / 3, 20_000 / 3, 10_000].map(
    (byHand, index) => (members[index]?.N ?? 0) / byHand,
  )
  expect(R0).toBeCloseTo(5000, 6)
  for (const share of shares) expect(share).toBeCloseTo(0.995, 2)
})

test('a raised heel hangs on the chord over it, and needs a diagonal not to sway', () => {
  const chords = {
    'top-chord': [[-300, 40, 3000, 1360], [6300, 40, 3000, 1360]] satisfies Line[], // biome-ignore format: a row
    'bottom-chord': [[0, 0, 6000, 0]] satisfies Line[],
  }
  const post: Line = [3000, 0, 3000, 1360]
  expect(solved(shape(6000, { ...chords, web: [post] }), { top: 1 }).ok).toBe(false)
  const braced = solved(shape(6000, { ...chords, web: [post, [1500, 0, 3000, 1360]] }), { top: 1 })
  expect([braced.ok, braced.R0 + braced.R1]).toEqual([true, expect.closeTo(6600, 3)])
})

test('what has no bottom chord has no supports', () => {
  const rafters = shape(4000, { 'top-chord': [[0, 0, 2000, 900], [4000, 0, 2000, 900]] }) // biome-ignore format: a row
  expect(solved(rafters, { top: 1 })).toMatchObject({ ok: false, R0: 0, R1: 0 })
})

test('a member of no length is left without forces', () => {
  const truss = shape(4000, { 'bottom-chord': [[0, 0, 4000, 0]], web: [[2000, 0, 2000.5, 0]] })
  const nothing = { samples: [], N: 0, M: 0, note: '', disp: [[0, 0], [0, 0], [0, 0]], basis: 'timber' } // biome-ignore format: a row
  expect(solved(truss, { bottom: 1 })).toMatchObject({ ok: true, members: [{}, nothing] })
})

test.each([
  [
    'rows in the wrong order',
    [
      [0, 2],
      [4, 0],
    ],
    [2, 4],
    [1, 1],
  ],
  [
    'next to nothing left of one',
    [
      [1, 1],
      [1, 1 + 5e-10],
    ],
    [1, 1],
    null,
  ],
  [
    'as little as counts',
    [
      [2e-9, 0],
      [0, 4e-9],
    ],
    [2e-9, 4e-9],
    [1, 1],
  ],
  ['no equation', [], [], []],
  [
    'an equation said twice, in large numbers',
    [
      [3e9, 1e9],
      [1e9, 1e9 / 3],
    ],
    [1, 1],
    null,
  ],
  [
    'an unknown that nothing tells',
    [
      [1, 0],
      [0, 0],
    ],
    [1, 0],
    null,
  ],
])('equations: %s', (_, A, b, x) => {
  expect(solve(A, b)).toEqual(x)
})
