import { expect, test } from 'vitest'
import {
  checkCancelRound,
  checkCancelSend,
  describeTenderDuplicate,
  findTenderDuplicates,
  groupTenderRounds,
  groupTenderSections,
  sameTenderRecipient,
  type TenderSend,
} from '@/domain/orders/tender-rounds/tender-rounds'

/** A send of 1 March to a company of its own, in the round "a" of the plumbing. */
const send = (id: string, values: Partial<TenderSend> = {}): TenderSend => ({
  id,
  status: 'sent',
  created_at: '2026-03-01T08:00:00Z',
  send_type: 'tender',
  tender_group_id: 'a',
  section: 'Plumbing',
  assignee_id: `company of ${id}`,
  recipient_email: null,
  ...values,
})

test.each([
  ['one company at two addresses', { id: 'c1', email: 'a@acme.example' }, { assignee_id: 'c1' }, true],
  ['two companies at one address', { id: 'c1', email: ' A@acme.example' }, { assignee_id: 'c2' }, true],
  ['two companies at two addresses', { id: 'c1', email: 'b@acme.example' }, { assignee_id: 'c2' }, false],
  ['an invitation without a company, and a company with its id', { id: 'one' }, { assignee_id: null }, false],
])('%s', (_, recipient, values, same) => {
  const invited = send('one', { recipient_email: 'a@acme.example', ...values })
  expect(sameTenderRecipient(recipient, invited)).toBe(same)
})

test('a tenderer is spoken for by the accepted send, else the newest live one', () => {
  const twice = { assignee_id: 'acme' }
  const later = { ...twice, created_at: '2026-03-05T08:00:00Z' }
  const currentOf = (...sends: TenderSend[]) => groupTenderRounds(sends)[0]?.recipients.map((one) => one.send.id)
  expect(currentOf(send('new', later), send('won', { ...twice, status: 'accepted' }))).toEqual(['won'])
  expect(currentOf(send('off', { ...later, status: 'declined' }), send('old', twice))).toEqual(['old'])
  expect(
    currentOf(send('off', { ...later, status: 'declined' }), send('no', { ...twice, status: 'cancelled' })),
  ).toEqual(['off'])
})

test.each([
  [['accepted', 'sent'], 'awarded', null],
  [['not_sent', 'declined'], 'live', null],
  [['declined', 'cancelled', 'cancelled'], 'cancelled', 'why 1'],
  [['declined', 'declined'], 'closed', null],
])('a round with %j is %s', (statuses, state, reason) => {
  const sends = statuses.map((status, at) => send(`${at}`, { status, cancel_reason: `why ${at}` }))
  expect(groupTenderRounds(sends)[0]).toMatchObject({ state, cancel_reason: reason, total: statuses.length })
})

test('a round says who was sent what, and what came back', () => {
  const sends = [
    send('late', { created_at: '2026-03-02', plan_set_id: 'b', due_date: '2026-03-20', quoted_amount: 900 }),
    send('first', {
      created_by: 'sam',
      plan_set_id: 'a',
      revision: 2,
      recipient_name: ' Acme ',
      responded_at: 'no time',
    }),
    send('second', { created_at: '2026-03-01T09:00:00Z', plan_set_id: 'b', status: 'responded' }),
    send('order', { send_type: 'work_order' }),
  ]
  const [round] = groupTenderRounds(sends, {
    prices: new Map([
      ['first', '1200'],
      ['late', ''],
    ]),
    pricedAt: new Map([['late', '2026-03-03']]),
    userNames: { sam: 'Sam' },
  })
  expect(round).toMatchObject({
    sent_by_name: 'Sam',
    due_date: '2026-03-20',
    plan_sets: [
      { id: 'b', label: null, count: 2 },
      { id: 'a', label: null, count: 1 },
    ],
    total: 3,
    responded: 3,
    max_revision: 2,
  })
  expect(round?.recipients).toMatchObject([
    { name: 'Acme', price: 1200, priced_at: 'no time', priced_on_revision: null, stale_quote: false, responded: true },
    { name: 'Tenderer', price: null, priced_at: null, responded: true },
    { price: 900, priced_at: '2026-03-03', priced_on_revision: 1 },
  ])
})

test('rounds of one section are numbered as they went out, however its name is numbered', () => {
  const acme = { assignee_id: 'acme' }
  const sections = groupTenderSections([
    send('4', { tender_group_id: null, section: null, created_at: '2026-03-04' }),
    send('3', { tender_group_id: null, section: ' ', created_at: '2026-03-03' }),
    send('2', { ...acme, tender_group_id: 'b', section: 'Plumbing', created_at: '2026-03-02', status: 'quoted' }),
    send('1', { ...acme, section: '1. Plumbing' }),
    send('0', { tender_group_id: 'c', section: 'Tiling', created_at: '2026-02-01', status: 'cancelled' }),
  ])
  expect(
    sections.map(({ key, rounds, recipients, responded }) => [key, rounds.map((r) => r.number), recipients, responded]),
  ).toEqual([
    ['tiling', [], 0, 0],
    ['plumbing', [1, 2], 1, 1],
    ['round:send:3', [1], 1, 0],
    ['round:send:4', [1], 1, 0],
  ])
})

test('whoever holds a live invitation is found before they are asked again', () => {
  const acme = { assignee_id: 'acme', recipient_name: 'Acme Plumbing', quoted_amount: 12500 }
  const sends = [
    send('old', { ...acme, created_at: '2025-03-01T08:00:00Z' }),
    send('new', { ...acme, created_at: '2025-03-02T08:00:00Z' }),
    send('order', { ...acme, send_type: 'work_order' }),
    send('gone', { assignee_id: 'boreal', status: 'declined' }),
  ]
  const recipients = [{ id: 'boreal' }, { company_name: 'Nobody' }, { id: 'acme', email: 'other@acme.example' }]
  const found = findTenderDuplicates(sends, { section: '3. plumbing', recipients })
  expect(found).toMatchObject([
    { recipient_index: 2, existing_send_id: 'new', round: 1, other_live_send_ids: ['old'], quoted_amount: 12500 },
  ])
  expect(found.map((duplicate) => describeTenderDuplicate(duplicate, 'Plumbing'))).toEqual([
    'Acme Plumbing already has a live invitation for Plumbing (round 1, sent 2025-03-02, quoted $12,500, revision 1). Send them an updated tender (revision 2) instead, or send a separate new invitation on purpose.',
  ])
  expect(describeTenderDuplicate({ revision: 2, status: 'opened', sent_at: '2025-03-02T08:00:00Z' })).toBe(
    'This recipient already has a live invitation (sent 2025-03-02, opened, revision 2). Send them an updated tender (revision 3) instead, or send a separate new invitation on purpose.',
  )
  expect(findTenderDuplicates(sends, { section: ' ', recipients })).toEqual([])
})

test('a round is cancelled unless somebody has won it or nobody is left in it', () => {
  const won = send('won', { status: 'accepted', recipient_name: 'Acme' })
  const [held, told, off] = [send('held', { status: 'not_sent' }), send('told'), send('off', { status: 'declined' })]
  expect(checkCancelRound([won, told])).toEqual({
    ok: false,
    code: 'awarded',
    reason: 'This round has an awarded tender (Acme). Decline that award first, then cancel the round.',
    awarded: [won],
  })
  expect(checkCancelRound([off, told, held])).toEqual({
    ok: true,
    live: [told, held],
    notify: [told],
    skipped: [
      { send: held, reason: 'not_delivered' },
      { send: off, reason: 'not_live' },
    ],
  })
  expect(checkCancelRound([off])).toMatchObject({ code: 'nothing_live', awarded: [] })
  expect(checkCancelSend(held)).toMatchObject({ ok: true, live: [held], notify: [] })
  expect(checkCancelSend(won)).toMatchObject({
    reason: 'This tender is awarded to Acme. Decline the award first, then cancel it.',
  })
  expect(checkCancelSend(off)).toMatchObject({ reason: 'This invitation is already declined.' })
})
