import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import { acceptQuoteVersion } from '@/domain/crm/quotes/accept-quote'
import { declineQuoteVersion } from '@/domain/crm/quotes/decline-quote'
import { acceptQuoteForSignedDocument, declineQuoteForDeclinedSignature } from '@/domain/crm/quotes/esign-outcomes'
import { markQuoteVersionSent } from '@/domain/crm/quotes/send-quote'
import type { DomainEvent } from '@/domain/shared/events'
import type { Row } from '@/domain/shared/tables'
import { clientOnBadLine, failingClient, overtakenClient } from '@/tests/failing-client'
import { testFirm } from '@/tests/firm'

const firm = await testFirm()
const { db, now } = firm.as('manager')

let events: DomainEvent[]
let lead: Row<'leads'>
beforeEach(async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  events = []
  lead = await firm.add('leads', { title: 'Deck', stage: 'estimating', contract_value_estimate: 1 })
})
afterEach(() => vi.restoreAllMocks())

const context = { db, now, emit: async (event: DomainEvent) => void events.push(event) }
const addQuote = (values: Partial<Row<'lead_quote_versions'>> = {}) =>
  firm.add('lead_quote_versions', {
    lead_id: lead.id,
    status: 'submitted',
    sent_at: '2026-03-01T00:00:00+00:00',
    revision: 'Rev B',
    contract_value: 18_400.5,
    ...values,
  })
const quotes = async () =>
  (await firm.admin.from('lead_quote_versions').select('*').order('revision')).data?.map((quote) => quote.status)
const timeline = async () =>
  (await firm.admin.from('lead_activities').select('type, content').order('created_at')).data ?? []
const leadNow = async () => (await firm.admin.from('leads').select('*').eq('id', lead.id).single()).data

describe('a client declines', () => {
  const decline = (versionId: string, input: Partial<Parameters<typeof declineQuoteVersion>[1]> = {}) =>
    declineQuoteVersion(context, {
      orgId: firm.id,
      versionId,
      method: 'office',
      reason: 'Too \n dear',
      declinedByName: 'Robin Hale',
      ...input,
    })

  test('and says why; the lead and its other quotes stay', async () => {
    const quote = await addQuote({ revision: null, valid_until: '2026-01-01' })
    await addQuote({ revision: 'Rev A', status: 'draft' })
    const results = await Promise.all([
      decline(quote.id, { method: 'portal' }),
      decline(quote.id, { method: 'portal' }),
    ])
    expect(results.map((result) => result.ok && result.already_declined).sort()).toEqual([false, true])
    const content = 'Robin Hale declined the quote ($18,400.5 ex GST) on the client portal: Too dear'
    expect(await timeline()).toEqual([{ type: 'note', content }])
    expect(events).toMatchObject([
      {
        type: 'crm.quote.declined',
        idempotencyKey: `quote_declined:${quote.id}`,
        payload: { amount: 18_400.5, reason: 'Too dear', summary: content },
      },
    ])
    expect([await quotes(), (await leadNow())?.stage]).toEqual([['draft', 'rejected'], 'estimating'])
    const { data } = await firm.admin.from('lead_quote_versions').select('*').eq('id', quote.id).single()
    expect(data).toMatchObject({
      declined_reason: 'Too dear',
      declined_method: 'portal',
      declined_by_name: 'Robin Hale',
    })
    expect(await decline(quote.id)).toMatchObject({ notes: ['Already declined — nothing changed.'], events: [] })
  })

  test.each([
    [{}, { method: 'post' }, 'bad_method'],
    [{}, { reason: ' ', declinedByName: '' }, 'reason_required'],
    [{}, { declinedByName: ' ' }, 'name_required'],
    [{}, { orgId: '' }, 'no_org'],
    [{}, { orgId: firm.other.id }, 'not_found'],
    [{ status: 'accepted' }, {}, 'not_open'],
    [{ status: 'draft' }, { method: 'portal' }, 'not_open'],
    [{ sent_at: null }, { method: 'portal' }, 'not_sent'],
  ])('but not %o with %o: %s', async (values, input, code) => {
    const quote = await addQuote(values)
    expect(await decline(quote.id, input)).toMatchObject({ ok: false, code })
    expect([await quotes(), events, await timeline()]).toEqual([[quote.status], [], []])
  })

  test.each([true, false])(
    'once, and the builder hears of it, on a bad line (the write arrives: %s)',
    async (arrives) => {
      const quote = await addQuote()
      const line = clientOnBadLine(firm, 'manager', { cut: 1, arrives, writes: 0 })
      const input = { orgId: firm.id, versionId: quote.id, method: 'office', reason: 'x', declinedByName: 'Robin' }
      expect(await declineQuoteVersion({ ...context, db: line }, input)).toMatchObject({ already_declined: false })
      expect([await quotes(), events.length, (await timeline()).length]).toEqual([['rejected'], 1, 1])
    },
  )

  test('a write that fails is told', async () => {
    const quote = await addQuote()
    const failing = { ...context, db: await failingClient(firm, 'PATCH lead_quote_versions') }
    const input = { orgId: firm.id, versionId: quote.id, method: 'office', reason: 'x', declinedByName: 'Robin' }
    expect(await declineQuoteVersion(failing, input)).toMatchObject({
      status: 500,
      error: 'Could not record the decline: It is broken',
    })
  })
})

describe('a version that is sent', () => {
  const send = (versionId: string, client = db) =>
    markQuoteVersionSent({ ...context, db: client }, { orgId: firm.id, versionId })

  test("becomes the lead's price and moves an early lead on", async () => {
    const older = await addQuote({ revision: 'Rev A' })
    const quote = await addQuote({ status: 'draft', sent_at: null, valid_until: '2026-04-01' })
    await addQuote({ revision: 'Rev C', status: 'draft' })
    expect(await send(quote.id)).toEqual({
      ok: true,
      already_sent: false,
      version_id: quote.id,
      sent_at: now?.().toISOString(),
      superseded_ids: [older.id],
      lead_value_updated: true,
      events: ['crm.quote.sent'],
      notes: [],
      stage_moved: true,
    })
    expect(await quotes()).toEqual(['superseded', 'submitted', 'draft'])
    expect(await leadNow()).toMatchObject({
      stage: 'quote_submitted',
      quote_revision: 'Rev B',
      contract_value_estimate: 18_400.5,
    })
    expect(await timeline()).toMatchObject([
      { type: 'quote_sent', content: 'Quote Rev B marked sent — $18,400.5 ex GST (lead value updated)' },
      { type: 'status_change' },
    ])
    expect(events[0]?.payload).toEqual({
      quote_id: quote.id,
      lead_id: lead.id,
      amount: 18_400.5,
      valid_until: '2026-04-01',
    })
    expect(await send(quote.id)).toMatchObject({ already_sent: true, superseded_ids: [], events: [] })
    expect(events).toHaveLength(1)
  })

  test.each([
    [1, true],
    [1, false],
    [2, true],
    [2, false],
  ])('takes the place of the last one also on a bad line (write %i, it arrives: %s)', async (cut, arrives) => {
    const older = await addQuote({ revision: 'Rev A' })
    const quote = await addQuote({ status: 'draft', sent_at: null })
    const line = clientOnBadLine(firm, 'manager', { cut, arrives, writes: 0 })
    expect(await send(quote.id, line)).toMatchObject({ already_sent: false, superseded_ids: [older.id] })
    expect([await quotes(), (await leadNow())?.stage]).toEqual([['superseded', 'submitted'], 'quote_submitted'])
  })

  test('is sent by one of two taps', async () => {
    const quote = await addQuote({ status: 'draft', sent_at: null })
    const results = await Promise.all([send(quote.id), send(quote.id)])
    expect(results.filter(({ ok }) => ok)).toHaveLength(1)
    expect((await timeline()).filter(({ type }) => type === 'quote_sent')).toHaveLength(1)
  })

  test('stays with the client when another one is sent at the same moment', async () => {
    const drafts = [await addQuote({ status: 'draft' }), await addQuote({ revision: 'Rev C', status: 'draft' })]
    await Promise.all(drafts.map(({ id }) => send(id)))
    expect(await quotes()).toContain('submitted')
  })

  test('leaves a lead won that the client wins meanwhile', async () => {
    const quote = await addQuote({ status: 'draft', sent_at: null })
    const accept = () =>
      acceptQuoteVersion(context, { orgId: firm.id, versionId: quote.id, method: 'portal', acceptedByName: 'Robin' })
    await send(quote.id, await overtakenClient(firm, 'POST lead_activities', accept))
    expect([await quotes(), (await leadNow())?.stage]).toEqual([['accepted'], 'won'])
  })

  test('leaves a lead that is won at another version its price and revision', async () => {
    const quote = await addQuote({ status: 'draft', sent_at: null })
    const won = { stage: 'won', quote_revision: 'Rev A' }
    const db = await overtakenClient(firm, 'PATCH leads', () => firm.admin.from('leads').update(won).eq('id', lead.id))
    expect(await send(quote.id, db)).toMatchObject({ ok: true, lead_value_updated: false, stage_moved: false })
    expect(await leadNow()).toMatchObject({ ...won, contract_value_estimate: 1 })
  })

  test('leaves a won lead as it is, and must be open', async () => {
    await firm.admin.from('leads').update({ stage: 'won' }).eq('id', lead.id)
    const quote = await addQuote({ revision: null, sent_at: null })
    expect(await send(quote.id)).toMatchObject({ lead_value_updated: false, stage_moved: false })
    expect(await leadNow()).toMatchObject({ stage: 'won', quote_revision: null, contract_value_estimate: 1 })
    expect((await timeline())[0]?.content).toBe('Quote marked sent — $18,400.5 ex GST')
    const rejected = await addQuote({ status: 'rejected' })
    expect(await send(rejected.id)).toMatchObject({ error: 'This quote is rejected; only a draft can be marked sent.' })
  })
})

describe('a document comes back from signing', () => {
  const documentOf = async () => (await firm.add('documents', { lead_id: lead.id, type: 'Quote' })).id
  const signed = (documentId: string, signerNames: string[] = []) =>
    acceptQuoteForSignedDocument(context, { orgId: firm.id, documentId, signerNames })
  const declined = (documentId: string) => declineQuoteForDeclinedSignature(context, { orgId: firm.id, documentId })
  const nameOf = async (id: string) =>
    (await firm.admin.from('lead_quote_versions').select('accepted_by_name').eq('id', id).single()).data
      ?.accepted_by_name

  test('signed: the newest open version is accepted, once', async () => {
    const document_id = await documentOf()
    await addQuote({ document_id, status: 'rejected', created_at: '2026-03-09T00:00:00Z' })
    await addQuote({ document_id, created_at: '2026-03-01T00:00:00Z' })
    const newest = await addQuote({ document_id, created_at: '2026-03-05T00:00:00Z' })
    const names = ['Robin Hale', 'Robin  Hale', ' ', 'Casey Ward']
    expect(await signed(document_id, names)).toMatchObject({
      matched: true,
      version_id: newest.id,
      result: { lead_won_now: true },
    })
    expect(await nameOf(newest.id)).toBe('Robin Hale & Casey Ward')
    expect(await signed(document_id)).toMatchObject({ version_id: newest.id, result: { already_accepted: true } })
    expect(await declined(document_id)).toEqual({ matched: false, reason: 'the quote is already accepted' })
  })

  test('declined: the version is, also without a word', async () => {
    const document_id = await documentOf()
    const quote = await addQuote({ document_id, status: 'draft' })
    expect(await declined(document_id)).toMatchObject({ version_id: quote.id, result: { already_declined: false } })
    expect((await timeline())[0]?.content).toBe(
      'Signer declined Rev B ($18,400.5 ex GST) by e-signature: Declined to sign',
    )
    expect(await declined(document_id)).toMatchObject({ reason: 'no open quote version on this document' })
    expect(await signed(document_id)).toMatchObject({ reason: 'the signed document is not a quote version' })
  })

  test('that is no quote, or one of another firm', async () => {
    const document_id = await documentOf()
    expect(await declined(document_id)).toMatchObject({ reason: 'the declined document is not a quote version' })
    expect(await signed('')).toEqual({ matched: false, reason: 'no document' })
    await addQuote({ document_id })
    const outcome = await acceptQuoteForSignedDocument(
      { ...context, db: firm.admin },
      { orgId: firm.other.id, documentId: document_id },
    )
    expect(outcome).toMatchObject({ matched: true, result: { code: 'not_found' } })
  })
})
