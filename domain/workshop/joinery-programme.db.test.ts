import { expect, test } from 'vitest'
import { advanceCrateUnitsOnDispatch } from '@/domain/workshop/crate-dispatch'
import { completeInstallTaskIfJobInstalled } from '@/domain/workshop/install-task'
import { ensureJoineryProgrammeTasks } from '@/domain/workshop/joinery-programme'
import { syncManufactureTask } from '@/domain/workshop/manufacture-task'
import { ensureOutsourcedWorkOrder } from '@/domain/workshop/outsourced-order'
import { clientOnBadLine, failingClient } from '@/tests/failing-client'
import { testFirm } from '@/tests/firm'

const firm = await testFirm()
const { db } = firm.as('manager')

const addJob = async (values: object = {}) => {
  const project = await firm.add('projects', { name: 'Shop fit-out' })
  return firm.add('joinery_jobs', { project_id: project.id, name: 'Kitchen', ...values })
}
type Job = Awaited<ReturnType<typeof addJob>>

let tag = 0
const addUnit = (job: Job, values: object = {}) =>
  firm.add('joinery_units', { project_id: job.project_id, job_id: job.id, unit_tag: `JU-${++tag}`, ...values })

const tasksOf = async (job: Job) =>
  (await firm.admin.from('programme_tasks').select('*').eq('project_id', job.project_id).order('sort_order')).data ?? []

test('a job gets its four tasks on the programme, each after the one before', async () => {
  const job = await addJob({
    name: '  ',
    drawings_due_date: '2026-03-16',
    // Three weeks, less the Friday and the Monday of Easter.
    install_start_date: '2026-03-23',
    install_end_date: '2026-04-13',
  })
  await firm.admin
    .from('organisations')
    .update({ settings: { planning: { state: 'QLD' } } })
    .eq('id', firm.id)
  const { manager, crew, estimator } = firm.people
  for (const [user_id, role] of [
    [manager, 'head_pm'],
    [crew, 'joiner_lead'],
    [estimator, 'detailer'],
  ])
    await firm.add('project_members', { project_id: job.project_id, user_id, role })

  const input = { jobId: job.id, orgId: firm.id }
  const made = await ensureJoineryProgrammeTasks(db, input)
  expect(made.created).toEqual(['drawings', 'manufacture', 'delivery', 'install'])
  const tasks = await tasksOf(job)
  const { drawings, manufacture, delivery } = made.taskIds
  expect(tasks.map((task) => [task.name, task.duration_days, task.start_date, task.predecessor_ids])).toEqual([
    ['Joinery — Shop Drawings (job)', 10, '2026-03-16', []],
    ['Joinery — Manufacture (job)', 15, null, [drawings]],
    ['Joinery — Delivery (job)', 2, null, [manufacture]],
    ['Joinery — Install (job)', 13, '2026-03-23', [delivery]],
  ])
  expect(new Set(tasks.map((task) => `${task.assigned_to} ${task.updated_source}`))).toEqual(
    new Set([`${crew} joinery`]),
  )
  const { data: helpers } = await firm.admin.from('programme_task_collaborators').select('task_id, user_id')
  expect(helpers).toEqual([{ task_id: drawings, user_id: estimator }])
  expect(await ensureJoineryProgrammeTasks(db, input)).toEqual({ created: [], taskIds: made.taskIds })
  expect(await ensureJoineryProgrammeTasks(db, { ...input, orgId: firm.other.id })).toMatchObject({
    skipped: 'job_not_found',
  })
})

test('two who ask for the tasks at once end up with one of each', async () => {
  const job = await addJob()
  const input = { jobId: job.id, orgId: firm.id }
  const results = await Promise.all([ensureJoineryProgrammeTasks(db, input), ensureJoineryProgrammeTasks(db, input)])
  const tasks = await tasksOf(job)
  expect(tasks).toHaveLength(4)
  expect(results.flatMap(({ created }) => created)).toHaveLength(4)
  expect(results[0]?.taskIds).toEqual(results[1]?.taskIds)
  expect(tasks.slice(1).map((task) => task.predecessor_ids)).toEqual(tasks.slice(0, 3).map(({ id }) => [id]))
})

test('two at once end up with one of each also when one of them is on a bad line', async () => {
  const job = await addJob()
  const badLine = clientOnBadLine(firm, 'manager', { cut: 'every_other', arrives: false, writes: 0 })
  await Promise.all([db, badLine].map((by) => ensureJoineryProgrammeTasks(by, { jobId: job.id, orgId: firm.id })))
  expect(await tasksOf(job)).toHaveLength(4)
})

test.each([true, false])('each task comes once on a bad line (the lost request arrived: %s)', async (arrives) => {
  const job = await addJob()
  // Another job of that name has its tasks already.
  const other = await firm.add('joinery_jobs', { project_id: job.project_id, name: 'Kitchen' })
  const others = await ensureJoineryProgrammeTasks(db, { jobId: other.id, orgId: firm.id })
  const badLine = clientOnBadLine(firm, 'manager', { cut: 3, arrives, writes: 0 })
  const { created, taskIds } = await ensureJoineryProgrammeTasks(badLine, { jobId: job.id, orgId: firm.id })
  expect(created).toHaveLength(4)
  const ids = [...Object.values(others.taskIds), ...Object.values(taskIds)]
  expect((await tasksOf(job)).map(({ id }) => id).sort()).toEqual(ids.sort())
})

test('a task that can’t be linked is taken off the programme again', async () => {
  const job = await addJob()
  const broken = await failingClient(firm, 'PATCH joinery_jobs')
  expect(await ensureJoineryProgrammeTasks(broken, { jobId: job.id, orgId: firm.id })).toMatchObject({
    created: [],
    error: 'linking drawings task to the job failed: It is broken',
  })
  expect(await tasksOf(job)).toEqual([])
})

test('the programme follows the units, and is never done before they are in', async () => {
  const job = await addJob()
  const input = { jobId: job.id, orgId: firm.id }
  const { taskIds } = await ensureJoineryProgrammeTasks(db, input)
  expect(await syncManufactureTask(db, input)).toBe(null)
  const [one, other] = [await addUnit(job), await addUnit(job, { production_status: 'installed' })]
  const stage = { unit_id: one.id, project_id: job.project_id }
  await firm.add('joinery_unit_stages', { ...stage, stage: 'machining', seq: 1, state: 'done' })
  const last = await firm.add('joinery_unit_stages', { ...stage, stage: 'qa', seq: 2 })
  expect(await syncManufactureTask(db, input)).toBe(75)
  await firm.admin.from('joinery_unit_stages').update({ state: 'done' }).eq('id', last.id)
  expect(await syncManufactureTask(db, input)).toBe(99)
  expect((await tasksOf(job))[1]).toMatchObject({ completion_pct: 99, status: 'in_progress' })

  const taskId = taskIds.install
  const outstanding = { completed: false, taskId, reason: 'units_outstanding' }
  expect(await completeInstallTaskIfJobInstalled(db, input)).toEqual(outstanding)
  await firm.admin.from('joinery_units').update({ production_status: 'complete' }).in('id', [one.id, other.id])
  const badLine = clientOnBadLine(firm, 'manager', { cut: 1, arrives: false, writes: 0 })
  expect(await completeInstallTaskIfJobInstalled(badLine, input)).toEqual({ completed: true, taskId })
  expect((await tasksOf(job))[3]).toMatchObject({ completion_pct: 100, status: 'complete' })
  const again = { completed: false, taskId, reason: 'already_complete' }
  expect(await completeInstallTaskIfJobInstalled(db, input)).toEqual(again)
})

test('a subcontractor gets one order with what the estimate has for the units', async () => {
  const company = await firm.add('companies', { name: 'Panel Pros', roles: ['subcontractor'] })
  const supplier = await firm.add('companies', { name: 'Board Barn', roles: ['supplier'] })
  const job = await addJob({ mode: 'outsourced' })
  const item = (values: object) => firm.add('estimate_items', { project_id: job.project_id, ...values })
  const cabinets = await item({ sort_order: 2, description: 'Cabinets', qty: 2, rate: 150, supply_by: 'supplier' })
  const tops = await item({ sort_order: 1, qty: 1, mat_rate: 400, labour_hrs: 2, hr_rate: 90, supply_by: 'client' })
  const excluded = await item({ qty: 1, rate: 70, is_excluded: true })
  const discount = await item({ qty: 1, rate: -70, line_kind: 'discount' })
  const delivery = await item({ sort_order: 3, qty: null, rate: 60, description: 'Delivery' })
  const takenOff = await item({ qty: 1, rate: 999 })
  const unit = await addUnit(job, { estimate_item_id: cabinets.id })
  for (const { id } of [cabinets, tops, excluded, discount, delivery])
    await firm.add('joinery_unit_estimate_items', { unit_id: unit.id, estimate_item_id: id })
  const deleted_at = '2026-03-01T00:00:00Z'
  await firm.add('joinery_unit_estimate_items', { unit_id: unit.id, estimate_item_id: takenOff.id, deleted_at })

  const input = { jobId: job.id, orgId: firm.id }
  expect(await ensureOutsourcedWorkOrder(db, input)).toMatchObject({ skipped: 'no_company' })
  expect(await ensureOutsourcedWorkOrder(db, { ...input, companyId: supplier.id })).toMatchObject({
    error: 'outsourced_company_id must reference a subcontractor company',
  })
  const asked = { ...input, companyId: company.id }
  const results = await Promise.all([ensureOutsourcedWorkOrder(db, asked), ensureOutsourcedWorkOrder(db, asked)])
  const { data: orders } = await firm.admin.from('work_orders').select('*')
  expect(orders).toMatchObject([
    { section: 'Kitchen', scope: 'Joinery: Kitchen', status: 'draft', assignee_id: company.id, value: 940 },
  ])
  expect(results.map(({ workOrderId }) => workOrderId)).toEqual([orders?.[0]?.id, orders?.[0]?.id])
  expect(results.filter(({ created }) => created)).toHaveLength(1)
  const { data: lines } = await firm.admin.from('work_order_lines').select('*').order('sort_order')
  expect(lines?.map((line) => [line.description, line.amount, line.supply_by])).toEqual([
    ['Joinery item', 580, 'client'],
    ['Cabinets', 300, null],
    ['Delivery', 60, null],
  ])
})

test('a crate takes along the units that are ready, and names the others', async () => {
  const job = await addJob()
  const crate = await firm.add('joinery_crates', { project_id: job.project_id })
  const units = []
  for (const production_status of ['ready_to_dispatch', 'qa', 'installed']) {
    const unit = await addUnit(job, { production_status })
    await firm.add('joinery_crate_units', { crate_id: crate.id, unit_id: unit.id })
    units.push(unit)
  }
  const input = { crateId: crate.id, projectId: job.project_id, orgId: firm.id }
  expect(await advanceCrateUnitsOnDispatch(firm.admin, { ...input, orgId: firm.other.id })).toEqual({
    advanced: [],
    not_advanced: [],
  })
  expect(await advanceCrateUnitsOnDispatch(db, input)).toMatchObject({
    advanced: [{ id: units[0]?.id }],
    not_advanced: [{ id: units[1]?.id, reason: 'still at qa — not ready to dispatch' }],
  })
  const broken = await failingClient(firm, 'GET joinery_crate_units')
  await expect(advanceCrateUnitsOnDispatch(broken, input)).rejects.toThrow('It is broken')
})
