import { expect, test } from 'vitest'
import {
  assessSignedQuote,
  type QuoteVersion,
  type SignedQuoteInput,
  signedQuoteLine,
} from '@/domain/crm/winning/signed-quote'

const quote = (values: Partial<QuoteVersion> = {}): QuoteVersion => ({
  id: 'v1',
  status: 'submitted',
  revision: 'Rev A',
  contract_value: 1000,
  document_id: null,
  accepted_method: null,
  accepted_by_name: null,
  accepted_at: null,
  sent_at: null,
  declined_at: null,
  declined_reason: null,
  created_at: '2026-03-01T00:00:00Z',
  ...values,
})
const accepted = (accepted_method: string) =>
  quote({ status: 'accepted', accepted_method, accepted_by_name: 'Jo', accepted_at: '2026-03-09' })
const assess = (input: Partial<SignedQuoteInput>) => assessSignedQuote({ today: '2026-03-10', ...input })

const sent = quote({ sent_at: '2026-03-09T05:00:00Z' })
const declined = quote({ declined_at: '2026-03-05T00:00:00Z', declined_reason: 'Too dear' })

test.each<[string, Partial<SignedQuoteInput>, string, string, string | null]>([
  [
    'a signed head contract outranks all',
    { contractSignedDate: '2026-02-01', versions: [declined] },
    'signed',
    'Signed 2026-02-01. Nothing to chase on the quote.',
    null,
  ],
  [
    "the client's signature on the job's quote",
    {
      jobQuote: { signed: { signed_by: ['Al', ' ', 'Bo', 'Cy'], signed_at: '2026-03-10', countersign_pending: true } },
    },
    'signed',
    'Signed by Al, Bo and Cy today. Your countersignature is still to go on.',
    null,
  ],
  [
    'a completed signature makes an office acceptance a signed one',
    { versions: [accepted('office')], signedQuoteDocument: { completed_at: '2026-03-08', document_id: 'd' } },
    'signed',
    'Signed by Jo yesterday. The signed PDF is on the job.',
    null,
  ],
  [
    'an acceptance on the portal',
    { versions: [accepted('portal')] },
    'accepted',
    "Jo accepted it yesterday. That is the client's own acceptance",
    null,
  ],
  [
    'out for signature',
    { jobQuote: { out: { sent_at: '2026-03-01', waiting_on: ['Al', 'Bo'] } } },
    'sent',
    'The quote went out for signature 9 days ago and is still waiting on Al and Bo.',
    'Chase the signature on the quote',
  ],
  [
    'accepted in the office',
    { versions: [accepted('office')] },
    'recorded',
    'Jo recorded the acceptance yesterday — nothing signed',
    "Get the client's acceptance in writing — Rev A",
  ],
  [
    'declined',
    { versions: [declined], jobQuote: { sent: { sent_at: '2026-03-05T00:00:00Z' } } },
    'declined',
    'Declined 5 days ago: "Too dear", and no later revision',
    'Issue the revised quote the client agreed to — Rev A',
  ],
  [
    'declined, then sent again',
    { versions: [declined], jobQuote: { sent: { revision: 'Rev B', sent_at: '2026-03-06', via: 'esign_lapsed' } } },
    'sent',
    'Rev B went out for signature 4 days ago and the signing link lapsed unsigned.',
    'Send the quote for signature again — Rev B',
  ],
  [
    'sent from the job',
    { jobQuote: { sent: { sent_at: 'soon' } } },
    'sent',
    'The quote was sent from Tarnel and has not been accepted or signed.',
    'Chase the signed quote',
  ],
  [
    'a sent version, though a newer one is superseded',
    { versions: [quote({ id: 'v2', status: 'superseded', sent_at: '2026-03-10' }), sent] },
    'sent',
    'Rev A went out yesterday and has not been accepted or signed.',
    'Chase the signed quote — Rev A',
  ],
  [
    'sent at eight this morning',
    { versions: [quote({ sent_at: '2026-03-09T22:00:00Z' })], timeZone: 'Australia/Brisbane' },
    'sent',
    'Rev A went out today and',
    'Chase the signed quote — Rev A',
  ],
  [
    'a draft',
    { versions: [quote()] },
    'drafted',
    'Rev A is drafted and was never sent.',
    'Send the quote and get it signed',
  ],
  ['nothing', {}, 'none', 'No quote has been sent or signed on this job', 'Get a signed quote from the client'],
])('%s', (_, input, state, detail, chase) => {
  const found = assess(input)
  expect(found).toMatchObject({ state, warn: state !== 'signed' && state !== 'accepted' })
  expect(found.detail).toContain(detail)
  expect(found.chase?.title ?? null).toBe(chase)
  if (chase) expect(found.chase?.due_date).toBe('2026-03-12')
})

test.each([
  [{}, 1000.004, 'Signed by Jo on D — the contract sum below is taken from it.'],
  [{}, 1000.01, 'Signed by Jo on D, for $1000 ex GST — check the contract sum below against it.'],
  [{}, null, 'Signed by Jo on D, for $1000 ex GST — check the contract sum below against it.'],
  [{ contract_value: 0, countersign_pending: true }, 0, 'Signed by Jo on D. Your countersignature is still to go on.'],
  [{ signed_by: null, signed_at: null, contract_value: null }, 5, 'Signed by the client.'],
])('beside the contract sum: %j, %j', (values, contractSum, line) => {
  const signature = { signed_by: 'Jo', signed_at: '2026-03-09', contract_value: 1000, ...values }
  expect(signedQuoteLine(signature, { date: () => 'D', money: (amount) => `$${amount}`, contractSum })).toBe(line)
})
