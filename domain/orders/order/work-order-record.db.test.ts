import { describe, expect, test } from 'vitest'
import { loadWorkOrderLines } from '@/domain/orders/order/work-order-lines'
import { loadWorkOrder, OPTIONAL_WORK_ORDER_COLUMNS, writeWorkOrder } from '@/domain/orders/order/work-order-record'
import { testFirm } from '@/tests/firm'

const firm = await testFirm()

async function addOrder() {
  const job = await firm.add('projects', { name: 'Deck' })
  return firm.add('work_orders', { project_id: job.id, section: 'Roofing', status: 'draft' })
}

test('an order is found by its own firm, and on its own job', async () => {
  const order = await addOrder()
  const manager = firm.as('manager')
  expect(await loadWorkOrder(manager, order.id, order.project_id)).toEqual(order)

  const notFound = expect.objectContaining({
    code: 'not_found',
    message: 'Purchase order not found in your organisation',
  })
  await expect(loadWorkOrder(manager, order.id, firm.id)).rejects.toThrow(notFound)
  await expect(loadWorkOrder({ db: firm.admin, orgId: firm.other.id }, order.id)).rejects.toThrow(notFound)
  await expect(loadWorkOrder({ db: manager.db, orgId: '' }, order.id)).rejects.toThrow('No organisation context')
  await expect(loadWorkOrder(manager, '')).rejects.toThrow('purchase order id is required')
  await expect(loadWorkOrder(manager, 'no-id')).rejects.toThrow(/^purchase order read failed: /)
})

test('lines come in the order of the paper, with a number for what was received', async () => {
  const order = await addOrder()
  const line = { project_id: order.project_id, work_order_id: order.id, unit_price: 1 }
  await firm.add('work_order_lines', { ...line, description: 'Second', sort_order: 2 })
  await firm.add('work_order_lines', { ...line, description: 'First', sort_order: 1, received_qty: 3 })
  const lines = await loadWorkOrderLines(firm.as('manager').db, order.id)
  expect(lines.map(({ description, received_qty }) => [description, received_qty])).toEqual([
    ['First', 3],
    ['Second', 0],
  ])
})

test('a write gives what the database answers', async () => {
  const { id } = await addOrder()
  const { db } = firm.as('manager')
  const order = await writeWorkOrder('update', { notes: 'By crane' }, (values) =>
    db.from('work_orders').update(values).eq('id', id).select().single(),
  )
  expect(order.notes).toBe('By crane')
})

describe('writing to an older database', () => {
  const missing = (column: string) => ({
    code: 'PGRST204',
    message: `Could not find the '${column}' column of 'work_orders' in the schema cache`,
  })

  test('goes on without the columns that it lacks', async () => {
    const tried: string[][] = []
    const values = { section: 'Roofing', tax_type: 'INPUT', need_by_date: '2026-03-10', notes: 'n' }
    const answer = await writeWorkOrder('update', values, async (row) => {
      tried.push(Object.keys(row))
      const lacking = ['need_by_date', 'tax_type'].find((column) => column in row)
      return lacking ? { data: null, error: missing(lacking) } : { data: 'written', error: null }
    })
    expect(answer).toBe('written')
    expect(tried).toEqual([
      ['section', 'tax_type', 'need_by_date', 'notes'],
      ['section', 'tax_type', 'notes'],
      ['section', 'notes'],
    ])
    expect(Object.keys(values)).toHaveLength(4)
  })

  test('ends with any other error, and when nothing is left to leave out', async () => {
    const failWith = (column: string) =>
      writeWorkOrder('insert', { origin: 'award' }, async () => ({
        data: null,
        error: missing(column),
      }))
    await expect(failWith('section')).rejects.toThrow(/^purchase order insert failed: Could not find the 'section'/)
    await expect(failWith('origin')).rejects.toThrow(expect.objectContaining({ code: 'db', httpStatus: 500 }))
    expect(OPTIONAL_WORK_ORDER_COLUMNS).toHaveLength(16)
  })
})
