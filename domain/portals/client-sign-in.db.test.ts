import { createClient } from '@supabase/supabase-js'
import { describe, expect, test } from 'vitest'
import {
  clientSignInUrl,
  linkStatus,
  manageClientSignIn,
  markClientInviteSent,
  RETIRED_LINK_MESSAGE,
} from '@/domain/portals/client-sign-in'
import { acceptPortalAccess } from '@/domain/portals/portal-eligibility'
import type { Schema } from '@/domain/shared/tables'
import { newId } from '@/domain/shared/tokens'
import { NOW, testFirm } from '@/tests/firm'

const ORIGIN = 'https://pm.test'

test.each([
  ['', '/portal/a%2Fb'],
  ['tab=claims', '/portal/a%2Fb?tab=claims'],
  ['#plans', '/portal/a%2Fb#plans'],
])('the link to a job, with %j', (suffix, next) => {
  const url = new URL(clientSignInUrl(ORIGIN, 'a/b', 'jo@home.test', suffix))
  expect([url.pathname, Object.fromEntries(url.searchParams)]).toEqual(['/login/code', { email: 'jo@home.test', next }])
})

test.each([
  [{ revoked_at: '2026-01-01', expires_at: '2030-01-01' }, 'revoked'],
  [{ expires_at: NOW.toISOString() }, 'expired'],
  [{ expires_at: 'soon' }, 'active'],
  [null, 'active'],
])('the link %j is %s', (row, expected) => expect(linkStatus(row, NOW)).toBe(expected))

describe('a client of a job', async () => {
  const firm = await testFirm()
  const { db, orgId } = firm.as('manager')

  async function listed(email: string | null = ' Jo@Home.test ') {
    const job = await firm.add('projects', { name: 'House', project_number: 'P-7' })
    const contact = await firm.add('contacts', { name: 'Jo', email })
    const access = await firm.add('client_project_access', { project_id: job.id, contact_id: contact.id })
    const act = (body: object, through = db) =>
      manageClientSignIn(through, { projectId: job.id, orgId, origin: ORIGIN }, { access_id: access.id, ...body })
    return { job, contact, act }
  }

  test('is invited with an e-mail that the caller sends', async () => {
    const { job, contact, act } = await listed()
    const url = clientSignInUrl(ORIGIN, job.id, 'jo@home.test')
    expect(await act({ action: 'link' })).toEqual({ ok: true, url })
    const answer = await act({ action: 'send', message: ` ${'x'.repeat(2000)}yz` })
    expect(answer).toMatchObject({ ok: true, url, send: { to: 'jo@home.test' }, invite_id: expect.any(String) })
    if (!('send' in answer)) throw new Error('no e-mail')
    expect(answer.send.subject).toBe('Harbour Build shared your job with you')
    expect(answer.send.text).toContain('House · P-7')
    expect(answer.send.text).toMatch(/Hi Jo,.*x{2000}\n/s)
    await markClientInviteSent(db, { inviteId: answer.invite_id, orgId, at: NOW.toISOString() })
    const { data } = await firm.admin.from('portal_invites').select('*')
    expect(data).toMatchObject([
      { id: answer.invite_id, email: 'jo@home.test', project_ids: [job.id], contact_id: contact.id },
    ])
    expect(new Date(data?.[0]?.last_sent_at ?? '')).toEqual(NOW)
  })

  test('gets no link while removed', async () => {
    const { act } = await listed()
    expect(await act({ action: 'revoke' })).toEqual({ ok: true, removed: true })
    expect(await act({ action: 'revoke' })).toEqual({ ok: true, removed: true })
    const error = 'Their access to this job was removed. Allow it again first.'
    expect(await act({ action: 'send' })).toEqual({ ok: false, status: 409, code: 'removed', error })
    expect(await act({ action: 'allow' })).toEqual({ ok: true, allowed: true })
    expect(await act({ action: 'link' })).toMatchObject({ ok: true })
  })

  test('is not invited again by a colleague who sends while they are removed', async () => {
    const client = { id: firm.people.client, email: firm.email('client') }
    for (let step = 1, isReached = true; isReached; step++) {
      const { job, act } = await listed(client.email)
      isReached = false
      let requests = 0
      const sending = createClient<Schema>('http://local.test', firm.publicKey, {
        accessToken: async () => firm.token('manager'),
        global: {
          fetch: async (input, init) => {
            if (++requests === step) {
              isReached = true
              expect(await act({ action: 'revoke' })).toEqual({ ok: true, removed: true })
            }
            const { pathname, search } = new URL(String(input))
            return firm.fetch(pathname + search, init)
          },
        },
        realtime: { transport: class {} as never },
      })
      await act({ action: 'send' }, sending)
      await acceptPortalAccess(firm.admin, client)
      const { data } = await firm.admin.from('client_project_members').select('user_id').eq('project_id', job.id)
      expect(data, `removed before step ${step}`).toEqual(isReached ? [] : [{ user_id: client.id }])
    }
  })

  test.each([
    [{ action: undefined }, 400, "action must be one of 'link', 'send', 'revoke', 'allow'"],
    [{ action: 'rotate', access_id: undefined }, 410, RETIRED_LINK_MESSAGE],
    [{ action: 'link', target: 'project' }, 410, RETIRED_LINK_MESSAGE],
    [{ action: 'link', access_id: '' }, 400, 'access_id is required: the client contact on the job'],
    [{ action: 'link', access_id: newId() }, 404, 'That contact is not on this project.'],
    [{ action: 'link' }, 400, 'This contact has no email address. Add one in Contacts.'],
  ])('%j is refused', async (body, status, error) => {
    const { act } = await listed(null)
    expect(await act(body)).toMatchObject({ ok: false, status, error })
  })

  test('belongs to one firm', async () => {
    const { act } = await listed()
    expect(await act({ action: 'revoke' }, firm.as('outsider').db)).toMatchObject({ error: 'Project not found.' })
  })
})
