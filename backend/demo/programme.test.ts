import { afterEach, expect, test, vi } from 'vitest'
import { demoRows } from '@/backend/demo'
import { demoId } from '@/backend/demo/ids-and-days'
import { JOBS } from '@/backend/demo/job-list'
import { buildCalendar, calendarConfigFromSettings, programmeTask, repairProgramme } from '@/domain/programme'
import type { Row } from '@/domain/shared/tables'

afterEach(() => vi.unstubAllEnvs())

/** Over Easter, on a Sunday, at Christmas, on a public holiday. */
test.each(['2026-03-10', '2026-03-15', '2026-12-31', '2027-01-26'])(
  'the programmes of %s are sound, but for the one to practise on',
  (today) => {
    vi.stubEnv('DEMO_TODAY', today)
    const rows = demoRows()
    const calendar = buildCalendar(calendarConfigFromSettings(rows.get('organisations')?.[0]?.settings), 2020, 2035)
    const tasks = (rows.get('programme_tasks') as Partial<Row<'programme_tasks'>>[]).map((row, at) =>
      programmeTask({ ...row, id: demoId('programme_tasks', at + 1) }),
    )
    const unsound = JOBS.flatMap((job) => {
      const ofJob = tasks.filter((task) => task.project_id === job.id)
      const { found, remaining, tasks: repaired } = repairProgramme(ofJob, { calendar })
      const moved = repaired.filter(({ changed }) => changed)
      return found.length || moved.length ? [{ job: job.name, kinds: found.map(({ kind }) => kind), remaining }] : []
    })
    expect(unsound).toEqual([
      {
        job: 'Practice job: Sample Street house',
        kinds: expect.arrayContaining(['dependency_overlap']),
        remaining: [],
      },
    ])
  },
)
