import { describe, expect, test } from 'vitest'
import type { ProgrammeTask } from '@/domain/programme/programme-task'
import { describeRepair, repairProgramme, validateProgramme } from '@/domain/programme/validate'

/** One day from Monday to Tuesday. */
const frame: ProgrammeTask = {
  id: 'frame',
  name: 'Frame',
  duration_days: 1,
  start_date: '2026-03-02',
  end_date: '2026-03-03',
  status: 'planned',
}
const roof: ProgrammeTask = { ...frame, id: 'roof', name: 'Roof', predecessors: [{ predecessorId: 'frame' }] }
const details = (...tasks: ProgrammeTask[]) => validateProgramme(tasks).map(({ detail }) => detail)

describe('one task', () => {
  test.each<[string, Partial<ProgrammeTask>, string[]]>([
    ['is sound', {}, []],
    [
      'has no dates, which hides the rest',
      { end_date: null, long_lead_item: true, predecessor_ids: ['gone'] },
      ['"Frame" has no start/end date — it will not render on the programme'],
    ],
    ['ends first', { end_date: '2026-03-01' }, ['"Frame" ends 2026-03-01, before it starts 2026-03-02']],
    [
      'is too short',
      { end_date: '2026-03-02' },
      ['"Frame" spans 0 working day(s) 2026-03-02→2026-03-02 but duration_days=1'],
    ],
    [
      'starts on a Saturday',
      { start_date: '2026-03-07', end_date: '2026-03-09' },
      ['"Frame" starts on a non-working day (2026-03-07)'],
    ],
    [
      'is a milestone that lasts',
      { is_milestone: true },
      ['milestone "Frame" spans 2026-03-02→2026-03-03; milestones are zero-duration'],
    ],
    [
      'waits for an order and for a task that is gone',
      { name: null, id: '0123456789', long_lead_item: true, predecessor_ids: ['gone'] },
      ['"01234567" is long-lead but has no order-by date', '"01234567" references a predecessor that no longer exists'],
    ],
  ])('%s', (_, change, expected) => expect(details({ ...frame, ...change })).toEqual(expected))
})

describe('links', () => {
  const broken = (type: string, expected: string, dates = '2026-03-02→2026-03-03') =>
    `"Roof" (${dates}) violates its ${type} link to "Frame" — expected ${expected}`
  const starting = (start: string, end: string, type?: 'SS' | 'FF') => ({
    ...roof,
    start_date: start,
    end_date: end,
    predecessors: [{ predecessorId: 'frame', type, lagDays: 3 }],
  })
  test.each([
    [
      'on the last day of the one before',
      starting('2026-03-03', '2026-03-04'),
      [broken('FS', 'start after predecessor finish 2026-03-03', '2026-03-03→2026-03-04')],
    ],
    ['the day after, whatever the lag', starting('2026-03-04', '2026-03-05'), []],
    [
      'before the one it starts with',
      starting('2026-02-27', '2026-03-02', 'SS'),
      [broken('SS', 'start on/after predecessor start 2026-03-02', '2026-02-27→2026-03-02')],
    ],
    [
      'done before the one it ends with',
      starting('2026-02-27', '2026-03-02', 'FF'),
      [broken('FF', 'finish on/after predecessor finish 2026-03-03', '2026-02-27→2026-03-02')],
    ],
  ])('%s', (_, task, expected) => expect(details(frame, task)).toEqual(expected))

  test('a circle is told for each task in it and behind it', () => {
    const tasks = [{ ...frame, predecessor_ids: ['roof'] }, roof, { ...roof, id: 'paint' }]
    expect(validateProgramme(tasks).filter(({ kind }) => kind === 'cycle')).toHaveLength(3)
  })
})

test('two unfinished tasks in one zone clash', () => {
  const here = { ...frame, zone: 'Level 1 ' }
  const there = {
    ...frame,
    id: 'wall',
    name: 'Wall',
    zone: 'level 1',
    start_date: '2026-03-03',
    end_date: '2026-03-04',
  }
  expect(validateProgramme([here, { ...here, id: 'far', zone: 'Level 2' }, there])).toEqual([
    {
      kind: 'zone_clash',
      taskId: 'frame',
      otherTaskId: 'wall',
      detail: '"Frame" and "Wall" overlap in zone "Level 1 " (2026-03-03→2026-03-03)',
    },
  ])
  expect(details({ ...here, status: 'complete' }, there)).toEqual([])
})

describe('repair', () => {
  test('a recalculation puts a long milestone right', () => {
    const result = repairProgramme([{ ...frame, is_milestone: true }], { projectDeadline: '2026-03-02' })
    expect(result.found).toHaveLength(1)
    expect(result.repaired).toEqual(result.found)
    expect(result.remaining).toEqual([])
    expect(describeRepair(result)).toBe(
      'critical path: 1 task(s). 0 working day(s) slack to deadline. 1 task(s) rescheduled by engine. 1 violation(s) auto-repaired',
    )
  })

  test('a task of its own on a Saturday stays there', () => {
    const saturday = { ...frame, start_date: '2026-03-07', end_date: '2026-03-09' }
    expect(repairProgramme([saturday])).toMatchObject({ repaired: [], remaining: [{ kind: 'non_working_day' }] })
  })

  test('the summary names an overrun and the first five problems', () => {
    const tasks = Array.from({ length: 7 }, (_, at) => ({
      ...frame,
      id: `${at}`,
      name: `T${at}`,
      float_days: 0,
      is_critical_path: true,
      long_lead_item: true,
    }))
    const summary = describeRepair(repairProgramme(tasks, { projectDeadline: '2026-02-27' }))
    expect(summary).toMatch(/^critical path: 7 task\(s\)\. OVERRUNS deadline by 2 working day\(s\)\. 7 issue\(s\) need/)
    expect(summary).toContain('"T4"')
    expect(summary).not.toContain('"T5"')
  })
})
