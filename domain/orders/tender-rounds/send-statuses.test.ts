import { expect, test } from 'vitest'
import {
  checkSendStatusChange,
  SEND_STATUSES,
  statusAfterInboundReply,
} from '@/domain/orders/tender-rounds/send-statuses'

const REOPEN = 'this tender was cancelled and the tenderer was told so — send a new invitation instead of reopening it'

test.each([
  ['quoted', 'responded', 'automation', 'would move the send backwards from quoted to responded'],
  ['quoted', 'responded', 'person', null],
  ['cancelled', 'sent', 'person', REOPEN],
  ['accepted', 'cancelled', 'person', 'this tender is awarded — decline the award first, then cancel it'],
  [
    'sent',
    'cancelled',
    'automation',
    'cancelling a tender is a decision for a person — create a task for them instead',
  ],
  ['sent', 'cancelled', 'portal', null],
  ['declined', 'sent', 'automation', 'this send is already declined; only a person can reopen it'],
  ['declined', 'accepted', 'person', null],
  ['sent', 'accepted', 'automation', 'awarding is a decision for a person — create a task for them instead'],
  ['sent', 'declined', 'portal', 'declining is a decision for a person — create a task for them instead'],
  ['cancelled', 'cancelled', 'automation', null],
  [null, 'responded', 'automation', null],
  [
    'sent',
    'paid',
    'person',
    '"paid" is not a send status (use one of: not_sent, sent, opened, responded, quoted, accepted, declined, cancelled)',
  ],
])('%s to %s by %s', (current, wanted, actor, reason) => {
  expect(checkSendStatusChange(current, wanted, actor)).toEqual(reason === null ? { ok: true } : { ok: false, reason })
})

test('a reply moves only a send that waits for one', () => {
  expect(SEND_STATUSES.filter(statusAfterInboundReply)).toEqual(['not_sent', 'sent', 'opened'])
  expect(statusAfterInboundReply(null)).toBe('responded')
})
