import { beforeEach, describe, expect, test } from 'vitest'
import { createLeadFollowUpTask } from '@/domain/crm/leads/lead-follow-ups'
import { mergeLeads } from '@/domain/crm/leads/lead-merge'
import { acceptQuoteVersion } from '@/domain/crm/quotes/accept-quote'
import type { Database } from '@/domain/shared/context'
import type { Row } from '@/domain/shared/tables'
import { clientOnBadLine, failingClient, overtakenClient } from '@/tests/failing-client'
import { testFirm } from '@/tests/firm'

const firm = await testFirm()

let kept: Row<'leads'>
let duplicate: Row<'leads'>

const addLead = (values: object) => firm.add('leads', { stage: 'enquiry', ...values })
beforeEach(async () => {
  kept = await addLead({ title: 'Smith deck', contract_value_estimate: 0, notes: 'Call after 5' })
  duplicate = await addLead({
    title: 'Deck Smith',
    contract_value_estimate: 900,
    notes: 'Old notes',
    first_responded_at: '2026-03-01T00:00:00+00:00',
  })
})

async function closeTask(taskId: string): Promise<boolean> {
  const { error } = await firm.admin.from('project_tasks').update({ status: 'dismissed' }).eq('id', taskId)
  return !error
}
const merge = (clients: { db?: Database; admin?: Database } = {}) =>
  mergeLeads(
    { db: firm.as('manager').db, admin: firm.admin, closeTask, ...clients },
    { orgId: firm.id, keepId: kept.id, mergeId: duplicate.id },
  )

const TABLES = [
  'lead_activities',
  'lead_quote_versions',
  'follow_up_tasks',
  'project_tasks',
  'documents',
  'email_log',
  'sms_log',
  'lead_contacts',
  'task_plans',
] as const

const leadsIn = async (table: (typeof TABLES)[number]) =>
  (await firm.admin.from(table as 'documents').select('lead_id')).data?.map((row) => row.lead_id)

async function fillDuplicate() {
  const lead_id = duplicate.id
  const company = await firm.add('companies', { name: 'Smith' })
  const [both, one] = [
    await firm.add('contacts', { name: 'Al', company_id: company.id }),
    await firm.add('contacts', { name: 'Bo', company_id: company.id }),
  ]
  await firm.add('lead_contacts', { lead_id: kept.id, contact_id: both.id })
  for (const contact of [both, one]) await firm.add('lead_contacts', { lead_id, contact_id: contact.id })
  await firm.add('lead_activities', { lead_id, type: 'note', content: 'Rang' })
  await firm.add('lead_quote_versions', { lead_id, status: 'draft' })
  await firm.add('follow_up_tasks', { lead_id })
  await firm.add('documents', { lead_id, name: 'Plan' })
  await firm.add('email_log', { lead_id })
  await firm.add('sms_log', { lead_id })
  await firm.add('task_plans', { lead_id })
  await firm.add('project_tasks', { lead_id, title: 'Private', private_to_user_id: firm.people.owner })
}

test('all that hangs on the duplicate moves, and a contact of both stays one', async () => {
  await fillDuplicate()
  const counted = TABLES.filter((table) => table !== 'task_plans')
  const once = Object.fromEntries(counted.map((table) => [table, 1]))
  expect(await merge()).toEqual({
    ok: true,
    kept: 'Smith deck',
    removed: 'Deck Smith',
    repointed: once,
    fields_backfilled: ['contract_value_estimate', 'first_responded_at'],
  })
  for (const table of TABLES) expect(new Set(await leadsIn(table)), table).toEqual(new Set([kept.id]))
  expect(await leadsIn('lead_contacts')).toHaveLength(2)
  const { data } = await firm.admin.from('leads').select('id, contract_value_estimate, notes')
  expect(data).toEqual([{ id: kept.id, contract_value_estimate: 900, notes: 'Call after 5' }])
  const activities = await firm.admin.from('lead_activities').select('content').order('created_at')
  expect(activities.data?.at(-1)?.content).toBe('Merged duplicate lead "Deck Smith" into this one.')
})

test('follow-ups take the key of the lead that stays, and of two for one step one is left', async () => {
  const task = (lead: Row<'leads'>, title: string, key = lead.id) =>
    firm.add('project_tasks', { lead_id: lead.id, title, source_kind: 'lead', source_id: key })
  await task(kept, 'Call')
  await task(duplicate, 'Call them')
  await task(duplicate, 'Check in', `${duplicate.id}:reengage`)
  expect(await merge()).toMatchObject({ repointed: { task_keys: 1, duplicate_follow_ups_dismissed: 1 } })
  const { data } = await firm.admin.from('project_tasks').select('title, status, source_id').order('title')
  expect(data).toMatchObject([
    { title: 'Call', status: 'todo' },
    { title: 'Call them', status: 'dismissed' },
    { title: 'Check in', status: 'todo', source_id: `${kept.id}:reengage` },
  ])
})

test("of the firm's own fields each is filled that the lead has no value for", async () => {
  const fields = (lead: Row<'leads'>, custom_fields: object) =>
    firm.admin
      .from('leads')
      .update({ custom_fields: custom_fields as never })
      .eq('id', lead.id)
  await fields(kept, { pool: true })
  await fields(duplicate, { pool: false, storeys: 2 })
  expect(await merge()).toMatchObject({ fields_backfilled: expect.arrayContaining(['custom_fields']) })
  const { data } = await firm.admin.from('leads').select('custom_fields').single()
  expect(data?.custom_fields).toEqual({ pool: true, storeys: 2 })
})

describe('a move that fails leaves the duplicate with what is still on it', () => {
  const requests = [
    ...TABLES.map((table) => `PATCH ${table}`),
    'GET project_tasks',
    'GET lead_contacts',
    'PATCH leads',
    'DELETE leads',
  ]
  test.each(requests)('%s', async (request) => {
    await fillDuplicate()
    const before = await Promise.all(TABLES.map(leadsIn))
    const broken = await failingClient(firm, request)
    const result = await merge({ db: broken, admin: broken })
    expect(result).toMatchObject({ ok: false, status: 500, repointed: expect.anything() })
    expect(result).not.toHaveProperty(['repointed', request.replace('PATCH ', '')])
    const after = await Promise.all(TABLES.map(leadsIn))
    expect(after.flat()).not.toContain(null)
    for (const [index, table] of TABLES.entries()) {
      if (table !== 'lead_activities') expect(after[index], table).toHaveLength(before[index]?.length ?? 0)
    }
    expect(await merge()).toMatchObject({ ok: true }) // and can be done again
    const told = await firm.admin.from('lead_activities').select('id').like('content', 'Merged duplicate lead%')
    expect(told.data).toHaveLength(1)
  })
})

test('a merge is told as done when the answer to its last write is lost', async () => {
  const db = clientOnBadLine(firm, 'manager', { cut: 3, arrives: true, writes: 0 })
  expect(await merge({ db })).toMatchObject({ ok: true, removed: 'Deck Smith' })
  expect((await firm.admin.from('leads').select('title')).data).toEqual([{ title: 'Smith deck' }])
})

describe('while leads are merged', () => {
  test('what somebody notes on the duplicate is not lost', async () => {
    const db = await overtakenClient(firm, 'POST lead_activities', () =>
      firm.add('lead_activities', { lead_id: duplicate.id, type: 'note', content: 'Wants a roof too' }),
    )
    expect(await merge({ db })).toMatchObject({ ok: true })
    expect(await leadsIn('lead_activities')).toEqual([kept.id, kept.id])
  })

  test('what somebody fills in on the lead that stays is kept', async () => {
    const own = { contract_value_estimate: 5000, custom_fields: { roof: 'tin' } }
    await firm.admin
      .from('leads')
      .update({ custom_fields: { roof: 'tiles', storeys: 2 } })
      .eq('id', duplicate.id)
    const admin = await overtakenClient(firm, 'PATCH documents', () =>
      firm.admin.from('leads').update(own).eq('id', kept.id),
    )
    expect(await merge({ admin })).toMatchObject({ ok: true })
    const { data } = await firm.admin.from('leads').select('contract_value_estimate, custom_fields').single()
    expect(data).toEqual({ contract_value_estimate: 5000, custom_fields: { roof: 'tin', storeys: 2 } })
  })

  describe('a quote that a client accepts wins its job', () => {
    let versionId: string
    beforeEach(async () => {
      const job = await firm.add('projects', { name: 'Deck', status: 'quoting' })
      await firm.admin.from('leads').update({ linked_project_id: job.id }).eq('id', duplicate.id)
      const quote = { lead_id: duplicate.id, status: 'submitted', sent_at: '2026-03-01T00:00:00Z', contract_value: 900 }
      versionId = (await firm.add('lead_quote_versions', quote)).id
    })
    const accept = (db = firm.admin) =>
      acceptQuoteVersion(
        { db, emit: async () => {} },
        { orgId: firm.id, versionId, method: 'portal', acceptedByName: 'Al' },
      )
    const isWon = async () => {
      const { data } = await firm.admin.from('projects').select('status, contract_sum').single()
      expect(data).toEqual({ status: 'pre-construction', contract_sum: 900 })
    }

    test('while the leads are merged', async () => {
      await merge({ admin: await overtakenClient(firm, 'PATCH documents', () => accept()) })
      await isWon()
      expect(await merge()).toMatchObject({ ok: true })
    })

    test.each(['enquiry', 'won'])('and its lead is not merged away before it is won, into one in %s', async (stage) => {
      await firm.admin.from('leads').update({ stage }).eq('id', kept.id)
      const db = await overtakenClient(firm, 'PATCH leads', async () => {
        expect(await merge()).toMatchObject({ status: 409, error: expect.stringMatching(/is won, so it is part of/) })
      })
      expect(await accept(db)).toMatchObject({ ok: true, notes: [] })
      await isWon()
    })

    test('and stays with its lead when the merge has just begun', async () => {
      const broken = await failingClient(firm, 'PATCH leads')
      const admin = await overtakenClient(firm, 'PATCH lead_activities', () => accept(broken))
      expect(await merge({ admin })).toMatchObject({
        status: 500,
        error: expect.stringMatching(/has accepted this quote/),
      })
      expect(await accept()).toMatchObject({ lead_won_now: true })
      await isWon()
      expect(await leadsIn('lead_quote_versions')).toEqual([duplicate.id])
    })

    test('and stays with its lead also when that was won since the merge began, while the other one is open', async () => {
      await firm.admin.from('leads').update({ linked_project_id: null }).eq('id', duplicate.id)
      const admin = await overtakenClient(firm, 'PATCH lead_activities', () => accept())
      expect(await merge({ admin })).toMatchObject({ error: expect.stringMatching(/has accepted this quote/) })
      expect(await leadsIn('lead_quote_versions')).toEqual([duplicate.id])
    })
  })

  test('a follow-up that somebody adds to the duplicate is the one of the lead that stays', async () => {
    const followUp = { organisation_id: firm.id, lead_id: duplicate.id, title: 'Ring' }
    const db = await overtakenClient(firm, 'POST lead_activities', () => createLeadFollowUpTask(firm.admin, followUp))
    expect(await merge({ db })).toMatchObject({ ok: true })
    await createLeadFollowUpTask(firm.admin, { ...followUp, lead_id: kept.id, title: 'Ring again' })
    expect((await firm.admin.from('project_tasks').select('title')).data).toEqual([{ title: 'Ring again' }])
  })

  test('somebody who merges them the same way at that moment leaves one note of it', async () => {
    const db = await overtakenClient(firm, 'POST lead_activities', async () => {
      expect(await merge()).toMatchObject({ ok: true })
    })
    expect(await merge({ db })).toMatchObject({ ok: false })
    expect(await leadsIn('lead_activities')).toEqual([kept.id])
  })

  test('somebody who merges them the other way round deletes neither', async () => {
    await firm.add('documents', { lead_id: duplicate.id, name: 'Plan' })
    const other = { orgId: firm.id, keepId: duplicate.id, mergeId: kept.id }
    const db = await overtakenClient(firm, 'DELETE leads', async () => {
      expect(await mergeLeads({ db: firm.admin, admin: firm.admin, closeTask }, other)).toMatchObject({ ok: true })
    })
    expect(await merge({ db })).toMatchObject({ ok: false })
    expect((await firm.admin.from('leads').select('id')).data).toEqual([{ id: duplicate.id }])
    expect(await leadsIn('documents')).toEqual([duplicate.id])
  })

  test('what somebody who merges them the other way round has moved so far is not lost', async () => {
    await firm.add('documents', { lead_id: duplicate.id, name: 'Plan' })
    const other = { orgId: firm.id, keepId: duplicate.id, mergeId: kept.id }
    const db = await overtakenClient(firm, 'DELETE leads', async () => {
      const admin = await failingClient(firm, 'PATCH email_log')
      expect(await mergeLeads({ db: firm.admin, admin, closeTask }, other)).toMatchObject({ status: 500 })
    })
    expect(await merge({ db })).toMatchObject({ ok: false })
    expect(await leadsIn('documents')).toEqual([duplicate.id])
  })
})

test('a job that was won never loses its only lead', async () => {
  const [smith, other] = [
    await firm.add('projects', { name: 'Smith', status: 'awarded' }),
    await firm.add('projects', { name: 'Other', status: 'quoting' }),
  ]
  const link = (lead: Row<'leads'>, linked_project_id: string) =>
    firm.admin.from('leads').update({ linked_project_id }).eq('id', lead.id)
  await link(duplicate, smith.id)
  await link(kept, other.id)
  const sentence = '“Deck Smith” is linked to the job “Smith”, which was won.'
  expect(await merge()).toMatchObject({ status: 409, error: expect.stringContaining(sentence) })
  expect(await merge({ admin: await failingClient(firm, 'GET projects') })).toMatchObject({ status: 500 })
  await link(kept, smith.id)
  expect(await merge()).toMatchObject({ ok: true })
})

test('a won lead stays in the win record', async () => {
  const mark = (lead: Row<'leads'>, stage: string) => firm.admin.from('leads').update({ stage }).eq('id', lead.id)
  await mark(duplicate, 'won')
  expect(await merge()).toMatchObject({ ok: false, status: 409 })
  await mark(kept, 'won')
  expect(await merge()).toMatchObject({ ok: true })
  expect(await merge()).toMatchObject({ status: 404, error: 'Both leads must exist in your organisation.' })
})
