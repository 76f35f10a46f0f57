import { beforeEach, describe, expect, test } from 'vitest'
import { type ResendInput, resendWorkOrderSend } from '@/domain/orders/sending/resend-send'
import type { Row } from '@/domain/shared/tables'
import { newId } from '@/domain/shared/tokens'
import { testFirm } from '@/tests/firm'
import { testOutbox } from '@/tests/outbox'

const firm = await testFirm()
const manager = firm.as('manager')
const QUOTE = newId()

let outbox: ReturnType<typeof testOutbox>
let job: Row<'projects'>
let company: Row<'companies'>
beforeEach(async () => {
  outbox = testOutbox()
  job = await firm.add('projects', { name: 'House', address: '1 Pier St' })
  company = await firm.add('companies', { name: 'Acme', email: 'old@acme.test' })
})

const addSend = (more: Partial<Row<'work_order_sends'>> = {}) =>
  firm.add('work_order_sends', {
    project_id: job.id,
    send_type: 'tender',
    status: 'not_sent',
    assignee_type: 'subcontractor',
    assignee_id: company.id,
    recipient_email: 'old@acme.test',
    section: 'Roofing',
    scope: 'New roof',
    reply_token: 'abcdefgh-token',
    ...more,
  })
const resend = (send: Row<'work_order_sends'>, input: Partial<ResendInput> = {}) => {
  const actor = { userId: manager.userId, name: 'Max', email: 'max@firm.test' }
  const context = { ...manager, actor, origin: 'https://pm.test', sendMail: outbox.sendMail }
  return resendWorkOrderSend(context, { send_id: send.id, project_id: job.id, ...input })
}
const stored = async ({ id }: Row<'work_order_sends'>) =>
  (await firm.admin.from('work_order_sends').select('*').eq('id', id).single()).data

describe('a tender', () => {
  test('that was held goes out, to the corrected address, with the documents it had', async () => {
    const send = await addSend({
      ready_to_send_at: '2026-03-01T00:00:00Z',
      invite_note: ' Call first ',
      sent_attachments: [
        { document_id: '' },
        null,
        ...Array.from({ length: 9 }, (_, at) => ({ document_id: `d${at}` })),
      ],
    })
    expect(await resend(send, { email: ' new@acme.test ', update_partner: true })).toEqual({
      email: 'new@acme.test',
      ok: true,
      work_order_id: null,
      work_order_send_id: send.id,
      po_number: null,
      portal_url: 'https://pm.test/tender/abcdefgh-token',
      ref: 'ABCDEFGH',
      sent_via: 'outbox',
      changed_email: true,
      partner_updated: true,
    })
    expect(await stored(send)).toMatchObject({
      status: 'sent',
      ready_to_send_at: null,
      recipient_email: 'new@acme.test',
    })
    expect(outbox.sent).toMatchObject([
      {
        to: 'new@acme.test',
        replyTo: ['max@firm.test'],
        captureToken: 'abcdefgh-token',
        captureEntityType: 'tender',
        attachment_document_ids: ['d0', 'd1', 'd2', 'd3', 'd4', 'd5', 'd6', 'd7'],
      },
    ])
    expect(outbox.sent[0]?.text).toMatch(/Site: 1 Pier St.*Notes: Call first/s)
    const { data } = await firm.admin.from('companies').select('email').eq('id', company.id).single()
    expect(data?.email).toBe('new@acme.test')
  })

  test('whose e-mail fails again is not sent; one that was opened stays so', async () => {
    for (const [status, after] of [
      ['sent', 'not_sent'],
      ['opened', 'opened'],
    ]) {
      const send = await addSend({ status: status ?? '', reply_token: newId() })
      outbox.failNext({ ok: false, error: 'Mailbox full.' })
      const result = await resend(send, { email: 'OLD@acme.test' })
      expect(result).toMatchObject({ ok: false, error: 'Mailbox full.', changed_email: false })
      expect(await stored(send)).toMatchObject({ status: after, recipient_email: 'old@acme.test' })
    }
  })

  test.each([
    [{ status: 'declined' }, {}, "This tender is already declined — it can't be sent again."],
    [{}, { email: 'a,b@acme.test' }, '"a,b@acme.test" isn\'t a valid email address.'],
    [{}, { email: 'jo@acme.x' }, '"jo@acme.x" isn\'t a valid email address.'],
    [{}, { project_id: newId() }, 'Send not found on this project.'],
  ])('%j, sent again with %j, is refused', async (send, input, message) => {
    await expect(resend(await addSend(send), input)).rejects.toThrow(message)
    expect(outbox.sent).toEqual([])
  })
})

describe('an order', () => {
  async function addOrder(more: Partial<Row<'work_orders'>> = {}) {
    const line = await firm.add('budget_lines', { project_id: job.id, trade: 'Roofing' })
    const order = await firm.add('work_orders', {
      project_id: job.id,
      status: 'draft',
      assignee_type: 'subcontractor',
      assignee_id: company.id,
      budget_line_id: line.id,
      section: 'Roofing',
      value: 900,
      po_number: 'PO-7',
      quote_document_ids: [QUOTE],
      ...more,
    })
    const send = await addSend({ send_type: 'work_order', work_order_id: order.id, value: 900, reply_token: newId() })
    const now = async () => ({
      order: (await firm.admin.from('work_orders').select('*').eq('id', order.id).single()).data?.status,
      committed:
        (await firm.admin.from('budget_lines').select('*').eq('id', line.id).single()).data?.committed_cost ?? 0,
    })
    return { order, send, now }
  }

  test('that is delivered at last is issued, counts as committed, and engages the company', async () => {
    const { order, send, now } = await addOrder()
    outbox.failNext({ ok: false })
    expect(await resend(send)).toMatchObject({ ok: false })
    expect(await now()).toEqual({ order: 'draft', committed: 0 })
    const result = await resend(send)
    expect(result).toMatchObject({ ok: true, portal_url: null, po_number: 'PO-7', work_order_id: order.id })
    expect(result).not.toHaveProperty('error')
    expect(await now()).toEqual({ order: 'issued', committed: 900 })
    const { data } = await firm.admin.from('subcontractor_engagements').select('company_id')
    expect(data).toEqual([{ company_id: company.id }])
  })

  test('that changed since its e-mail failed goes out as it is issued', async () => {
    const { send, now } = await addOrder({ value: 1200, scope: 'New roof and gutters', due_date: '2026-05-01' })
    expect(await resend(send)).toMatchObject({ ok: true })
    expect(outbox.sent[0]?.text).toMatch(/Value: \$1,200\nDue: 2026-05-01\n.*New roof and gutters/s)
    expect(await stored(send)).toMatchObject({ status: 'sent', value: 1200, scope: 'New roof and gutters' })
    expect(await now()).toEqual({ order: 'issued', committed: 1200 })
  })

  test('that is for another company now is issued to nobody else; one that is issued can be sent again', async () => {
    const { id: assignee_id } = await firm.add('companies', { name: 'Other' })
    const draft = await addOrder({ assignee_id })
    await expect(resend(draft.send)).rejects.toThrow('Purchase order PO-7 is for a different company now.')
    expect(outbox.sent).toEqual([])
    const issued = await addOrder({ assignee_id, status: 'issued' })
    expect(await resend(issued.send)).toMatchObject({ ok: true })
  })

  test('that was accepted stays so', async () => {
    const { send, now } = await addOrder({ status: 'accepted' })
    expect(await resend(send)).toMatchObject({ ok: true })
    expect(await now()).toMatchObject({ order: 'accepted' })
  })

  test('that was cancelled keeps no tender from being sent again', async () => {
    const { order } = await addOrder({ status: 'cancelled' })
    expect(await resend(await addSend({ work_order_id: order.id }))).toMatchObject({ ok: true })
  })

  test('that may not be issued is not delivered', async () => {
    const cancelled = await addOrder({ status: 'cancelled' })
    await expect(resend(cancelled.send)).rejects.toThrow(
      "This purchase order is already cancelled — it can't be sent again.",
    )
    const declined = await addOrder()
    await addSend({ status: 'declined', work_order_id: declined.order.id, reply_token: newId() })
    await expect(resend(declined.send, { email: 'new@acme.test' })).rejects.toThrow('was declined')
    expect(await stored(declined.send)).toMatchObject({ recipient_email: 'old@acme.test' })
    expect(outbox.sent).toEqual([])
  })
})
