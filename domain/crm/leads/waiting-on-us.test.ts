import { expect, test } from 'vitest'
import {
  addressOf,
  emailLeads,
  type LeadEmail,
  nameOf,
  type WaitingInput,
  waitingLine,
  waitingOnUs,
} from '@/domain/crm/leads/waiting-on-us'

const NOW = new Date('2026-03-10T00:00:00Z')
const email = (id: string, values: Partial<LeadEmail> = {}): LeadEmail => ({
  id,
  at: '2026-03-08T09:00:00Z',
  from: 'Jo Field <jo@client.test>',
  direction: 'inbound',
  ...values,
})
const reply = (values: Partial<LeadEmail> = {}): LeadEmail =>
  email('reply', { from: 'max@firm.test', to: ['JO@client.test'], direction: 'outbound', ...values })
const waiting = (emails: LeadEmail[], values: Partial<WaitingInput> = {}) =>
  waitingOnUs({
    leadId: 'lead',
    addresses: ['jo@client.test'],
    ownAddresses: ['office@firm.test', 'boss@gmail.com'],
    emails,
    now: NOW,
    ...values,
  })?.emailId ?? null

const noreply = email('auto', { from: 'no-reply@client.test', leadId: 'lead' })
test.each<[string, LeadEmail[], Partial<WaitingInput>, string | null]>([
  ['the latest counts', [email('old', { at: '2026-03-01T09:00:00Z' }), email('new')], {}, 'new'],
  ['29 days ago', [email('a', { at: '2026-02-09T00:00:00Z' })], {}, 'a'],
  ['31 days ago', [email('a', { at: '2026-02-07T00:00:00Z' })], {}, null],
  ['answered at the same moment', [email('a'), reply()], {}, null],
  ['answered before', [email('a'), reply({ at: '2026-03-07T09:00:00Z' })], {}, 'a'],
  ['an e-mail to somebody else is no answer', [email('a'), reply({ to: ['al@other.test'] })], {}, 'a'],
  ['a call since', [email('a')], { touches: ['nonsense', '2026-03-08T10:00:00Z'] }, null],
  ['an automatic sender, though filed', [noreply], {}, null],
  ['a stranger', [email('a', { from: 'al@other.test' })], {}, null],
  ['a stranger who is filed', [email('a', { from: 'al@other.test', leadId: 'lead' })], {}, 'a'],
  ['about another lead', [email('a')], { notThisLead: new Set(['a']) }, null],
  ['a colleague copied the office', [email('a'), reply({ direction: 'inbound' })], {}, null],
  ['a shared mail domain is nobody’s', [email('a', { from: 'x@gmail.com' })], { addresses: ['x@gmail.com'] }, 'a'],
  ['a client at our own domain', [email('a', { from: 'c@firm.test' })], { addresses: ['c@firm.test'] }, 'a'],
])('%s', (_, emails, values, expected) => {
  expect(waiting(emails, values)).toBe(expected)
})

test('of two leads at one address the subject says which is meant', () => {
  const leads = [
    { id: 'deck', title: 'Rose Street deck extension', addresses: ['jo@client.test', 'Jo <jo@client.test>'] },
    { id: 'tiles', title: 'Bathroom tiling', addresses: ['jo@client.test'] },
    { id: 'other', title: 'Deck', addresses: ['al@other.test'] },
  ]
  const emails = [
    email('about-deck', { subject: 'Deck: rose garden' }),
    email('about-both', { subject: 'Extension and tiling' }),
    email('about-none', { subject: 'Quote for street works' }),
    email('filed', { subject: 'Tiling', leadId: 'tiles' }),
  ]
  expect(emailLeads(emails, leads)).toEqual(new Map([['tiles', new Set(['about-deck'])]]))
})

test('addresses and names are read from what a sender is written as', () => {
  expect([addressOf(' Jo <JO@client.test> '), addressOf('jo@a@b'), addressOf('Jo'), addressOf(null)]).toEqual([
    'jo@client.test',
    null,
    null,
    null,
  ])
  const written = ['"Field, Jo" <jo@c.test>', 'Jo <jo@c.test>', '<JO@c.test>', '"" <jo@c.test>', ' Jo ']
  expect(written.map(nameOf)).toEqual(['Field, Jo', 'Jo', 'jo@c.test', 'jo@c.test', 'Jo'])
})

test.each([
  [
    'Accounts Team',
    '2026-03-09T23:00:00Z',
    'Re: Kitchen quote',
    'Accounts wrote yesterday: “Kitchen quote” — no reply yet',
  ],
  ['jo@c.test', '2026-03-10T23:00:00Z', null, 'jo@c.test wrote today — no reply yet'],
  ['Jo', '2026-03-07T00:00:00Z', 'FW: Re: Tiles', 'Jo wrote 3 days ago: “Re: Tiles” — no reply yet'],
  ['Jo', '2026-03-10', 'x'.repeat(80), `Jo wrote today: “${'x'.repeat(60)}” — no reply yet`],
])('%s, %s, %s', (fromName, at, subject, line) => {
  expect(waitingLine({ emailId: 'a', fromName, fromAddress: 'jo@c.test', at, subject }, NOW)).toBe(line)
})
