import { beforeEach, describe, expect, test } from 'vitest'
import { type ComplianceContext, complianceLink, requestCompliance } from '@/domain/orders/order/compliance-request'
import { activateAwardedEngagements } from '@/domain/orders/order/engagements'
import type { Row } from '@/domain/shared/tables'
import { newId } from '@/domain/shared/tokens'
import { clientOnBadLine } from '@/tests/failing-client'
import { NOW, testFirm } from '@/tests/firm'
import { testOutbox } from '@/tests/outbox'

const firm = await testFirm()
const manager = firm.as('manager')
const EXPIRY = '2026-04-09T00:00:00.000Z'

let outbox: ReturnType<typeof testOutbox>
let job: Row<'projects'>
let company: Row<'companies'>
let context: ComplianceContext
beforeEach(async () => {
  outbox = testOutbox()
  const { sendMail } = outbox
  context = { ...manager, siteUrl: 'https://pm.test//', sendMail, branding: { orgName: 'Harbour Build' } }
  job = await firm.add('projects', { name: 'House', status: 'awarded' })
  company = await firm.add('companies', { name: 'Acme & Sons', email: 'office@acme.test' })
})

const engage = (more: Partial<Row<'subcontractor_engagements'>> = {}) =>
  firm.add('subcontractor_engagements', { project_id: job.id, company_id: company.id, ...more })
const stored = async (id: string) =>
  (await firm.admin.from('subcontractor_engagements').select('*').eq('id', id).single()).data
const links = async () =>
  (await firm.admin.from('subcontractor_compliance_tokens').select('*').order('created_at')).data ?? []

describe('a won job', () => {
  const award = (section = 'Electrical', assignee_id = company.id, project_id = job.id) =>
    firm.add('work_order_sends', {
      project_id,
      send_type: 'tender',
      status: 'accepted',
      section,
      assignee_type: 'subcontractor',
      assignee_id,
      reply_token: newId(),
    })
  const activate = (compliance: ComplianceContext | null = context) =>
    activateAwardedEngagements({ ...manager, compliance }, job.id)

  test('puts each awarded company on the site list once, and asks for its documents', async () => {
    await award()
    await award('Solar')
    const invited = await firm.add('companies', { name: 'Invited' })
    await award('Data', invited.id)
    await engage({ company_id: invited.id, status: 'invited' })
    const shed = await firm.add('projects', { name: 'Shed', status: 'awarded' })
    const awardedThere = await firm.add('companies', { name: 'Of the shed' })
    await award('Data', awardedThere.id, shed.id)
    await engage({ company_id: awardedThere.id })
    const { id } = await engage({ status: null })
    const { project_won, activated } = await activate()
    expect(project_won).toBe(true)
    expect(activated).toMatchObject([
      { engagement_id: id, awarded_now: true, error: null, compliance: { requested: true, email_sent: true } },
    ])
    expect(outbox.sent).toHaveLength(1)
    expect(await stored(id)).toMatchObject({ compliance_email: 'office@acme.test' })
    expect(new Date((await stored(id))?.awarded_at ?? '')).toEqual(NOW)
    expect(await activate()).toEqual({ project_won: true, activated: [] })
  })

  test('says what could not be asked for', async () => {
    await award()
    await engage()
    await firm.admin.from('companies').update({ email: null }).eq('id', company.id)
    expect((await activate()).activated).toMatchObject([
      { awarded_now: true, compliance: { requested: false, error: expect.stringContaining('No recipient email') } },
    ])
  })

  test('is waited for', async () => {
    await award()
    const { id } = await engage()
    await firm.admin.from('projects').update({ status: 'tender' }).eq('id', job.id)
    expect(await activate(null)).toEqual({ project_won: false, activated: [] })
    expect(await stored(id)).toMatchObject({ awarded_at: null })
    await firm.admin.from('projects').update({ status: 'awarded' }).eq('id', job.id)
    expect((await activate(null)).activated).toMatchObject([{ awarded_now: true, compliance: null }])
  })
})

describe('asking for documents', () => {
  const ask = (engagement_id: string, recipient_email?: string) =>
    requestCompliance(context, { engagement_id, project_id: job.id, ...(recipient_email && { recipient_email }) })

  test('sends a link for 30 days, and a new one ends the old', async () => {
    const { id } = await engage()
    const first = await ask(id, ' Jo@Acme.test ')
    const [link] = await links()
    expect(first).toMatchObject({
      link: complianceLink('https://pm.test', link?.token ?? ''),
      recipient_email: 'Jo@Acme.test',
      expires_at: EXPIRY,
      awarded_at: NOW.toISOString(),
      awarded_now: true,
      prior_tokens_expired: 0,
    })
    expect(link?.token).toMatch(/^[\w-]{43}$/)
    const [mail] = outbox.sent
    expect(mail).toMatchObject({ to: 'Jo@Acme.test', subject: 'Compliance documents required — Acme & Sons' })
    expect(mail?.html).toContain('Acme &amp; Sons has been awarded work on our project.')
    expect(mail?.text).toContain('Acme & Sons has been awarded work on our project.')
    expect(mail?.text).toContain('This job is also in your Tarnel portal')

    outbox.failNext({})
    const second = await ask(id)
    expect(second).toMatchObject({
      recipient_email: 'office@acme.test',
      awarded_now: false,
      email_sent: false,
      email_error: 'Email send failed',
      prior_tokens_expired: 1,
    })
    expect(new Date(second.awarded_at ?? '')).toEqual(NOW)
    expect((await links()).map(({ expires_at }) => new Date(expires_at))).toEqual([NOW, new Date(EXPIRY)])
  })

  test('by two people at once leaves one link that counts', async () => {
    const { id } = await engage()
    await Promise.all([ask(id), ask(id)])
    const expiries = (await links()).map(({ expires_at }) => new Date(expires_at))
    expect(expiries.sort((one, other) => one.getTime() - other.getTime())).toEqual([NOW, new Date(EXPIRY)])
  })

  test.each([true, false])('puts them on the site list on a poor line too (the write arrives: %s)', async (arrives) => {
    const { id } = await engage()
    const db = clientOnBadLine(firm, 'manager', { cut: 3, arrives, writes: 0 })
    expect(await requestCompliance({ ...context, db }, { engagement_id: id })).toMatchObject({ awarded_now: true })
    expect(await stored(id)).toMatchObject({ awarded_at: expect.any(String), compliance_email: 'office@acme.test' })
  })

  test('goes to the primary contact, else the company, else where it went last', async () => {
    const { id } = await engage()
    const contact = { company_id: company.id, is_primary: true }
    const primary = await firm.add('contacts', { ...contact, name: 'Jo', email: 'jo@acme.test' })
    expect((await ask(id)).recipient_email).toBe('jo@acme.test')
    await firm.admin.from('contacts').delete().eq('id', primary.id)
    await firm.admin.from('companies').update({ email: null }).eq('id', company.id)
    expect((await ask(id)).recipient_email).toBe('jo@acme.test')
  })

  test('is refused without a company of the job or an address, and writes nothing', async () => {
    const { id } = await engage()
    const elsewhere = requestCompliance({ ...context, ...firm.as('outsider') }, { engagement_id: id })
    await expect(elsewhere).rejects.toMatchObject({ code: 'not_found' })
    await expect(ask(newId())).rejects.toMatchObject({ message: 'Engagement not found on this project.' })
    await expect(ask(id, 'jo@acme')).rejects.toMatchObject({
      code: 'no_recipient',
      message: '"jo@acme" is not an email address.',
    })
    expect([await links(), outbox.sent]).toEqual([[], []])
  })
})
