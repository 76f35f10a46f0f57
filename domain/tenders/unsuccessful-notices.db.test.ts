import { beforeEach, expect, test } from 'vitest'
import type { MailContext } from '@/domain/shared/mail-facilities'
import type { Row } from '@/domain/shared/tables'
import { newId } from '@/domain/shared/tokens'
import { notifyUnsuccessfulTenderers } from '@/domain/tenders/unsuccessful-notices'
import { clientOnBadLine } from '@/tests/failing-client'
import { testFirm } from '@/tests/firm'
import { testOutbox } from '@/tests/outbox'

const firm = await testFirm()
const manager = firm.as('manager')

let outbox: ReturnType<typeof testOutbox>
let job: Row<'projects'>
beforeEach(async () => {
  outbox = testOutbox()
  job = await firm.add('projects', { name: 'House', status: 'in_progress' })
})

let day = 1
const addSend = (name: string, more: Partial<Row<'work_order_sends'>> = {}) =>
  firm.add('work_order_sends', {
    project_id: job.id,
    send_type: 'tender',
    status: 'sent',
    recipient_email: `${name}@x.test`,
    section: 'Roofing',
    reply_token: `${name}-${newId()}`,
    created_at: new Date(Date.UTC(2026, 1, day++)).toISOString(),
    ...more,
  })
const notify = (awarded_send_id?: string, db = manager.db) => {
  const actor = { userId: manager.userId, name: 'Max', email: 'max@firm.test' }
  const context: MailContext = { ...manager, db, actor, origin: 'https://pm.test', sendMail: outbox.sendMail }
  return notifyUnsuccessfulTenderers(context, { project_id: job.id, awarded_send_id })
}

test('everybody else who was invited is told once, by one e-mail, whatever round they were in', async () => {
  const early = await addSend('loser', { status: 'quoted' })
  const won = await addSend('winner', { status: 'accepted', section: '2. Roofing' })
  const late = await addSend('loser', { section: '1. Roofing' })
  const declined = await addSend('declined', { status: 'declined' })
  const reasons: [Row<'work_order_sends'>, string][] = [
    [await addSend('winner'), 'awarded_company'],
    [await addSend('once', { status: 'declined', awarded_at: '2026-03-01T00:00:00Z' }), 'was_awarded'],
    [await addSend('off', { status: 'cancelled' }), 'cancelled'],
    [await addSend('held', { status: 'not_sent' }), 'not_delivered'],
    [await addSend('bad', { recipient_email: 'bad@x' }), 'not_delivered'],
    [await addSend('back', { status: 'quoted' }), 'withdrew'],
  ]
  await firm.add('tender_submissions', { work_order_send_id: reasons[5]?.[0].id ?? '', status: 'withdrawn', price: 5 })
  await addSend('tiler', { section: 'Tiling' })

  const run = await notify()
  expect(run).toMatchObject({ skipped: null, packages: 1, notified: 2, failed: 0 })
  expect(run.results).toMatchObject([
    { send_ids: expect.arrayContaining([early.id, late.id]), email: 'loser@x.test', notice: 'sent' },
    { send_ids: [declined.id], email: 'declined@x.test', notice: 'sent' },
  ])
  expect(run.not_notified).toEqual(reasons.map(([{ id }, reason]) => ({ send_id: id, reason })))
  const [priced, unpriced] = outbox.sent
  expect(priced?.subject).toContain('Tender outcome — 1. Roofing · House [Ref LOSER')
  expect(priced?.captureToken).toBe(late.reply_token)
  expect(priced?.text).toContain('your tender has not been successful')
  expect(unpriced?.text).toContain('no price is needed')

  const again = await notify(won.id)
  expect(again).toMatchObject({ notified: 0, results: [] })
  expect(again.not_notified.filter(({ reason }) => reason === 'already_notified')).toHaveLength(3)
})

test('whoever the e-mail failed for is told by the next run, and two runs at once tell nobody twice', async () => {
  await addSend('winner', { status: 'accepted' })
  const send = await addSend('loser')
  outbox.failNext(new Error('Mail is down'), { ok: false })
  for (const error of ['Mail is down', 'The notice could not be sent.']) {
    expect(await notify()).toMatchObject({ failed: 1, results: [{ send_ids: [send.id], notice: 'failed', error }] })
  }
  const runs = await Promise.all([notify(), notify()])
  expect(runs.map(({ notified }) => notified).sort()).toEqual([0, 1])
  expect(outbox.sent).toHaveLength(1)
})

test('the tenderer is told also when the answer to the claim is lost', async () => {
  await addSend('winner', { status: 'accepted' })
  await addSend('loser')
  const db = clientOnBadLine(firm, 'manager', { cut: 1, arrives: true, writes: 0 })
  expect(await notify(undefined, db)).toMatchObject({ notified: 1, failed: 0 })
})

test('nobody is told before there is an award on a job that is won', async () => {
  const send = await addSend('loser')
  expect(await notify()).toMatchObject({ skipped: 'no_award' })
  await addSend('winner', { status: 'accepted' })
  expect(await notify(send.id)).toMatchObject({ skipped: 'no_award' })
  await firm.admin.from('projects').update({ status: 'quoting' }).eq('id', job.id)
  expect(await notify()).toMatchObject({ skipped: 'not_won', results: [] })
  await firm.admin.from('projects').update({ organisation_id: firm.other.id }).eq('id', job.id)
  expect(await notify()).toMatchObject({ skipped: 'not_found' })
  expect(outbox.sent).toEqual([])
})
