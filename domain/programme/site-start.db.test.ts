import { createClient } from '@supabase/supabase-js'
import { afterEach, expect, test, vi } from 'vitest'
import { ensureComplianceRegisters } from '@/domain/programme/ensure-compliance-registers'
import { ensureGateForms } from '@/domain/programme/ensure-gate-forms'
import { findLibraryForm } from '@/domain/programme/form-library'
import { addLibraryForm } from '@/domain/programme/form-templates'
import type { Database } from '@/domain/shared/context'
import type { Schema } from '@/domain/shared/tables'
import { clientOnBadLine } from '@/tests/failing-client'
import { NOW, testFirm } from '@/tests/firm'

const firm = await testFirm()
const { db, orgId, userId } = firm.as('manager')
afterEach(() => vi.restoreAllMocks())

/** The database as it answers when requests that hold the text fail. */
const failingOn = (text: string, code: string, message = `no ${text}`): Database =>
  createClient<Schema>('http://local.test', firm.publicKey, {
    accessToken: async () => firm.token('manager'),
    global: {
      fetch: async (input, init) => {
        const { pathname, search } = new URL(String(input))
        const fails = `${init?.method} ${pathname}${search} ${init?.body ?? ''}`.includes(text)
        return fails ? Response.json({ code, message }, { status: 400 }) : firm.fetch(pathname + search, init)
      },
    },
    realtime: { transport: class {} as never },
  })

const newJob = async () => (await firm.add('projects', { name: 'Harbour house' })).id
const all = async (table: 'site_gate_forms' | 'form_templates') => (await firm.admin.from(table).select()).data ?? []

test('the first site start gives the firm its daily pre-start, and each job is switched on once', async () => {
  const [first, second] = [await newJob(), await newJob()]
  expect(await ensureGateForms(db, { orgId, projectId: first, userId, now: NOW })).toEqual({
    enabled: true,
    seeded: true,
  })
  const [template] = await all('form_templates')
  const form = findLibraryForm('daily_prestart')
  expect(template).toMatchObject({
    name: form?.name,
    schema: form?.schema,
    status: 'published',
    source: 'library',
    settings: { library_key: 'daily_prestart' },
  })
  const rule = { project_id: null, template_id: template?.id, audience: ['crew', 'subbie'], timing: 'daily_first' }
  expect(await all('site_gate_forms')).toMatchObject([{ ...rule, created_by: userId }])

  const { data: events } = await firm.admin.from('domain_events').select().order('type')
  const common = { template_id: template?.id, form_type: 'pre_task', reason: 'site_start', project_id: first }
  expect(events).toMatchObject([
    {
      type: 'ops.form.template_created',
      idempotency_key: `form_template_created:${template?.id}`,
      payload: { ...common, field_count: 10, source: 'library' },
    },
    {
      type: 'ops.form.template_published',
      idempotency_key: `form_template_published:${template?.id}:1`,
      payload: { ...common, version: 1 },
    },
  ])

  const later = { orgId, now: new Date(NOW.getTime() + 60_000), reason: 'by hand' }
  expect(await ensureGateForms(db, { ...later, projectId: first })).toEqual({ enabled: false, seeded: false })
  expect(await ensureGateForms(db, { ...later, projectId: second })).toEqual({ enabled: true, seeded: false })
  const { data: jobs } = await firm.admin.from('projects').select('id, gate_forms_enabled_reason').order('id')
  expect(new Map(jobs?.map((job) => [job.id, job.gate_forms_enabled_reason]))).toEqual(
    new Map([
      [first, 'site_start'],
      [second, 'by hand'],
    ]),
  )
  expect(await all('site_gate_forms')).toHaveLength(1)
})

test('two sites that start at once seed one rule', async () => {
  const jobs = [await newJob(), await newJob()]
  const results = await Promise.all(jobs.map((projectId) => ensureGateForms(db, { orgId, projectId })))
  expect(results.map(({ enabled }) => enabled)).toEqual([true, true])
  expect(results.filter(({ seeded }) => seeded)).toHaveLength(1)
  expect(await all('site_gate_forms')).toHaveLength(1)
})

test('a job of another firm is not switched on', async () => {
  const projectId = await newJob()
  const outsider = firm.as('outsider')
  expect(await ensureGateForms(outsider.db, { orgId: outsider.orgId, projectId })).toMatchObject({ enabled: false })
})

test('a database without gate forms lets the site start; other errors are told', async () => {
  const start = async (text: string, code: string) =>
    ensureGateForms(failingOn(text, code), { orgId, projectId: await newJob() })
  expect(await start('gate_forms_enabled', 'PGRST204')).toEqual({
    enabled: false,
    seeded: false,
    skipped: expect.stringMatching(/^projects\.gate_forms_enabled is not there yet \(\d{14}_programme_and_site\)$/),
  })
  expect(await start('site_gate_forms', 'PGRST205')).toEqual({
    enabled: true,
    seeded: false,
    skipped: expect.stringMatching(/^site_gate_forms is not there yet \(\d{14}_programme_and_site\)$/),
  })
  await expect(start('site_gate_forms', '42501')).rejects.toThrow('no site_gate_forms')
  await expect(start('POST /rest/v1/form_templates', '42501')).rejects.toThrow(
    'could not add the daily_prestart starter form: no POST /rest/v1/form_templates',
  )

  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {})
  expect(await start('form_template_created:', '42501')).toEqual({ enabled: true, seeded: true })
  expect(warn.mock.calls).toEqual([['[gate-forms] ops.form.template_created not stored: no form_template_created:']])
})

test('a library form is added once, and again after it was archived', async () => {
  const add = (key: string, to = db) => addLibraryForm(to, { orgId, key })
  expect(await add('Toolbox_Talk')).toEqual({ error: 'unknown_form' })
  const first = await add('toolbox_talk')
  if (!('template' in first)) throw new Error(first.error)
  const { id, name, settings, status } = first.template
  expect(first.created).toBe(true)
  expect(await add('toolbox_talk')).toEqual({ template: { id, name, settings, status }, created: false })
  await firm.admin.from('form_templates').update({ status: 'archived' }).eq('id', id)
  expect(await add('toolbox_talk')).toMatchObject({ created: true })

  const line = { cut: 1, arrives: true, writes: 0 }
  expect(await add('plant_prestart', clientOnBadLine(firm, 'manager', line))).toMatchObject({ created: true })
  const { data: plant } = await firm.admin.from('form_templates').select().eq('name', 'Plant Pre-start Check')
  expect(plant).toHaveLength(1)

  const older = failingOn('"library"', '23514', 'new row violates check constraint "form_templates_source_check"')
  expect(await add('hazard_report', older)).toMatchObject({
    created: true,
    template: { form_type: 'custom', source: 'user', settings: { library_key: 'hazard_report' } },
  })
})

test('a job gets its four registers once', async () => {
  const projectId = await newJob()
  await firm.add('compliance_registers', { project_id: projectId, doc_type: 'swms_register', title: 'Our own' })
  expect(await ensureComplianceRegisters(db, { orgId, projectId, userId })).toEqual({ created: 3 })
  expect(await ensureComplianceRegisters(db, { orgId, projectId })).toEqual({ created: 0 })
  const { data: registers } = await firm.admin.from('compliance_registers').select()
  expect(registers?.map(({ title, cadence }) => [title, cadence])).toEqual(
    expect.arrayContaining([
      ['Our own', null],
      ['Site sign-in register', 'day_close'],
      ['Induction register', 'day_close'],
      ['Incident register', 'hourly'],
    ]),
  )

  expect(await ensureComplianceRegisters(failingOn('registers', '42P01'), { orgId, projectId })).toEqual({
    created: 0,
    skipped: expect.stringMatching(/^compliance_registers is not there yet \(\d{14}_programme_and_site\)$/),
  })
  await expect(ensureComplianceRegisters(failingOn('registers', '42501'), { orgId, projectId })).rejects.toThrow(
    'no registers',
  )
})
