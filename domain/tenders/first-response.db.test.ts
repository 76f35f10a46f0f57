import { expect, test } from 'vitest'
import { stampFirstResponse } from '@/domain/tenders/first-response'
import { testFirm } from '@/tests/firm'

test('the first answer is kept, and no later one', async () => {
  const firm = await testFirm()
  const job = await firm.add('projects', { name: 'Hill Street' })
  const send = await firm.add('work_order_sends', { project_id: job.id, reply_token: 'one', status: 'sent' })
  const stamp = (at: string, orgId = firm.id) => stampFirstResponse(firm.admin, { sendId: send.id, at, orgId })
  expect(await stamp('soon')).toEqual({
    stamped: false,
    reason: 'failed',
    error: 'send id and a response time are required',
  })
  expect(await stamp('2026-03-09T22:00:00Z', job.id)).toEqual({ stamped: false, reason: 'already_recorded' })
  expect(await stamp('2026-03-10T00:00:00Z')).toEqual({ stamped: true })
  expect(await stamp('2026-03-11T00:00:00Z')).toEqual({ stamped: false, reason: 'already_recorded' })
  const { data } = await firm.admin.from('work_order_sends').select('first_responded_at').eq('id', send.id).single()
  expect(new Date(data?.first_responded_at ?? '').toISOString()).toBe('2026-03-10T00:00:00.000Z')
})

test.each([
  [{ code: '42703', message: 'column first_responded_at does not exist' }, { reason: 'migration_pending' }],
  [
    { code: '57014', message: 'Too slow' },
    { reason: 'failed', error: 'Too slow' },
  ],
])('a stamp that fails says why: %j', async (error, expected) => {
  const query = { update: () => query, eq: () => query, is: () => query, select: async () => ({ data: null, error }) }
  const db = { from: () => query } as never
  expect(await stampFirstResponse(db, { sendId: 'one', at: '2026-03-10' })).toEqual({ stamped: false, ...expected })
})
