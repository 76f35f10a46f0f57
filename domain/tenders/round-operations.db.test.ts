import { createClient } from '@supabase/supabase-js'
import { beforeEach, describe, expect, test } from 'vitest'
import type { IssueContext } from '@/domain/orders/sending/issue-package'
import type { Row } from '@/domain/shared/tables'
import { newId } from '@/domain/shared/tokens'
import { cancelTenderRound, cancelTenderSend } from '@/domain/tenders/cancel-tenders'
import { type ReviseTenderInput, reviseTenderSend } from '@/domain/tenders/revise-tender'
import { addTendererToRound, currentAttachments } from '@/domain/tenders/round-operations'
import { testFirm } from '@/tests/firm'
import { testOutbox } from '@/tests/outbox'

const firm = await testFirm()
const manager = firm.as('manager')
const ROUND = newId()

let outbox: ReturnType<typeof testOutbox>
let context: IssueContext
let job: Row<'projects'>
beforeEach(async () => {
  outbox = testOutbox()
  const actor = { userId: manager.userId, name: 'Max', email: 'max@firm.test' }
  context = { ...manager, actor, origin: 'https://pm.test', sendMail: outbox.sendMail }
  job = await firm.add('projects', { name: 'House', address: '1 Pier St' })
})

const addSend = (name: string, more: Partial<Row<'work_order_sends'>> = {}) =>
  firm.add('work_order_sends', {
    project_id: job.id,
    send_type: 'tender',
    status: 'sent',
    assignee_type: 'subcontractor',
    tender_group_id: ROUND,
    recipient_email: `${name}@x.test`,
    recipient_name: name,
    section: 'Roofing',
    scope: 'New roof',
    reply_token: `${name}${newId()}`,
    ...more,
  })
const stored = async ({ id }: Row<'work_order_sends'>) =>
  (await firm.admin.from('work_order_sends').select('*').eq('id', id).single()).data

describe('somebody who joins a round', () => {
  const join = (email = 'new@x.test') =>
    addTendererToRound(context, { project_id: job.id, tender_group_id: ROUND, recipient: { email } })

  test('gets the package as the others have it now', async () => {
    await addSend('old', { created_at: '2026-03-02T00:00:00Z' })
    const revised = { scope: 'New roof and gutters', revision: 2, due_date: '2026-04-01', plan_set_id: 'plan:b' }
    await addSend('revised', { ...revised, created_at: '2026-03-01T00:00:00Z' })
    await addSend('gone', { scope: 'Nothing', revision: 3, status: 'declined' })
    expect(await join()).toMatchObject({ ok: true, tender_group_id: ROUND })
    const { data } = await firm.admin.from('work_order_sends').select('*').eq('recipient_email', 'new@x.test')
    expect(data).toMatchObject([{ ...revised, revision: null, section: 'Roofing', status: 'sent' }])
    expect(await join('OLD@x.test')).toMatchObject({ ok: false, results: [{ duplicate: { status: 'sent' } }] })
  })

  test.each([
    [['sent', 'accepted'], 'awarded'],
    [['declined', 'cancelled'], 'cancelled'],
    [['declined'], 'not_live'],
    [[], 'not_found'],
  ])('comes too late when the invitations are %j', async (statuses, code) => {
    for (const status of statuses) await addSend(status, { status })
    await expect(join()).rejects.toMatchObject({ code })
  })
})

test('the drawings in force take the place of older ones among the documents', () => {
  const documents = [{ document_id: 'a' }, { name: 'No id' }, { document_id: 'plan:1', name: 'Rev A' }]
  const send = { sent_attachments: documents, plan_set_id: 'plan:2', plan_set_label: 'Rev B' }
  expect(currentAttachments(send).ids).toEqual(['a', 'plan:2'])
  expect(currentAttachments({ ...send, sent_attachments: [{ document_id: 'a' }] }).ids).toEqual(['plan:2', 'a'])
  expect(currentAttachments({ ...send, sent_attachments: 'none' }).sentAttachments).toEqual([
    { document_id: 'plan:2', name: 'Rev B', type: 'Plan set' },
  ])
})

describe('a revision', () => {
  const revise = (send: Row<'work_order_sends'>, input: Partial<ReviseTenderInput> = {}) =>
    reviseTenderSend(context, { project_id: job.id, send_id: send.id, ...input })

  test('tells what changed and on what the tenderer priced, and is recorded once it has gone', async () => {
    const revisions = [{ revision: 2, at: '2026-03-05T00:00:00+00:00' }]
    const send = await addSend('al', { status: 'quoted', revision: 2, revised_at: '2026-03-05T00:00:00Z', revisions })
    const submission = { status: 'submitted', price: 900, submitted_at: '2026-03-04T00:00:00Z' }
    await firm.add('tender_submissions', { work_order_send_id: send.id, ...submission })
    const change = { scope: 'New roof\nGutters', due_date: '2026-04-01' }
    const preview = await revise(send, { ...change, dry_run: true })
    expect(preview).toMatchObject({
      previous_revision: 2,
      revision: 3,
      priced_on_revision: 1,
      revision_recorded: false,
    })
    expect(outbox.sent).toEqual([])

    outbox.failNext({ ok: false })
    expect(await revise(send, change)).toMatchObject({ ok: false, error: 'The updated tender could not be sent.' })
    expect(await stored(send)).toEqual(send)

    expect(await revise(send, change)).toMatchObject({ ok: true, revision_recorded: true, sent_via: 'outbox' })
    expect(outbox.sent[0]?.subject).toMatch(/^Updated tender — revision 3 — Roofing · House \[Ref /)
    expect(outbox.sent[0]?.text).toMatch(/WHAT CHANGED\n- Scope of works: 1 line added\n- Quotes due: now 2026-04-01/)
    expect(await stored(send)).toMatchObject({
      ...change,
      status: 'quoted',
      revision: 3,
      revisions: [...revisions, { revision: 3, by: manager.userId, previous: { scope: 'New roof', due_date: null } }],
    })
  })

  test('of a held invitation sends it; its scope version stays with the same words only', async () => {
    const scope = await firm.add('project_scopes', { project_id: job.id })
    const version = await firm.add('project_scope_versions', { scope_id: scope.id, project_id: job.id, version: 1 })
    const send = await addSend('al', { status: 'not_sent', scope_version_id: version.id })
    expect(await revise(send)).toMatchObject({ change_lines: [], note: expect.stringMatching(/^We are re-issuing/) })
    expect(await stored(send)).toMatchObject({ status: 'sent', revision: 2, scope_version_id: version.id })
    await revise(send, { scope: 'Other' })
    expect(await stored(send)).toMatchObject({ revision: 3, scope_version_id: null })
  })

  test('keeps one that somebody else sent at the same moment, and never reopens the invitation', async () => {
    const send = await addSend('al', { status: 'not_sent' })
    const other = { revision: 2, at: '2026-03-09T00:00:00+00:00', note: 'Theirs' }
    context.sendMail = async () => {
      const theirs = { revision: 2, revised_at: other.at, revisions: [other], status: 'cancelled' }
      await firm.admin.from('work_order_sends').update(theirs).eq('id', send.id)
      return { ok: true }
    }
    expect(await revise(send, { note: 'Ours' })).toMatchObject({ revision_recorded: true })
    expect(await stored(send)).toMatchObject({ status: 'cancelled', revisions: [{ note: 'Theirs' }, { note: 'Ours' }] })
  })

  test('goes out with the files of the invitation, unless one was deleted since', async () => {
    const file = await firm.add('documents', { project_id: job.id, name: 'Specification' })
    const send = await addSend('al', { sent_attachments: [{ document_id: file.id, name: file.name }] })
    expect(await revise(send)).toMatchObject({ ok: true })
    expect(outbox.sent).toMatchObject([{ attachment_document_ids: [file.id] }])
    await firm.admin.from('documents').update({ deleted_at: '2026-03-02T00:00:00Z' }).eq('id', file.id)
    await expect(revise(send)).rejects.toThrow('"Specification" isn\'t one')
  })

  test.each<[Partial<Row<'work_order_sends'>>, Partial<ReviseTenderInput>, string]>([
    [{ status: 'cancelled' }, {}, 'cancelled'],
    [{ status: 'accepted' }, {}, 'awarded'],
    [{ status: 'declined' }, {}, 'not_live'],
    [{ send_type: 'work_order' }, {}, 'not_tender'],
    [{ scope: ' ' }, {}, 'invalid'],
    [{}, { scope: 'Tiles $90 a metre' }, 'priced_scope'],
    [{}, { attachment_document_ids: [newId()] }, 'invalid'],
    [{ recipient_email: 'a@b' }, {}, 'invalid'],
    [{}, { send_id: newId() }, 'not_found'],
  ])('of %j with %j is refused as %s', async (more, input, code) => {
    await expect(revise(await addSend('al', more), input)).rejects.toMatchObject({ code })
    expect(outbox.sent).toEqual([])
  })
})

describe('a cancelled round', () => {
  const cancel = (reason?: string) => cancelTenderRound(context, { project_id: job.id, tender_group_id: ROUND, reason })

  test('tells those who had the invitation, and leaves alone who was awarded meanwhile', async () => {
    const [told, held, won] = [
      await addSend('told'),
      await addSend('held', { status: 'not_sent' }),
      await addSend('won'),
    ]
    const award = firm.admin.from('work_order_sends').update({ status: 'accepted' }).eq('id', won.id)
    context.db = createClient('http://local.test', firm.publicKey, {
      accessToken: async () => firm.token('manager'),
      global: {
        fetch: async (input, init) => {
          if (init?.method === 'PATCH') await award // comes between the look at the round and its cancellation
          return firm.fetch(String(input), init)
        },
      },
      realtime: { transport: class {} as never },
    })
    const result = await cancel(` ${'x'.repeat(1500)} `)
    expect(result).toMatchObject({
      scope: 'round',
      cancelled_send_ids: [told.id, held.id],
      notified: 1,
      notice_failed: 0,
      results: [
        { send_id: told.id, cancelled: true, notice: 'sent' },
        { send_id: held.id, cancelled: true, notice: 'skipped_not_delivered' },
        { send_id: won.id, cancelled: false, notice: 'not_cancelled' },
      ],
    })
    expect(result.reason).toHaveLength(1000)
    expect(await stored(told)).toMatchObject({ status: 'cancelled', cancelled_by: manager.userId })
    expect(await stored(won)).toMatchObject({ status: 'accepted' })
    expect(outbox.sent).toMatchObject([
      { to: 'told@x.test', subject: expect.stringMatching(/^Tender cancelled — Roof/) },
    ])
  })

  test('tells everybody it can before a failure of the mail service goes on', async () => {
    await addSend('one')
    await addSend('two')
    outbox.failNext(new Error('Mail is down'))
    await expect(cancel()).rejects.toThrow('Mail is down')
    expect(outbox.sent.map(({ to }) => to)).toEqual(['two@x.test'])
  })

  test('is not one that is awarded, closed or unknown', async () => {
    await expect(cancel()).rejects.toMatchObject({ code: 'not_found' })
    const send = await addSend('one', { status: 'declined' })
    await expect(cancel()).rejects.toMatchObject({ code: 'not_live' })
    await firm.admin.from('work_order_sends').update({ status: 'accepted' }).eq('id', send.id)
    await expect(cancel()).rejects.toMatchObject({ code: 'awarded' })
  })
})

test('one invitation is cancelled by itself, and counts a notice that failed', async () => {
  const send = await addSend('one')
  const other = await addSend('two')
  outbox.failNext({ ok: false })
  const result = await cancelTenderSend(context, { project_id: job.id, send_id: send.id })
  expect(result).toMatchObject({
    scope: 'send',
    notice_failed: 1,
    results: [{ error: 'The notice could not be sent.' }],
  })
  expect([(await stored(send))?.status, (await stored(other))?.status]).toEqual(['cancelled', 'sent'])
})
