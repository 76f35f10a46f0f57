import { describe, expect, test } from 'vitest'
import { deleteLead, leadDeleteRefusal } from '@/domain/crm/leads/lead-delete'
import { createLeadFollowUpTask } from '@/domain/crm/leads/lead-follow-ups'
import { acceptQuoteVersion } from '@/domain/crm/quotes/accept-quote'
import type { Database } from '@/domain/shared/context'
import { clientOnBadLine, failingClient, overtakenClient } from '@/tests/failing-client'
import { testFirm } from '@/tests/firm'

const firm = await testFirm()

const addLead = (values: object = {}) => firm.add('leads', { title: 'Deck', stage: 'estimating', ...values })
const remove = (leadId: string, clients: { db?: Database; admin?: Database } = {}) =>
  deleteLead({ ...firm.as('manager'), admin: firm.admin, ...clients }, { orgId: firm.id, leadId })

async function addFile(leadId: string, name: string, values: object = {}) {
  const path = `${firm.id}/${name}`
  await firm.admin.storage.from('documents').upload(path, new Blob(['paper']))
  return firm.add('documents', { lead_id: leadId, name, file_path: path, ...values })
}
const documents = async () => {
  const { data } = await firm.admin.from('documents').select('name, lead_id, project_id').order('name')
  return data
}
const files = async () => {
  const { data } = await firm.admin.storage.from('documents').list(firm.id)
  return data?.map(({ name }) => name).sort()
}

test.each([
  [{ title: 'Deck', stage: 'estimating' }, null],
  [{ title: 'Deck', stage: 'lost', project_status: 'quoting' }, null],
  [{ title: 'Deck', stage: 'won' }, '“Deck” is won. A won lead is part of your win record'],
  [{ stage: 'lost', project_status: 'awarded' }, 'This lead is linked to a job, which was won.'],
  [
    { title: 'Deck', stage: 'lost', project_status: 'completed', project_name: 'Smith' },
    '“Deck” is linked to the job “Smith”, which was won.',
  ],
])('%j may be deleted unless it is part of the win record', (lead, sentence) => {
  if (sentence === null) expect(leadDeleteRefusal(lead)).toBeNull()
  else expect(leadDeleteRefusal(lead)).toContain(sentence)
})

test('a lead without a job takes its documents and files with it, but not those of a job', async () => {
  const lead = await addLead()
  const job = await firm.add('projects', { name: 'Other job' })
  const paper = await addFile(lead.id, 'quote.pdf')
  await firm.add('lead_quote_versions', { lead_id: lead.id, status: 'submitted', document_id: paper.id })
  await firm.add('signature_requests', { document_id: paper.id, status: 'completed' })
  for (const log of ['email_log', 'sms_log'] as const) await firm.add(log, { lead_id: lead.id })
  await addFile(lead.id, 'plan.pdf', { project_id: job.id })
  await firm.admin.storage.from('documents').upload(`${firm.other.id}/theirs.pdf`, new Blob(['paper']))
  await firm.add('documents', { lead_id: lead.id, name: 'x', file_path: `${firm.other.id}/theirs.pdf` })

  expect(await remove(lead.id)).toEqual({
    ok: true,
    id: lead.id,
    title: 'Deck',
    documents_moved: 0,
    documents_removed: 2,
  })
  expect(await documents()).toEqual([{ name: 'plan.pdf', lead_id: null, project_id: job.id }])
  expect(await files()).toEqual(['plan.pdf'])
  expect((await firm.admin.storage.from('documents').list(firm.other.id)).data).toHaveLength(1)
  for (const log of ['email_log', 'sms_log'] as const) {
    expect((await firm.admin.from(log).select('id')).data, log).toEqual([])
  }
  const { data } = await firm.admin.from('domain_events').select('type, subject_id, payload')
  expect(data).toMatchObject([{ type: 'crm.lead.deleted', subject_id: lead.id, payload: { title: 'Deck' } }])
})

test('the documents of a lead with a job stay on the job, and its own open tasks go', async () => {
  const job = await firm.add('projects', { name: 'Smith', status: 'quoting' })
  const lead = await addLead({ linked_project_id: job.id })
  await addFile(lead.id, 'brief.pdf')
  await firm.add('project_tasks', { title: 'Call them', lead_id: lead.id })
  await firm.add('project_tasks', { title: 'Secret', lead_id: lead.id, private_to_user_id: firm.people.owner })
  await firm.add('project_tasks', { title: 'Order trusses', lead_id: lead.id, project_id: job.id })

  expect(await remove(lead.id)).toMatchObject({ ok: true, documents_moved: 1, documents_removed: 0 })
  expect(await documents()).toEqual([{ name: 'brief.pdf', lead_id: null, project_id: job.id }])
  expect(await files()).toEqual(['brief.pdf'])
  const { data } = await firm.admin.from('project_tasks').select('title, status').order('title')
  expect(data).toEqual([
    { title: 'Call them', status: 'dismissed' },
    { title: 'Order trusses', status: 'todo' },
    { title: 'Secret', status: 'dismissed' },
  ])
})

describe('whatever fails before the end, the lead stays with all that hangs on it', () => {
  test.each([
    'GET projects',
    'GET documents',
    'GET project_tasks',
    'GET email_log',
    'GET sms_log',
    'PATCH documents',
    'POST rpc/delete_lead',
  ])('%s', async (request) => {
    const job = await firm.add('projects', { name: 'Smith', status: 'quoting' })
    const lead = await addLead({ linked_project_id: job.id })
    await addFile(lead.id, 'brief.pdf')
    await firm.add('project_tasks', { title: 'Call them', lead_id: lead.id })
    const broken = await failingClient(firm, request)
    expect(await remove(lead.id, { db: broken, admin: broken })).toEqual({
      ok: false,
      status: 500,
      error: 'It is broken',
    })
    expect((await firm.admin.from('leads').select('id')).data).toHaveLength(1)
    expect(await documents()).toHaveLength(1)
    expect(await files()).toEqual(['brief.pdf'])
    expect((await firm.admin.from('project_tasks').select('status, lead_id')).data).toEqual([
      { status: 'todo', lead_id: lead.id },
    ])
  })
})

test('a lead whose answer is lost takes all along, as nobody could delete it again', async () => {
  const lead = await addLead()
  await addFile(lead.id, 'quote.pdf')
  await firm.add('project_tasks', { title: 'Call them', lead_id: lead.id })
  const db = clientOnBadLine(firm, 'manager', { cut: 1, arrives: true, writes: 0 })
  expect(await remove(lead.id, { db })).toMatchObject({ ok: true, documents_removed: 1 })
  expect(await files()).toEqual([])
  expect((await firm.admin.from('project_tasks').select('status')).data).toEqual([{ status: 'dismissed' }])
})

test('papers whose move to the job got no answer are moved all the same', async () => {
  const job = await firm.add('projects', { name: 'Smith', status: 'quoting' })
  const lead = await addLead({ linked_project_id: job.id })
  await addFile(lead.id, 'brief.pdf')
  const admin = clientOnBadLine(firm, 'manager', { cut: 1, arrives: false, writes: 0 })
  expect(await remove(lead.id, { admin })).toMatchObject({ ok: true, documents_moved: 1 })
  expect(await documents()).toEqual([{ name: 'brief.pdf', lead_id: null, project_id: job.id }])
})

test('a follow-up that somebody adds just before the lead is deleted goes with it', async () => {
  const lead = await addLead()
  const db = await overtakenClient(firm, 'POST rpc/delete_lead', () =>
    createLeadFollowUpTask(firm.admin, { organisation_id: firm.id, lead_id: lead.id, title: 'Ring' }),
  )
  expect(await remove(lead.id, { db })).toMatchObject({ ok: true })
  expect((await firm.admin.from('project_tasks').select('status')).data).toEqual([{ status: 'dismissed' }])
})

test('a paper that somebody files on the lead just before it is deleted goes to its job', async () => {
  const job = await firm.add('projects', { name: 'Smith', status: 'quoting' })
  const lead = await addLead({ linked_project_id: job.id })
  const db = await overtakenClient(firm, 'POST rpc/delete_lead', () => addFile(lead.id, 'contract.pdf'))
  expect(await remove(lead.id, { db })).toMatchObject({ ok: true })
  expect(await documents()).toEqual([{ name: 'contract.pdf', lead_id: null, project_id: job.id }])
})

test('the papers of a lead that gets a job just before it is deleted go there, with their files', async () => {
  const job = await firm.add('projects', { name: 'Smith', status: 'quoting' })
  const lead = await addLead()
  await addFile(lead.id, 'quote.pdf')
  const db = await overtakenClient(firm, 'POST rpc/delete_lead', () =>
    firm.admin.from('leads').update({ linked_project_id: job.id }).eq('id', lead.id),
  )
  expect(await remove(lead.id, { db })).toMatchObject({ documents_moved: 1, documents_removed: 0 })
  expect(await documents()).toEqual([{ name: 'quote.pdf', lead_id: null, project_id: job.id }])
  expect(await files()).toEqual(['quote.pdf'])
})

test.each([
  ['accepts the quote', false],
  ['accepts it, and the service stops before the lead is won', true],
])('a lead stays with its job when the client %s just before it is deleted', async (_case, stops) => {
  const job = await firm.add('projects', { name: 'Smith', status: 'quoting' })
  const lead = await addLead({ linked_project_id: job.id })
  const quote = await firm.add('lead_quote_versions', {
    lead_id: lead.id,
    status: 'submitted',
    sent_at: '2026-03-01',
    contract_value: 12_500,
  })
  const accept = async () =>
    acceptQuoteVersion(
      { ...firm.as('manager'), ...(stops && { db: await failingClient(firm, 'PATCH leads') }) },
      { orgId: firm.id, versionId: quote.id, method: 'portal', acceptedByName: 'Robin Hale' },
    )
  const db = await overtakenClient(firm, 'POST rpc/delete_lead', accept)
  expect(await remove(lead.id, { db })).toMatchObject({ status: 409, error: expect.stringContaining('won') })
  const { data } = await firm.admin.from('lead_quote_versions').select('status')
  expect(data).toEqual([{ status: 'accepted' }])
})

test('a lead is deleted only by its own firm, and not while its job is won', async () => {
  const job = await firm.add('projects', { name: 'Smith', status: 'awarded' })
  const lead = await addLead({ stage: 'lost', linked_project_id: job.id })
  expect(await remove(lead.id)).toMatchObject({ status: 409 })
  expect(await remove('')).toMatchObject({ status: 400, error: 'Which lead?' })
  const theirs = { orgId: firm.other.id, leadId: lead.id }
  expect(await deleteLead({ db: firm.admin, admin: firm.admin }, theirs)).toMatchObject({ status: 404 })
})
