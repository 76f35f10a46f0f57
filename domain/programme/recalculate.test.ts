import { describe, expect, test } from 'vitest'
import { planLink } from '@/domain/programme/dependency-edits'
import { type ProgrammeTask, programmeTask } from '@/domain/programme/programme-task'
import { type RecalcOptions, recalcProgramme, topoSort } from '@/domain/programme/recalculate'

const MONDAY = '2026-03-02'
const A: ProgrammeTask = { id: 'A', duration_days: 2 }
const B: ProgrammeTask = { id: 'B', duration_days: 1, predecessors: [{ predecessorId: 'A' }] }
const C: ProgrammeTask = { id: 'C', duration_days: 1 }

/** Each task as "id start end float". */
const planned = (tasks: ProgrammeTask[], options: RecalcOptions = {}) =>
  recalcProgramme(tasks, { projectStart: MONDAY, ...options }).tasks.map(
    ({ id, start_date, end_date, float_days }) => `${id} ${start_date.slice(5)} ${end_date.slice(5)} ${float_days}`,
  )

test('dates, float and critical path', () => {
  expect(planned([A, B, C])).toEqual(['A 03-02 03-04 0', 'B 03-05 03-06 0', 'C 03-02 03-03 3'])
  const { criticalPathIds, slackToDeadlineDays, tasks } = recalcProgramme([A, B, C], { projectStart: MONDAY })
  expect([criticalPathIds, slackToDeadlineDays]).toEqual([['A', 'B'], null])
  expect(tasks.map((task) => task.near_critical)).toEqual([false, false, true])
})

test('a later deadline gives float to all', () => {
  const options = { projectStart: MONDAY, projectDeadline: '2026-03-13' }
  expect(planned([A, B, C], options)).toEqual(['A 03-02 03-04 5', 'B 03-05 03-06 5', 'C 03-02 03-03 8'])
  expect(recalcProgramme([A, B, C], options)).toMatchObject({ criticalPathIds: [], slackToDeadlineDays: 5 })
  expect(recalcProgramme([A, B, C], { ...options, projectDeadline: '2026-03-04' }).slackToDeadlineDays).toBe(-2)
})

describe('links', () => {
  const linked = (link: object, task: Partial<ProgrammeTask> = {}): ProgrammeTask => ({
    ...B,
    ...task,
    predecessors: [{ predecessorId: 'A', ...link }],
  })
  test.each([
    ['start to start, two days later', linked({ type: 'SS', lagDays: 2 }), 'B 03-04 03-05 0'],
    ['finish to finish, a day later', linked({ type: 'FF', lagDays: 1 }, { duration_days: 2 }), 'B 03-03 03-05 0'],
    ['a milestone', linked({}, { is_milestone: true, duration_days: 9 }), 'B 03-05 03-05 0'],
    ['a negative lag', linked({ lagDays: -2 }), 'B 03-03 03-04 0'],
    ['a lag that is no number', linked({ lagDays: Number.NaN }), 'B 03-05 03-06 0'],
    ['ids only', { ...B, predecessors: [], predecessor_ids: ['A', 'gone'] }, 'B 03-05 03-06 0'],
    ['an earlier date than its own', { ...B, start_date: '2026-03-20' }, 'B 03-05 03-06 0'],
    ['a task that is not there', { ...B, predecessors: [{ predecessorId: 'gone' }] }, 'B 03-02 03-03 1'],
    ['itself', { ...B, predecessors: [{ predecessorId: 'B' }] }, 'B 03-02 03-03 1'],
  ])('%s', (_, task, expected) => expect(planned([A, task])[1]).toBe(expected))
})

test('a pinned task stays on a Saturday, and its follower starts on Monday; forward only means never earlier', () => {
  const saturday = { ...A, start_date: '2026-03-07' }
  const alongside = { ...B, predecessors: [{ predecessorId: 'A', type: 'SS' as const }] }
  expect(planned([saturday, alongside], { pinnedTaskIds: new Set(['A']) })).toEqual([
    'A 03-07 03-10 1',
    'B 03-09 03-10 0',
  ])
  const late = { ...B, start_date: '2026-03-20' }
  expect(planned([A, late], { forwardOnly: true })[1]).toBe('B 03-20 03-23 0')
})

test('a circle is cut where it begins in the list', () => {
  const circle: ProgrammeTask[] = [
    { ...A, predecessors: [{ predecessorId: 'B' }] },
    B,
    { ...C, predecessors: [{ predecessorId: 'B' }] },
  ]
  expect(topoSort([...circle, { id: 'D' }])).toEqual({ order: [{ id: 'D' }, ...circle], cyclic: circle })
  expect(planned(circle).map((task) => task.slice(0, 13))).toEqual(['A 03-02 03-04', 'B 03-05 03-06', 'C 03-09 03-10'])
})

test('says which columns changed', () => {
  const stored = { ...A, start_date: MONDAY, end_date: '2026-03-04' }
  const fields = (task: ProgrammeTask) => recalcProgramme([task]).tasks[0]?.changedFields
  expect(fields(stored)).toEqual(['float_days', 'is_critical_path'])
  expect(fields({ ...stored, float_days: 0, is_critical_path: true })).toEqual([])
  expect(fields({ ...stored, end_date: null, float_days: 0, is_critical_path: false })).toEqual([
    'end_date',
    'is_critical_path',
  ])
})

test('links as the database keeps them reach the engine', () => {
  const edit = planLink([{ id: 'A' }, { id: 'B' }], 'B', 'A', 'SS', 2)
  if (!edit.ok) throw new Error(edit.error)
  const { predecessors, predecessor_ids } = edit
  const rows = [
    { id: 'A', duration_days: 2 },
    { id: 'B', duration_days: 1, predecessors, predecessor_ids },
    { id: 'C', duration_days: 1, predecessors: null, predecessor_ids: ['A'] },
  ]
  expect(planned(rows.map(programmeTask)).map((task) => task.slice(0, 7))).toEqual(['A 03-02', 'B 03-04', 'C 03-05'])
})

test('what cannot be planned ends with an error', () => {
  const chain = (length: number): ProgrammeTask[] =>
    Array.from({ length }, (_, at) => ({ id: `${at}`, predecessor_ids: at ? [`${at - 1}`] : [] }))
  expect(recalcProgramme([])).toEqual({ tasks: [], criticalPathIds: [], slackToDeadlineDays: null })
  expect(recalcProgramme(chain(5_000)).criticalPathIds).toHaveLength(5_000)
  expect(() => recalcProgramme(chain(5_001))).toThrow('programme/recalc: topo sort exceeded MAX_ITER')
  expect(() => recalcProgramme([{ id: 'A', duration_days: 100_000 }])).toThrow('shiftWorkingDays runaway')
  const ages = chain(2_000).map((task) => ({ ...task, duration_days: 60_000 }))
  expect(() => recalcProgramme(ages)).toThrow('shiftWorkingDays runaway')
  const noDays = { workingDays: [7], holidays: [], shutdowns: [] }
  expect(() => recalcProgramme([A], { calendar: noDays })).toThrow('no working day within 1000 days')
})
