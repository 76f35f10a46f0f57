import { createClient } from '@supabase/supabase-js'
import { describe, expect, test, vi } from 'vitest'
import type { ConstraintEvent } from '@/domain/programme/constraint-closed'
import { type SettleHoldPointInput, settleHoldPoint } from '@/domain/programme/settle-hold-point'
import { type SettleSelectionInput, settleSelection } from '@/domain/programme/settle-selection'
import { loadSiteDueRows } from '@/domain/programme/site-due-rows'
import type { Database } from '@/domain/shared/context'
import type { Row, Schema } from '@/domain/shared/tables'
import { clientOnBadLine } from '@/tests/failing-client'
import { NOW, testFirm } from '@/tests/firm'

const firm = await testFirm()
const { db, orgId, userId } = firm.as('manager')

/** The manager's client. `intercept` sees the address and the body of each request first, and may answer it. */
const managerWith = (intercept: (request: string) => Promise<Response | undefined>): Database =>
  createClient<Schema>('http://local.test', firm.publicKey, {
    accessToken: async () => firm.token('manager'),
    global: {
      fetch: async (input, init) => {
        const { pathname, search } = new URL(String(input))
        const answer = await intercept(`${pathname}${search}${init?.body ?? ''}`)
        return answer ?? firm.fetch(pathname + search, init)
      },
    },
    realtime: { transport: class {} as never },
  })

/** The client of a database that lacks what the texts name. */
const lacking = (texts: string[], code = '42703'): Database =>
  managerWith(async (request) => {
    const text = texts.find((part) => request.includes(part))
    return text ? Response.json({ code, message: `${text} does not exist` }, { status: 400 }) : undefined
  })

async function heldTask(values: Partial<Row<'programme_task_constraints'>> = {}) {
  const { id: projectId } = await firm.add('projects', { name: 'House' })
  const task = await firm.add('programme_tasks', { project_id: projectId, name: 'Pour slab', start_date: '2026-03-16' })
  const constrain = async (kind: string) => {
    const row = { project_id: projectId, task_id: task.id, kind, description: 'Slab steel', ...values }
    return (await firm.add('programme_task_constraints', row)).id
  }
  const stored = async (id: string) =>
    (await firm.admin.from('programme_task_constraints').select().eq('id', id).single()).data
  return { projectId, taskId: task.id, constrain, stored }
}

const signed = { inspector: 'Patrick Yeo', date: '2026-03-10', signature: 'data:image/png;base64,AA' }
const itp = {
  status: 'submitted',
  schema_snapshot: { fields: [{ key: 'steel', type: 'hold_point' }] },
  answers: { steel: signed },
}

describe('a hold point', () => {
  const settle = async (input: Partial<SettleHoldPointInput>, client = db) => {
    const events: ConstraintEvent[] = []
    const whole: SettleHoldPointInput = { orgId, constraintId: '', action: 'pass', userId, now: NOW, ...input }
    return { result: await settleHoldPoint(client, whole, (event) => events.push(event)), events }
  }

  test('is passed once; the last one of a task makes it ready', async () => {
    const { projectId, taskId, constrain, stored } = await heldTask()
    const [steel, termites] = [await constrain('inspection'), await constrain('inspection')]

    const first = await settle({ constraintId: ` ${steel} ` })
    expect(first.result).toEqual({
      ok: true,
      action: 'pass',
      status: 'cleared',
      task_id: taskId,
      form_response_id: null,
      open_constraints_remaining: 1,
      task_ready: false,
    })
    expect(first.events.map(({ type }) => type)).toEqual(['project.hold_point.passed'])
    expect(await stored(steel)).toMatchObject({ status: 'cleared', cleared_by: userId })
    expect((await settle({ constraintId: steel })).result).toMatchObject({ ok: false, code: 'not_open' })

    const both = await Promise.all([settle({ constraintId: termites }), settle({ constraintId: termites })])
    const [winner, loser] = both.sort((a, b) => Number(b.result.ok) - Number(a.result.ok))
    expect(winner?.result).toMatchObject({ ok: true, open_constraints_remaining: 0, task_ready: true })
    expect(loser?.result).toMatchObject({ ok: false, code: expect.stringMatching(/changed|not_open/) })
    expect(winner?.events).toEqual([
      {
        type: 'project.hold_point.passed',
        subjectType: 'programme_task',
        subjectId: taskId,
        idempotencyKey: `hold_point_passed:${termites}`,
        actorUserId: userId,
        payload: {
          project_id: projectId,
          task_id: taskId,
          task_name: 'Pour slab',
          constraint_id: termites,
          hold_point_id: termites,
          description: 'Slab steel',
          via: 'manual',
          certificate_id: null,
          form_response_id: null,
          passed_by: userId,
          task_ready: true,
        },
      },
      {
        type: 'project.programme_task.ready',
        subjectType: 'programme_task',
        subjectId: taskId,
        idempotencyKey: `programme_task_ready:${taskId}:2026-03-10`,
        payload: { project_id: projectId, task_id: taskId, task_name: 'Pour slab', start_date: '2026-03-16' },
      },
    ])
  })

  test('is waived without a "passed", and an event that fails undoes nothing', async () => {
    const { constrain, stored } = await heldTask()
    const constraintId = await constrain('inspection')
    const types: string[] = []
    const log = vi.spyOn(console, 'error').mockImplementation(() => {})
    const result = await settleHoldPoint(db, { orgId, constraintId, action: 'waive' }, async ({ type }) => {
      types.push(type)
      throw new Error('The queue is down')
    })
    expect(result).toMatchObject({ ok: true, status: 'waived', task_ready: true })
    expect(types).toEqual(['project.programme_task.ready'])
    expect(log).toHaveBeenCalledOnce()
    log.mockRestore()
    expect(await stored(constraintId)).toMatchObject({ status: 'waived', cleared_by: null })
  })

  test('is passed with the ITP or the certificate that proves it', async () => {
    const { projectId, constrain, stored } = await heldTask()
    const other = await firm.add('projects', { name: 'Other job' })
    const constraintId = await constrain('inspection')
    const form = async (values: Partial<Row<'form_responses'>>) =>
      (await firm.add('form_responses', { project_id: projectId, ...itp, ...values })).id
    const certificate = async (kind: string, result: string | null, project = projectId) =>
      (await firm.add('project_certificates', { project_id: project, kind, result })).id

    const refusals = [
      [{ formResponseId: await form({ project_id: other.id }) }, 'That ITP was filled for another job.'],
      [{ formResponseId: await form({ status: 'draft' }) }, /not been submitted yet/],
      [{ formResponseId: await form({ answers: {} }) }, /not signed off/],
      [{ formResponseId: firm.id }, 'That ITP was not found.'],
      [{ certificateId: await certificate('inspection', 'fail') }, /^That inspection failed/],
      [{ certificateId: await certificate('plumbing', null, other.id) }, 'That certificate is for another job.'],
      [{ certificateId: firm.id, formResponseId: firm.id }, /not both/],
      [{ certificateId: firm.id, action: 'waive' }, /no certificate to attach/],
    ] as const
    for (const [input, error] of refusals) {
      const { result } = await settle({ constraintId, ...input })
      expect(result).toMatchObject({ ok: false, code: 'refused', error: expect.stringMatching(error) })
    }
    expect(await stored(constraintId)).toMatchObject({ status: 'open' })

    const formResponseId = await form({})
    const byItp = await settle({ constraintId, formResponseId })
    expect(byItp.result).toMatchObject({ ok: true, form_response_id: formResponseId })
    expect(byItp.events[0]?.payload).toMatchObject({ via: 'itp', form_response_id: formResponseId })
    expect(await stored(constraintId)).toMatchObject({ status: 'cleared', form_response_id: formResponseId })

    const certificateId = await certificate('inspection', 'pass')
    const second = await constrain('inspection')
    const byRecord = await settle({ constraintId: second, certificateId })
    expect(byRecord.events[0]?.payload).toMatchObject({ via: 'inspection', certificate_id: certificateId })
    expect(await stored(second)).toMatchObject({ certificate_id: certificateId })
  })

  test('on an older database is passed without the link to its certificate, and not with an ITP', async () => {
    const { projectId, constrain, stored } = await heldTask()
    const constraintId = await constrain('inspection')
    const { id: formResponseId } = await firm.add('form_responses', { project_id: projectId, ...itp })
    const { id: certificateId } = await firm.add('project_certificates', { project_id: projectId, kind: 'plumbing' })

    const withItp = await settle({ constraintId, formResponseId }, lacking(['"form_response_id"']))
    expect(withItp.result).toMatchObject({ code: 'unavailable', error: expect.stringContaining('20261248') })
    const noRegister = await settle({ constraintId, certificateId }, lacking(['project_certificates'], 'PGRST205'))
    expect(noRegister.result).toMatchObject({ code: 'unavailable', error: expect.stringContaining('20261297') })

    const { result, events } = await settle({ constraintId, certificateId }, lacking(['"certificate_id"']))
    expect(result).toMatchObject({ ok: true, certificate_id: certificateId })
    expect(events[0]?.payload).toMatchObject({ via: 'certificate' })
    expect(await stored(constraintId)).toMatchObject({ status: 'cleared', certificate_id: null })
  })

  test('is found by its own firm, on its own job, and is no selection', async () => {
    const { projectId, constrain } = await heldTask()
    const constraintId = await constrain('inspection')
    const outsider = firm.as('outsider')
    const missing = { ok: false, code: 'not_found', error: 'Hold point not found.' }
    expect((await settle({ constraintId, orgId: outsider.orgId }, outsider.db)).result).toEqual(missing)
    expect((await settle({ constraintId, projectId: firm.id })).result).toEqual(missing)
    expect((await settle({ constraintId: await constrain('selection') })).result).toEqual(missing)
    expect((await settle({ constraintId: ' ' })).result).toEqual(missing)
    expect((await settle({ constraintId, projectId })).result).toMatchObject({ ok: true })
  })
})

describe('a client selection', () => {
  const settle = async (input: Partial<SettleSelectionInput>, client = db) => {
    const events: ConstraintEvent[] = []
    const whole: SettleSelectionInput = { orgId, constraintId: '', action: 'confirm', userId, now: NOW, ...input }
    return { result: await settleSelection(client, whole, (event) => events.push(event)), events }
  }
  const pick = async (constraintId: string, label: string) =>
    (await firm.add('programme_selection_picks', { constraint_id: constraintId, option_label: label })).id
  const pickById = async (id: string) =>
    (await firm.admin.from('programme_selection_picks').select().eq('id', id).single()).data

  test('goes back to the client, then is confirmed as they chose', async () => {
    const { taskId, constrain, stored } = await heldTask()
    const constraintId = await constrain('selection')
    expect((await settle({ constraintId })).result).toMatchObject({ ok: false, code: 'no_pick' })

    const grey = await pick(constraintId, 'Grey tiles')
    for (const action of ['clear', 'waive'] as const) {
      expect((await settle({ constraintId, action })).result).toMatchObject({ ok: false, code: 'pick_pending' })
    }
    const returned = await settle({ constraintId, action: 'return', pickId: grey, note: ` ${'n'.repeat(1100)} ` })
    expect(returned.result).toMatchObject({ status: 'open', pick_status: 'returned', option_label: 'Grey tiles' })
    const decided = { status: 'returned', decided_by: userId, decided_note: 'n'.repeat(1000) }
    expect(await pickById(grey)).toMatchObject(decided)

    const white = await pick(constraintId, 'White tiles')
    expect((await settle({ constraintId, pickId: grey })).result).toMatchObject({ ok: false, code: 'changed' })
    expect(await pickById(white)).toMatchObject({ status: 'pending' })

    const { result, events } = await settle({ constraintId, pickId: white })
    expect(result).toEqual({
      ok: true,
      action: 'confirm',
      status: 'cleared',
      pick_status: 'confirmed',
      option_label: 'White tiles',
      task_id: taskId,
      open_constraints_remaining: 0,
      task_ready: true,
    })
    expect(events.map((event) => event.idempotencyKey)).toEqual([`programme_task_ready:${taskId}:2026-03-10`])
    expect(await stored(constraintId)).toMatchObject({ status: 'cleared', cleared_by: userId })
    expect((await settle({ constraintId, action: 'waive' })).result).toMatchObject({ ok: false, code: 'not_open' })
  })

  test('stays confirmed when somebody else closes it at that moment', async () => {
    const { constrain, stored } = await heldTask()
    const constraintId = await constrain('selection')
    const grey = await pick(constraintId, 'Grey tiles')
    const overtaken = managerWith(async (request) => {
      if (request.includes('"status":"confirmed"'))
        await firm.admin.from('programme_task_constraints').update({ status: 'waived' }).eq('id', constraintId)
      return undefined
    })
    const { result, events } = await settle({ constraintId }, overtaken)
    expect(result).toMatchObject({
      ok: true,
      status: 'cleared',
      pick_status: 'confirmed',
      open_constraints_remaining: null,
      task_ready: false,
    })
    expect(events).toEqual([])
    expect(await pickById(grey)).toMatchObject({ status: 'confirmed' })
    expect(await stored(constraintId)).toMatchObject({ status: 'waived' })
  })

  test('is closed by hand where clients have no portal picks yet', async () => {
    const { constrain } = await heldTask()
    const constraintId = await constrain('selection')
    const old = lacking(['programme_selection_picks'], 'PGRST205')
    expect((await settle({ constraintId }, old)).result).toMatchObject({ ok: false, code: 'unavailable' })
    const { result } = await settle({ constraintId, action: 'waive' }, old)
    expect(result).toMatchObject({ ok: true, status: 'waived', pick_status: null, task_ready: true })
  })
})

test.each([true, false])('what holds a task is settled also when answers get lost (written: %s)', async (arrives) => {
  const { constrain } = await heldTask()
  const [steel, tiles] = [await constrain('inspection'), await constrain('selection')]
  await firm.add('programme_selection_picks', { constraint_id: tiles, option_label: 'Grey tiles' })
  const client = clientOnBadLine(firm, 'manager', { cut: 'every_other', arrives, writes: 0 })
  const events: string[] = []
  const emit = ({ type }: ConstraintEvent) => events.push(type)

  const passed = await settleHoldPoint(client, { orgId, constraintId: steel, action: 'pass', userId, now: NOW }, emit)
  expect(passed).toMatchObject({ ok: true, open_constraints_remaining: 1 })
  const chosen = await settleSelection(client, { orgId, constraintId: tiles, action: 'confirm', now: NOW }, emit)
  expect(chosen).toMatchObject({ ok: true, pick_status: 'confirmed', task_ready: true })
  expect(events).toEqual(['project.hold_point.passed', 'project.programme_task.ready'])
})

describe('the rows of the site due list', () => {
  const all = {
    orgId,
    orders: true,
    programme: true,
    rfis: true,
    window: { from: '2026-03-11', through: '2026-03-11' },
  }

  async function siteDue() {
    const { projectId, taskId, constrain } = await heldTask()
    const project_id = projectId
    const constraintId = await constrain('inspection')
    await constrain('selection')
    const gate = { project_id, name: 'Frame inspection', is_gate: true }
    const { id: gateId } = await firm.add('programme_tasks', { ...gate, start_date: '2026-02-25' })
    await firm.add('programme_tasks', { ...gate, start_date: '2026-02-24' })
    const { id: yard } = await firm.add('companies', { name: 'Stringybark' })
    const order = { project_id, status: 'issued', assignee_id: yard, assignee_type: 'supplier' }
    const { id: orderId } = await firm.add('work_orders', order)
    const delivered = await firm.add('work_orders', { ...order, delivered_date: '2026-03-09' })
    await firm.add('work_orders', { ...order, status: 'draft' })
    await firm.add('work_orders', { ...order, assignee_type: 'company', order_type: 'subcontract' })
    const rfi = { project_id, status: 'open', to_party: 'Engineer' }
    const { id: rfiId } = await firm.add('rfis', { ...rfi, impact_on_programme: true })
    await firm.add('rfis', { ...rfi, impact_on_programme: false })
    return { projectId, taskId, constraintId, gateId, orderId, deliveredId: delivered.id, rfiId, yard }
  }

  test('are those of one job that can fall due', async () => {
    const { projectId, taskId, constraintId, gateId, orderId, rfiId, yard } = await siteDue()
    const rows = await loadSiteDueRows(db, { ...all, projectId })
    expect(rows).toMatchObject({
      orders: [{ id: orderId }],
      constraints: [{ id: constraintId, form_template_id: null }],
      tasks: [{ id: gateId }, { id: taskId }],
      rfis: [{ id: rfiId, to_party: 'Engineer' }],
      suppliers: new Map([[yard, 'Stringybark']]),
      itp_link: true,
      notes: [],
    })
    const none = { orders: null, constraints: null, tasks: null, rfis: null, itp_link: false, notes: [] }
    const { orgId: org, window } = all
    expect(await loadSiteDueRows(db, { orgId: org, projectId, window })).toMatchObject(none)
  })

  test('come from an older database as far as it has them', async () => {
    const { projectId, orderId, deliveredId, constraintId, rfiId } = await siteDue()
    const rows = await loadSiteDueRows(lacking(['delivered_date', 'form_template_id', 'to_party']), {
      ...all,
      projectId,
    })
    expect(rows.orders?.map(({ id }) => id).sort()).toEqual([orderId, deliveredId].sort())
    expect(rows).toMatchObject({
      constraints: [{ id: constraintId }],
      rfis: [{ id: rfiId }],
      itp_link: false,
      notes: [],
    })

    const noTables = await loadSiteDueRows(lacking(['work_orders', 'constraints', 'rfis'], '42P01'), {
      ...all,
      projectId,
    })
    expect(noTables).toMatchObject({ orders: [], constraints: [], rfis: [], tasks: [{}] })
    expect(noTables.notes.sort()).toEqual([
      'No RFIs on this database yet.',
      'No programme constraints on this database yet.',
      'No purchase orders on this database yet.',
    ])
  })

  test('are null with a note where a read fails, and the rest is there', async () => {
    const { projectId, rfiId } = await siteDue()
    const failing = lacking(['work_orders', 'programme_tasks'], '57014')
    const rows = await loadSiteDueRows(failing, { ...all, projectId })
    expect(rows).toMatchObject({ orders: null, tasks: null, constraints: [{}], rfis: [{ id: rfiId }], itp_link: true })
    expect(rows.notes).toEqual([
      'Deliveries could not be read: work_orders does not exist',
      'Programme tasks could not be read: programme_tasks does not exist',
    ])
  })

  test('are all there on a job with more of them than a page and a batch hold', async () => {
    const { id: projectId } = await firm.add('projects', { name: 'Tower' })
    const common = { organisation_id: orgId, project_id: projectId }
    const tasks = Array.from({ length: 1_010 }, (_, at) => ({ ...common, name: `Level ${at}` }))
    const { data } = await firm.admin.from('programme_tasks').insert(tasks.slice(0, 1_000)).select('id')
    const { data: rest } = await firm.admin.from('programme_tasks').insert(tasks.slice(1_000)).select('id')
    const ids = [...(data ?? []), ...(rest ?? [])].map(({ id }) => id)
    const holdPoints = ids.map((id) => ({ ...common, task_id: id, kind: 'inspection' }))
    await firm.admin.from('programme_task_constraints').insert(holdPoints)
    const rows = await loadSiteDueRows(db, { ...all, projectId })
    expect([rows.constraints?.length, rows.tasks?.length]).toEqual([1_010, 1_010])
  })
})
