import { describe, expect, test } from 'vitest'
import {
  assertPriceOverrideAllowed,
  detectPriceOverride,
  type PriceDeparture,
  recordPriceOverride,
} from '@/domain/orders/price-overrides'
import type { Database } from '@/domain/shared/context'
import { testFirm } from '@/tests/firm'

test.each([
  [1000.004, 1000, null],
  [1000.006, 1000, { reference: 1000, amount: 1000.006, delta: 0.01 }],
  ['950', 1000, { reference: 1000, amount: 950, delta: -50 }],
  [1200, null, null],
  [1200, 'about 900', null],
  [1200, '', { reference: 0, amount: 1200, delta: 1200 }],
])('%s where %s was agreed', (amount, reference, departure) => {
  expect(detectPriceOverride(amount, reference, 'tender')).toEqual(departure && { basis: 'tender', ...departure })
})

describe('who may depart from a price', () => {
  test('a person with the permission, who says why', () => {
    const reasonFor = (reason: string) => assertPriceOverrideAllowed({ basis: 'award' }, { allowed: true, reason }, 'x')
    expect(reasonFor(' 8 letter ')).toBe('8 letter')
    expect(reasonFor('x'.repeat(2500))).toHaveLength(2000)
    for (const reason of ['7 chars', '          ']) {
      expect(() => reasonFor(reason)).toThrow(expect.objectContaining({ code: 'override_reason_required' }))
    }
  })

  test.each([
    ['estimate', 'estimated'],
    ['award', 'tendered'],
  ] as const)('nobody else: %s', (basis, word) => {
    const act = () => assertPriceOverrideAllowed({ basis }, { reason: 'A good reason' }, 'issue this order')
    expect(act).toThrow(
      `You don't have permission to issue this order at a price other than the one ${word}. Ask an organisation admin to turn on "Subcontractors → Override the price" for you under Settings → Team Modules, or use the agreed figure.`,
    )
  })
})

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

  test('is written once for an order, a price and a person', async () => {
    const { db, order, input } = await issueOf('manager')
    const record = (more: Partial<typeof input> | { departure: PriceDeparture } | { actorUserId: string } = {}) =>
      recordPriceOverride(db, firm.id, { ...input, work_order_id: order.id, ...more })
    const first = await record()
    expect(await record()).toBe(first)
    const others = [
      await record({ departure: { ...departure, amount: 900 } }),
      await record({ actorUserId: firm.people.owner }),
    ]
    expect(new Set([first, ...others]).size).toBe(3)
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
