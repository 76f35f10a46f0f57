import { beforeEach, expect, test, vi } from 'vitest'
import { type PersonName, testFirm } from '@/tests/firm'

const firm = await testFirm()
let printed: string[] = []
beforeEach(() => {
  printed = []
  vi.spyOn(console, 'info').mockImplementation((line) => void printed.push(String(line)))
})

async function issue(as: PersonName, jobId: string, body: object) {
  const answer = await firm.fetch(`/api/projects/${jobId}/sends`, {
    method: 'POST',
    headers: { authorization: `Bearer ${firm.token(as)}` },
    body: JSON.stringify(body),
  })
  return { status: answer.status, body: await answer.json() }
}

test('an order is issued, and its e-mail can be opened in a browser', async () => {
  const job = await firm.add('projects', { name: 'House' })
  const quote = await firm.add('documents', { project_id: job.id, name: 'Quote.pdf' })
  await firm.add('budget_lines', { project_id: job.id, trade: 'Roofing' })
  const order = {
    section: 'Roofing',
    scope: 'New roof <b>& gutters</b>',
    value: 900,
    recipients: [{ email: 'Jo@acme.test', company_name: 'Acme' }],
    quote_document_ids: [quote.id],
    attachment_document_ids: [quote.id],
  }
  expect(await issue('crew', job.id, order)).toMatchObject({ status: 403 })
  expect(await issue('owner', job.id, { ...order, scope: '' })).toEqual({
    status: 400,
    body: { error: 'Scope of works is required.' },
  })
  expect(await issue('owner', job.id, { ...order, reference_value: 800 })).toMatchObject({
    status: 422,
    body: { code: 'override_reason_required' },
  })

  expect(await issue('owner', job.id, order)).toMatchObject({ status: 200, body: { ok: true, sent: 1 } })
  const { data } = await firm.admin.from('work_orders').select('status, value')
  expect(data).toEqual([{ status: 'issued', value: 900 }])
  const link = /http:\/\/local\.test(\/web\/outbox\/\S+)/.exec(printed.join())?.[1] ?? ''
  const mail = await (await firm.fetch(link)).text()
  expect(mail).toContain('<dd>jo@acme.test</dd>')
  expect(mail).toContain('<dd>Quote.pdf</dd>')
  expect(mail).toContain('SCOPE OF WORKS\nNew roof &lt;b&gt;&amp; gutters&lt;/b&gt;')
  expect(mail).not.toContain('<b>')
  expect((await firm.fetch('/web/outbox/none')).status).toBe(404)
})
