import { expect, test } from 'vitest'
import {
  allocateShiftLabour,
  correctionRows,
  crossCheckStages,
  effectiveShares,
  largestRemainder,
  prefillFromStamps,
  shiftCostPieces,
  type Tick,
} from '@/domain/costing/labour-allocation'

test.each([
  [100, [1, 1, 1], [34, 33, 33]],
  [5, [1, 2], [2, 3]],
  [10, [0, 0], [10, 0]],
  [10, [], []],
  [10, [-5, 1, Number.NaN], [0, 10, 0]],
  [-10, [1, 1, 1], [-3, -3, -4]],
])('%d over %j', (total, weights, expected) => {
  expect(largestRemainder(total, weights)).toEqual(expected)
})

test.each([
  [
    [60, null, null],
    [60, 20, 20],
  ],
  [
    [80, null],
    [80, 20],
  ],
  [
    [120, null],
    [100, 0],
  ],
  [
    [30, -5],
    [30, 0],
  ],
  [[], []],
])('shares of %j', (given, expected) => {
  expect(effectiveShares(given.map((share_pct) => ({ share_pct })))).toEqual(expected)
})

test('shares above 100 are scaled down in proportion', () => {
  const [first, second] = effectiveShares([{ share_pct: 70 }, { share_pct: 50 }])
  expect(first).toBeCloseTo(58.333, 3)
  expect(second).toBeCloseTo(41.667, 3)
})

const on = (unit_id: string | null, share_pct: number | null, stamped = false): Tick => ({
  unit_id,
  stage_id: 'assembly',
  stage: 'Assembly',
  share_pct,
  stamped,
})

test.each<[string, number, Tick[], [string | null, number, string][]]>([
  [
    'half, a quarter and the rest',
    8,
    [on('a', 50, true), on('b', 25)],
    [
      ['a', 4, 'stamped'],
      ['b', 2, 'ticked'],
      [null, 2, 'split'],
    ],
  ],
  [
    'blank ticks',
    8,
    [on('a', null), on('b', null)],
    [
      ['a', 4, 'ticked'],
      ['b', 4, 'ticked'],
    ],
  ],
  ['ticks of one unit and stage', 8, [on('a', 50, true), on('a', 50)], [['a', 8, 'ticked']]],
  ['an odd hundredth', 0.01, [on('a', 50), on('b', 50)], [['a', 0.01, 'ticked']]],
  ['a tick without a unit', 8, [on(null, 100)], [[null, 8, 'split']]],
  ['no hours', 0, [on('a', 100)], []],
])('allocates %s', (_, hours, ticks, expected) => {
  const rows = allocateShiftLabour({ hours, ticks, lineOfUnit: (unit) => `line of ${unit}` })
  expect(rows.map((row) => [row.unit_id, row.hours, row.basis])).toEqual(expected)
  for (const row of rows) expect(row.budget_line_id).toBe(row.unit_id && `line of ${row.unit_id}`)
})

const held = (hours: number, budget_line_id: string | null = null) => ({ id: `${hours}`, hours, budget_line_id })

test('the cost of a shift adds up over its pieces', () => {
  const allocations = [held(4, 'joinery'), held(2), held(2), held(0)]
  const pieces = shiftCostPieces({ allocations, payableHours: 8, cost: 400.01, shiftLine: 'labour' })
  expect(pieces.map(({ hours, amount, budget_line_id, rate }) => [hours, amount, budget_line_id, rate])).toEqual([
    [4, 200.01, 'joinery', 50],
    [2, 100, 'labour', 50],
    [2, 100, 'labour', 50],
  ])
  const scaled = shiftCostPieces({ allocations: [held(3), held(3)], payableHours: 8, cost: 80, shiftLine: null })
  expect(scaled.map((piece) => piece.hours)).toEqual([4, 4])
})

test('starts from the scans of the person', () => {
  const stamp = (unit_id: string, from: string | null, to: string | null, mine = true) => ({
    unit_id,
    stage_id: null,
    stage: null,
    started_at: from && `2026-03-10T${from}:00Z`,
    finished_at: to && `2026-03-10T${to}:00Z`,
    mine,
  })
  const stamps = [
    stamp('a', '07:00', '12:00'),
    stamp('b', '12:00', null),
    stamp('c', '08:00', '16:00', false),
    stamp('d', '17:00', '18:00'),
  ]
  const shift = { shiftStart: '2026-03-10T08:00:00Z', shiftEnd: '2026-03-10T16:00:00Z', stamps }
  expect(prefillFromStamps(shift)).toEqual([
    { unit_id: 'a', stage_id: null, stage: null, share_pct: 50, minutes: 240 },
    { unit_id: 'b', stage_id: null, stage: null, share_pct: 50, minutes: 240 },
  ])
  expect(prefillFromStamps({ ...shift, shiftEnd: null })).toEqual([])
})

test('ticked hours far from the scans', () => {
  const check = (hours: number) =>
    crossCheckStages({
      ticked: [{ stage_id: 'assembly', hours, label: 'Assembly' }],
      elapsed: { assembly: 2.25 },
      thresholdHours: 1,
    })
  expect(check(5)).toEqual([
    {
      stage_id: 'assembly',
      ticked: 5,
      elapsed: 2.25,
      message: '5 h ticked to Assembly; the scans show 2.3 h',
    },
  ])
  expect(check(3.25)).toEqual([])
})

const posted = {
  id: 'piece',
  organisation_id: 'firm',
  project_id: 'house',
  shift_id: 'shift',
  crew_member_id: 'ana',
  work_date: '2026-03-03',
  week_start: '2026-03-02',
  unit_id: 'a',
  stage_id: 'assembly',
  stage: 'Assembly',
  budget_line_id: 'joinery',
  hours: 4,
  amount: 200,
  rate: 50,
  basis: 'ticked',
  corrects_id: null,
  reason: null,
  cost_entry_id: 'cost',
}
const move = {
  hours: 2,
  reason: ` ${'🔨'.repeat(501)}`,
  workDate: '2026-03-10',
  weekStart: '2026-03-09',
  to: { unit_id: 'b', stage_id: null, stage: null, budget_line_id: null },
}

test('moves posted hours with two rows', () => {
  const shared = {
    organisation_id: 'firm',
    project_id: 'house',
    shift_id: 'shift',
    crew_member_id: 'ana',
    work_date: '2026-03-10',
    week_start: '2026-03-09',
    rate: 50,
    basis: 'correction',
    corrects_id: 'piece',
    reason: '🔨'.repeat(500),
  }
  expect(correctionRows(posted, move)).toEqual({
    ok: true,
    rows: [
      {
        ...shared,
        unit_id: 'a',
        stage_id: 'assembly',
        stage: 'Assembly',
        budget_line_id: 'joinery',
        hours: -2,
        amount: -100,
      },
      { ...shared, ...move.to, hours: 2, amount: 100 },
    ],
  })
})

test.each([
  [{ cost_entry_id: null }, {}, 'That time has not posted yet — move it on the shift before it is approved'],
  [{ amount: null }, {}, 'That time has not posted yet — move it on the shift before it is approved'],
  [{}, { hours: 0.004 }, 'Move more than no hours'],
  [{}, { hours: 4.5 }, 'It only holds 4 h'],
  [{}, { reason: ' ' }, 'Say why the hours move'],
])('refuses to move hours: %j %j', (piece, change, error) => {
  expect(correctionRows({ ...posted, ...piece }, { ...move, ...change })).toEqual({ ok: false, error })
})
