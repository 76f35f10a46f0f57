import { describe, expect, test } from 'vitest'
import { type PriceDeparture, recordPriceOverride } from '@/domain/orders/order/price-overrides'
import type { Database } from '@/domain/shared/context'
import { clientOnBadLine } from '@/tests/failing-client'
import { testFirm } from '@/tests/firm'

describe('the record', async () => {
  const firm = await testFirm()
  const departure: PriceDeparture = { basis: 'award', reference: 1000, amount: 950.5, delta: -49.5 }

  async function issueOf(actor: 'manager' | 'owner') {
    const job = await firm.add('projects', { name: 'Deck' })
    const order = await firm.add('work_orders', { project_id: job.id, section: 'Roofing', status: 'draft' })
    const { db, userId } = firm.as(actor)
    const input = {
      stage: 'issue',
      project_id: job.id,
      departure,
      reason: 'Rebate agreed',
      actorUserId: userId,
    } as const
    return { db, order, input }
  }

  test('is written once for an order and a price, whoever tries again', async () => {
    const { db, order, input } = await issueOf('manager')
    const record = (more: Partial<typeof input> | { departure: PriceDeparture } | { actorUserId: string } = {}) =>
      recordPriceOverride(db, firm.id, { ...input, work_order_id: order.id, ...more })
    const first = await record()
    expect(await record()).toBe(first)
    expect(await record({ actorUserId: firm.people.owner })).toBe(first)
    expect(await record({ departure: { ...departure, amount: 900 } })).not.toBe(first)
    const { data } = await firm.admin.from('work_order_price_overrides').select('*').eq('id', first).single()
    expect(data).toMatchObject({
      organisation_id: firm.id,
      work_order_id: order.id,
      work_order_send_id: null,
      basis: 'award',
      reference_amount: 1000,
      amount: 950.5,
      reason: 'Rebate agreed',
      overridden_by: firm.people.manager,
    })
  })

  test.each([true, false])('is written once on a bad line, whether it arrives or not: %s', async (arrives) => {
    const { order, input } = await issueOf('manager')
    for (const work_order_id of [order.id, null]) {
      const db = clientOnBadLine(firm, 'manager', { cut: 1, arrives, writes: 0 })
      const id = await recordPriceOverride(db, firm.id, { ...input, work_order_id })
      const { data } = await firm.admin
        .from('work_order_price_overrides')
        .select('id')
        .eq('project_id', input.project_id)
        .filter('work_order_id', work_order_id ? 'eq' : 'is', work_order_id)
      expect(data).toEqual([{ id }])
    }
  })

  test('of a new order is written each time', async () => {
    const { db, input } = await issueOf('manager')
    expect(await recordPriceOverride(db, firm.id, input)).not.toBe(await recordPriceOverride(db, firm.id, input))
  })

  test('that cannot be written stops the price', async () => {
    const { db, input } = await issueOf('manager')
    await expect(recordPriceOverride(db, firm.other.id, input)).rejects.toThrow(
      /^The price override could not be recorded, so it was not applied: ./,
    )
    const message = 'relation "public.work_order_price_overrides" does not exist'
    const answer = { data: null, error: { message } }
    const older = { from: () => ({ insert: () => ({ select: () => ({ single: async () => answer }) }) }) }
    await expect(recordPriceOverride(older as unknown as Database, firm.id, input)).rejects.toThrow(
      expect.objectContaining({
        code: 'override_unrecordable',
        message:
          'Overriding the price needs migration 20261126_price_overrides applied. Until then, use the agreed figure.',
      }),
    )
  })
})
