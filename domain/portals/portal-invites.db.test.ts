import { describe, expect, test } from 'vitest'
import {
  acceptPortalInvites,
  isMissingRelation,
  normalisePortalEmail,
  removeJobFromClientInvites,
  subcontractorGrantsFor,
  subcontractorPortalHolders,
  upsertPortalInvite,
} from '@/domain/portals/portal-invites'
import { newId } from '@/domain/shared/tokens'
import { testFirm } from '@/tests/firm'

test.each([
  [' Jo.B@Firm.Test ', 'jo.b@firm.test'],
  [`${'a'.repeat(245)}@firm.test`, null],
  ['jo@firm', null],
  ['jo@a@firm.test', null],
  ['"jo"@firm.test', null],
  ['jo @firm.test', null],
  [null, null],
])('address %j', (given, expected) => expect(normalisePortalEmail(given)).toBe(expected))

test.each([
  [{ code: '42P01' }, true],
  [{ message: 'Could not find the column in the Schema Cache' }, true],
  [{ code: '23503', message: 'violates foreign key constraint' }, false],
  [null, false],
])('missing relation %j', (error, expected) => expect(isMissingRelation(error)).toBe(expected))

describe('invitations', async () => {
  const firm = await testFirm()
  const EMAIL = firm.email('client')
  const { db } = firm.as('manager')
  const client = { id: firm.people.client, email: EMAIL.toUpperCase() }

  const job = async (name: string, owner = firm.id) => (await firm.add('projects', { name, organisation_id: owner })).id
  const company = async () => (await firm.add('companies', { name: 'Acme Roofing' })).id
  const invite = (projectIds: (string | null)[], more = {}) =>
    upsertPortalInvite(db, { orgId: firm.id, email: EMAIL, hat: 'client', projectIds, ...more })
  const stored = async () => {
    const { data } = await firm.admin.from('portal_invites').select('*').order('created_at')
    return data ?? []
  }
  const jobsOfClient = async () => {
    const { data } = await firm.admin.from('client_project_members').select('project_id').eq('user_id', client.id)
    return (data ?? []).map(({ project_id }) => project_id).sort()
  }

  test('share nothing that is not the organisation’s', async () => {
    const foreign = await job('Theirs', firm.other.id)
    expect(await invite([foreign], { email: 'x' })).toEqual({ ok: false, reason: 'bad_email' })
    expect(await invite([null, ''])).toEqual({ ok: false, reason: 'nothing_to_share' })
    expect(await invite([foreign])).toEqual({ ok: false, reason: 'not_this_org' })
    expect(await invite([], { hat: 'subcontractor' })).toEqual({ ok: false, reason: 'nothing_to_share' })
    expect(await invite([], { hat: 'toString', companyId: newId() })).toMatchObject({ reason: 'nothing_to_share' })
    expect(await invite([], { hat: 'subcontractor', companyId: newId() })).toMatchObject({ reason: 'not_this_org' })
    expect(await stored()).toEqual([])
  })

  test('are widened, and let in at once who had accepted', async () => {
    const [first, second, third] = [await job('1'), await job('2'), await job('3')]
    const contact = await firm.add('contacts', { name: 'Cleo' })
    const created = await invite([first, await job('Theirs', firm.other.id)], { contactId: contact.id })
    expect(created).toMatchObject({ ok: true, created: true, granted: false })
    expect(await invite([second, first])).toMatchObject({ ok: true, created: false, granted: false })
    expect(await acceptPortalInvites(db, client)).toEqual({ accepted: 1 })
    expect(await acceptPortalInvites(db, client)).toEqual({ accepted: 0 })
    expect(await invite([third])).toMatchObject({ created: false, granted: true })
    expect(await jobsOfClient()).toEqual([first, second, third].sort())
    expect(await stored()).toMatchObject([
      { email: EMAIL, project_ids: [first, second, third], contact_id: contact.id, accepted_user_id: client.id },
    ])
  })

  test('say when they were not written', async () => {
    const first = await job('1')
    const refused = { ok: false, reason: 'error', message: expect.stringContaining('violates') }
    expect(await invite([first], { contactId: newId() })).toEqual(refused)
    await invite([first])
    expect(await invite([await job('2')], { contactId: newId() })).toEqual(refused)
    expect(await stored()).toMatchObject([{ project_ids: [first] }])
  })

  test('lose a job, and end with the last one', async () => {
    const [first, second] = [await job('1'), await job('2')]
    const contact = await firm.add('contacts', { name: 'Cleo' })
    await invite([first, second])
    await invite([first], { email: 'old@firm.test', contactId: contact.id })
    await invite([first], { email: 'other@firm.test' })
    const remove = (projectId: string) =>
      removeJobFromClientInvites(db, { orgId: firm.id, projectId, email: EMAIL, contactId: contact.id })
    expect(await remove(first)).toBe(2)
    expect(await stored()).toMatchObject([
      { email: EMAIL, project_ids: [second], revoked_at: null },
      { email: 'old@firm.test', revoked_at: expect.any(String) },
      { email: 'other@firm.test', project_ids: [first], revoked_at: null },
    ])
    expect(await remove(second)).toBe(1)
    expect(await remove(second)).toBe(0)
    expect(await acceptPortalInvites(db, client)).toEqual({ accepted: 0 })
  })

  test('changed by several people at once lose nothing, and bring no job back', async () => {
    const [gone, kept, ...more] = [await job('1'), await job('2'), await job('3'), await job('4')]
    await invite([gone, kept])
    await Promise.all([
      ...more.map((id) => invite([id])),
      removeJobFromClientInvites(db, { orgId: firm.id, projectId: gone, email: EMAIL }),
    ])
    const [{ project_ids } = { project_ids: [] }, ...others] = await stored()
    expect(others).toEqual([])
    expect(project_ids.sort()).toEqual([kept, ...more].sort())
  })

  test('give a subcontractor the portal of one company', async () => {
    const companyId = await company()
    const contact = await firm.add('contacts', { name: 'Cleo' })
    const order = { hat: 'subcontractor', companyId, reason: 'order' }
    await invite([], { ...order, contactId: contact.id })
    await invite([], { ...order, email: 'new@acme.test' })
    expect(await acceptPortalInvites(db, client)).toEqual({ accepted: 1 })
    const [grant] = await subcontractorGrantsFor(db, client.id)
    expect(grant).toMatchObject({ company_id: companyId, contact_id: contact.id })
    expect(await subcontractorPortalHolders(db, { orgId: firm.id, companyId })).toEqual({
      available: true,
      holders: [
        { email: EMAIL, grant_id: grant?.id },
        { email: 'new@acme.test', grant_id: null },
      ],
    })

    await firm.admin
      .from('subcontractor_portal_members')
      .update({ revoked_at: '2026-03-01' })
      .eq('id', grant?.id ?? '')
    expect(await subcontractorGrantsFor(db, client.id)).toEqual([])
    expect(await invite([], order)).toMatchObject({ granted: true })
    expect(await subcontractorGrantsFor(db, client.id)).toEqual([{ ...grant, contact_id: null }])
    expect(await subcontractorPortalHolders(db, { orgId: firm.id })).toEqual({ available: false, holders: [] })
  })
})
