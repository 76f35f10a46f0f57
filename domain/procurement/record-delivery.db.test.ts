import { beforeEach, describe, expect, test } from 'vitest'
import { type DeliveryInput, recordDelivery } from '@/domain/procurement/record-delivery'
import type { Database } from '@/domain/shared/context'
import type { Row } from '@/domain/shared/tables'
import { failingClient } from '@/tests/failing-client'
import { testFirm } from '@/tests/firm'

const firm = await testFirm()
const manager = firm.as('manager')

let job: Row<'projects'>
let order: Row<'work_orders'>
beforeEach(async () => {
  job = await firm.add('projects', { name: 'House' })
  order = await firm.add('work_orders', { project_id: job.id, assignee_type: 'supplier', status: 'issued' })
})

const addLine = (description: string, qty: number, more: Partial<Row<'work_order_lines'>> = {}) =>
  firm.add('work_order_lines', {
    project_id: job.id,
    work_order_id: order.id,
    description,
    qty,
    unit_price: 10,
    ...more,
  })
const receive = (received: [line: Row<'work_order_lines'>, qty: unknown][], more: Partial<DeliveryInput> = {}) =>
  recordDelivery(manager, {
    workOrderId: order.id,
    projectId: job.id,
    receivedOn: '2026-03-09',
    lines: received.map(([line, qty_received]) => ({ work_order_line_id: line.id, qty_received })),
    ...more,
  })
const receivedOf = async ({ id }: Row<'work_order_lines'>) =>
  (await firm.admin.from('work_order_lines').select('received_qty').eq('id', id).single()).data?.received_qty
const deliveredDate = async () =>
  (await firm.admin.from('work_orders').select('delivered_date').eq('id', order.id).single()).data?.delivered_date
/** The manager's database, with something else happening around the moment in which a receipt is booked. */
const booking = (around: (book: () => unknown) => unknown): Database =>
  Object.create(manager.db, {
    rpc: { value: (name: 'record_delivery', args: never) => around(() => manager.db.rpc(name, args)) },
  })
const receipts = async () => (await firm.admin.from('work_order_deliveries').select('*')).data ?? []

describe('goods', () => {
  test('come in part by part until the order is in full, and beyond', async () => {
    const studs = await addLine('Studs', 100)
    const nails = await addLine('Nails', 2)
    expect(await receive([[studs, 40.1234]], { docketRef: ' DN-1 ', notes: ' ' })).toMatchObject({
      delivery: { docket_ref: 'DN-1', notes: null, complete: false, received_on: '2026-03-09' },
      repeat: false,
      complete: false,
      over_received: [],
    })
    expect(await deliveredDate()).toBeNull()
    const last = await receive([
      [studs, 60],
      [nails, '2'],
    ])
    expect(last).toMatchObject({
      complete: true,
      over_received: [{ description: 'Studs', qty: 100, received_qty: 100.123 }],
    })
    expect(await deliveredDate()).toBe('2026-03-09')
    await receive([[nails, 1]], { receivedOn: '2026-03-10' })
    expect([await receivedOf(studs), await receivedOf(nails), await deliveredDate()]).toEqual([
      100.123,
      3,
      '2026-03-09',
    ])
  })

  test('of an order without lines come as a whole, and a person can say otherwise', async () => {
    expect(await receive([], { complete: false })).toMatchObject({ complete: false, delivery: { lines: [] } })
    expect(await receive([])).toMatchObject({ complete: true })
  })

  test('sent again under the same key, also at once, are booked once', async () => {
    const studs = await addLine('Studs', 100)
    const attempts = await Promise.all([1, 2, 3].map(() => receive([[studs, 40]], { clientKey: 'r-mf3k2-1' })))
    expect(attempts.map(({ repeat }) => repeat).sort()).toEqual([false, true, true])
    expect(new Set(attempts.map(({ delivery }) => delivery.id)).size).toBe(1)
    expect([await receivedOf(studs), (await receipts()).length]).toEqual([40, 1])
  })

  test('of several trucks at once all count, and the last one completes the order', async () => {
    const studs = await addLine('Studs', 100)
    await Promise.all([10, 20, 30, 40].map((qty) => receive([[studs, qty]])))
    expect(await receivedOf(studs)).toBe(100)
    expect((await receipts()).some(({ complete }) => complete)).toBe(true)
    expect(await deliveredDate()).toBe('2026-03-09')
  })

  test('are booked by a database without the function too', async () => {
    const studs = await addLine('Studs', 100)
    const db: Database = Object.create(manager.db, { rpc: { value: undefined } })
    const lines = [{ work_order_line_id: studs.id, qty_received: 40 }]
    const receipt = { workOrderId: order.id, receivedOn: '2026-03-09', lines }
    expect(await recordDelivery({ ...manager, db }, receipt)).toMatchObject({ complete: false, delivery: { lines } })
    lines[0] = { work_order_line_id: studs.id, qty_received: 60 }
    expect(await recordDelivery({ ...manager, db }, receipt)).toMatchObject({ complete: true })
    expect([await receivedOf(studs), await deliveredDate(), (await receipts()).length]).toEqual([100, '2026-03-09', 2])

    const broken = Object.create(await failingClient(firm, 'PATCH work_order_lines'), { rpc: { value: undefined } })
    const keyed = { ...receipt, clientKey: 'r-mf3k2-1' }
    await expect(recordDelivery({ ...manager, db: broken }, keyed)).rejects.toThrow('goods receipt failed')
    expect(await recordDelivery({ ...manager, db }, keyed)).toMatchObject({ repeat: false })
    expect([await receivedOf(studs), (await receipts()).length]).toEqual([160, 3])
  })

  test('bring in the joinery materials that were ordered with them, and move the unit on', async () => {
    const unit = await firm.add('joinery_units', {
      project_id: job.id,
      unit_tag: 'K1',
      production_status: 'materials_ordered',
    })
    const material = { unit_id: unit.id, work_order_id: order.id, status: 'ordered' }
    const board = await firm.add('joinery_unit_materials', material)
    const hinges = await firm.add('joinery_unit_materials', material)
    await firm.add('joinery_unit_materials', { ...material, deleted_at: '2026-03-09T00:00:00Z' })
    const next = await firm.add('work_orders', { project_id: job.id, assignee_type: 'supplier', status: 'issued' })
    const vanity = await firm.add('joinery_units', { project_id: job.id, unit_tag: 'V1' })
    await firm.add('joinery_unit_materials', { unit_id: vanity.id, work_order_id: next.id, status: 'ordered' })
    const boards = await addLine('Board', 5, { unit_material_id: board.id })
    const hinge = await addLine('Hinge', 8, { unit_material_id: hinges.id })
    const stage = async () =>
      (await firm.admin.from('joinery_units').select('production_status').eq('id', unit.id).single()).data
    expect(await receive([[boards, 5]])).toMatchObject({ bom_rows_received: 1, complete: false })
    expect(await stage()).toEqual({ production_status: 'materials_ordered' })
    expect(await receive([[hinge, 6]], { complete: true })).toMatchObject({ bom_rows_received: 1, complete: true })
    expect(await stage()).toEqual({ production_status: 'materials_received' })
  })

  test('whose booking broke off are finished by sending them again', async () => {
    const unit = await firm.add('joinery_units', {
      project_id: job.id,
      unit_tag: 'K1',
      production_status: 'materials_ordered',
    })
    const board = await firm.add('joinery_unit_materials', {
      unit_id: unit.id,
      work_order_id: order.id,
      status: 'ordered',
    })
    const boards = await addLine('Board', 5, { unit_material_id: board.id })
    const receipt = {
      workOrderId: order.id,
      receivedOn: '2026-03-09',
      lines: [{ work_order_line_id: boards.id, qty_received: 5 }],
      clientKey: 'r-mf3k2-2',
    }
    const db = booking(async (book) => {
      await book()
      throw new Error('The service went down')
    })
    await expect(recordDelivery({ ...manager, db }, receipt)).rejects.toThrow('The service went down')
    expect(await recordDelivery(manager, receipt)).toMatchObject({ repeat: true, complete: true, bom_rows_received: 1 })
    expect([await receivedOf(boards), await deliveredDate(), (await receipts()).length]).toEqual([5, '2026-03-09', 1])
  })
})

describe('a receipt is refused', () => {
  test.each([
    ['draft', 'A draft order has nothing to receive against — issue it first.'],
    ['cancelled', 'A cancelled order cannot take a receipt.'],
  ])('on a %s order', async (status, message) => {
    await firm.admin.from('work_orders').update({ status }).eq('id', order.id)
    await expect(receive([])).rejects.toMatchObject({ code: 'transition', message })
  })

  test('when it says nothing that the order can take, and nothing is left of it', async () => {
    const studs = await addLine('Studs', 100)
    const elsewhere = { ...studs, id: firm.id }
    await expect(receive([])).rejects.toThrow('Say what arrived: a quantity against at least one line of the order.')
    for (const qty of [0, -1, 'many', 0.0001]) {
      await expect(receive([[studs, qty]])).rejects.toMatchObject({ code: 'invalid' })
    }
    await expect(receive([[elsewhere, 1]])).rejects.toMatchObject({ code: 'invalid' })
    await expect(receive([[studs, 1]], { receivedOn: '2026-02-30' })).rejects.toMatchObject({ code: 'invalid' })
    await expect(receive([[studs, 1]], { clientKey: 'short' })).rejects.toMatchObject({ code: 'invalid' })
    await expect(receive([[studs, 1]], { projectId: firm.id })).rejects.toMatchObject({ code: 'not_found' })
    expect([await receivedOf(studs), await receipts()]).toEqual([0, []])
  })

  test('when one of its lines has gone, all of it', async () => {
    const studs = await addLine('Studs', 100, { sort_order: 1 })
    const nails = await addLine('Nails', 2, { sort_order: 2 })
    const db = booking(async (book) => {
      await firm.admin.from('work_order_lines').delete().eq('id', nails.id)
      return book()
    })
    const lines = [studs, nails].map(({ id }) => ({ work_order_line_id: id, qty_received: 2 }))
    await expect(
      recordDelivery({ ...manager, db }, { workOrderId: order.id, receivedOn: '2026-03-09', lines }),
    ).rejects.toMatchObject({ code: 'transition' })
    expect([await receivedOf(studs), await receipts()]).toEqual([0, []])
  })
})
