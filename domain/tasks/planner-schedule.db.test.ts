import { expect, test } from 'vitest'
import {
  automatedJobIds,
  isJobHeadPm,
  PLANNER_EVENT_TAG,
  PLANNER_TAG,
  plannerEventRunsSince,
  plannerIsOn,
  plannerStates,
  queuePlannerRun,
  readPlanner,
  setPlanner,
} from '@/domain/tasks/planner-schedule'
import { NOW, testFirm } from '@/tests/firm'

const firm = await testFirm()
const { db } = firm.as('manager')
const userId = firm.people.manager

const addJob = async () => (await firm.add('projects', { name: 'Harbour House' })).id
const planner = (projectId: string) => ({ orgId: firm.id, projectId, prompt: 'Plan the job', userId })
const rows = async () => (await firm.admin.from('agent_tasks').select('*').order('created_at')).data ?? []
const OFF = { state: 'off', frequency: 'off', time: '07:30', timezone: null, next_run_at: null, paused_reason: null }

test('a planner is switched on, changed in place and switched off', async () => {
  const job = await addJob()
  expect(await readPlanner(db, firm.id, job)).toEqual(OFF)

  const on = await setPlanner(db, { ...planner(job), frequency: 'weekdays', time: '6:30', now: NOW })
  const status = {
    state: 'on',
    frequency: 'weekdays',
    time: '06:30',
    timezone: 'Australia/Brisbane',
    paused_reason: null,
  }
  expect(on).toEqual({ ok: true, status: { ...status, next_run_at: '2026-03-10T20:30:00.000Z' } })
  expect(await readPlanner(db, firm.id, job)).toMatchObject(status)
  expect(await rows()).toMatchObject([
    { project_id: job, mode: 'general', model: 'haiku', priority: 'low', created_by: userId, tags: [PLANNER_TAG] },
  ])

  expect(await setPlanner(db, { ...planner(job), frequency: '12h', time: 'noon', now: NOW })).toMatchObject({
    status: { frequency: 'daily', time: '07:30' },
    note: 'The planner runs at most once a day now, so this is a daily schedule.',
  })
  expect(await rows()).toMatchObject([{ cron_expression: '30 7 * * *', status: 'pending' }])

  expect(await setPlanner(db, { ...planner(job), frequency: 'off' })).toEqual({ ok: true, status: OFF })
  expect(await rows()).toMatchObject([{ status: 'cancelled' }])
  expect(await plannerIsOn(db, firm.id, job)).toBe(false)
})

test('a wrong frequency is refused, and nothing is written', async () => {
  const refused = await setPlanner(db, { ...planner(await addJob()), frequency: 'hourly' })
  expect(refused).toEqual({ ok: false, status: 400, error: 'frequency must be one of weekdays, daily, weekly, off' })
  expect(await rows()).toEqual([])
})

test('a new schedule resumes a paused planner, in its own zone', async () => {
  const job = await addJob()
  await firm.add('agent_tasks', {
    project_id: job,
    status: 'paused',
    repeat_interval_seconds: 10_800,
    timezone: 'Australia/Perth',
    paused_at: NOW.toISOString(),
    paused_reason: 'stale: no response to the automation notice',
    scheduled_for: NOW.toISOString(),
    tags: [PLANNER_TAG],
  })
  expect(await readPlanner(db, firm.id, job)).toMatchObject({
    state: 'paused',
    frequency: 'daily',
    next_run_at: null,
    paused_reason: 'stale: no response to the automation notice',
  })
  await setPlanner(db, { ...planner(job), frequency: 'weekly', time: '08:00', now: NOW })
  expect(await rows()).toMatchObject([
    { status: 'pending', paused_at: null, paused_reason: null, repeat_interval_seconds: null },
  ])
  const { next_run_at } = await readPlanner(db, firm.id, job)
  expect(new Date(next_run_at ?? '')).toEqual(new Date('2026-03-16T08:00+08:00'))
})

test('the state of many jobs; a planner that runs beats one that is paused', async () => {
  const [on, paused, off] = [await addJob(), await addJob(), await addJob()]
  const schedule = { cron_expression: '30 7 * * *', tags: [PLANNER_TAG] }
  await firm.add('agent_tasks', { ...schedule, project_id: on, created_at: '2026-01-01T00:00Z' })
  await firm.add('agent_tasks', { ...schedule, project_id: on, status: 'paused', created_at: '2026-02-01T00:00Z' })
  await firm.add('agent_tasks', { ...schedule, project_id: paused, status: 'paused' })
  await firm.add('agent_tasks', { project_id: off, tags: [PLANNER_TAG] })
  const states = new Map([
    [on, 'on'],
    [paused, 'paused'],
  ])
  expect(await plannerStates(db, firm.id, [on, paused, off])).toEqual(states)
  expect(await plannerStates(db, firm.id)).toEqual(states)
  expect(await plannerStates(db, firm.id, [off])).toEqual(new Map())
  expect(await plannerIsOn(db, firm.id, on)).toBe(true)

  await firm.add('agent_tasks', { project_id: off, repeat_interval_seconds: 3600, tags: ['weather'] })
  expect(await automatedJobIds(db, firm.id)).toEqual(new Set([on, off]))
})

test('a run asked for now waits once', async () => {
  const job = await addJob()
  await setPlanner(db, { ...planner(job), frequency: 'daily' })
  const first = await queuePlannerRun(db, { ...planner(job), model: 'sonnet' })
  expect(first).toMatchObject({ ok: true, already_running: false })
  expect(await queuePlannerRun(db, planner(job))).toEqual({ ...first, already_running: true })
  expect((await rows())[1]).toMatchObject({
    priority: 'high',
    model: 'sonnet',
    status: 'pending',
    cron_expression: null,
  })
  expect(await readPlanner(db, firm.id, job)).toMatchObject({ state: 'on' })
})

test('runs that events started, counted from an instant', async () => {
  const job = await addJob()
  for (const created_at of ['2026-03-09T23:00Z', '2026-03-10T00:00Z', '2026-03-10T05:00Z']) {
    await firm.add('agent_tasks', { project_id: job, tags: [PLANNER_TAG, PLANNER_EVENT_TAG], created_at })
  }
  expect(await plannerEventRunsSince(db, firm.id, job, '2026-03-10T00:00:00Z')).toBe(2)
})

test('who heads a job', async () => {
  const projectId = await addJob()
  const { manager, crew } = firm.people
  await firm.add('project_members', { project_id: projectId, user_id: manager, role: 'head_pm' })
  await firm.add('project_members', { project_id: projectId, user_id: crew, role: 'member' })
  expect(await isJobHeadPm(db, { orgId: firm.id, projectId, userId: manager })).toBe(true)
  expect(await isJobHeadPm(db, { orgId: firm.id, projectId, userId: crew })).toBe(false)
  expect(await isJobHeadPm(db, { orgId: firm.id, projectId: 'no id', userId: manager })).toBe(false)
  expect(await isJobHeadPm(db, { orgId: firm.id, projectId, userId: null })).toBe(false)
})
