import { expect, test } from 'vitest'
import { unitMaterialMoney } from '@/domain/orders/order/unit-material-money'
import { settleUnitMaterialStages, unitsOnOrder } from '@/domain/orders/unit-materials/unit-material-stages'
import { testFirm } from '@/tests/firm'

const firm = await testFirm()
const { db, orgId } = firm.as('manager')

async function unitsOf(...stages: string[]) {
  const job = await firm.add('projects', { name: 'House' })
  const units = []
  for (const [at, production_status] of stages.entries()) {
    units.push(await firm.add('joinery_units', { project_id: job.id, unit_tag: `K${at}`, production_status }))
  }
  return { job, units, ids: units.map(({ id }) => id) }
}

test('units follow their materials until making begins', async () => {
  const { job, ids } = await unitsOf('not_started', 'machining', 'materials_received', 'not_started', 'not_started')
  const order = await firm.add('work_orders', { project_id: job.id, status: 'draft' })
  const next = await firm.add('work_orders', { project_id: job.id, status: 'draft' })
  for (const unit_id of ids.slice(0, 3)) {
    await firm.add('joinery_unit_materials', { unit_id, work_order_id: order.id, status: 'ordered' })
  }
  const deleted = { work_order_id: order.id, deleted_at: '2026-03-09T00:00:00Z' }
  await firm.add('joinery_unit_materials', { unit_id: ids[3] ?? '', status: 'ordered', ...deleted })
  await firm.add('joinery_unit_materials', { unit_id: ids[4] ?? '', status: 'ordered', work_order_id: next.id })
  const settle = () => settleUnitMaterialStages(db, { orgId, unitIds: [...ids, null], source: 'delivery' })
  expect(await settle()).toEqual([{ unit_id: ids[2], from: 'materials_received', to: 'not_started' }])
  await firm.admin.from('work_orders').update({ status: 'issued' }).eq('id', order.id)
  expect((await settle()).map(({ unit_id, to }) => [unit_id, to]).sort()).toEqual(
    [ids[0], ids[2]].map((id) => [id, 'materials_ordered']).sort(),
  )
  expect(await settle()).toEqual([])
  const { data } = await firm.admin
    .from('joinery_units')
    .select('production_status, status_source')
    .eq('unit_tag', 'K0')
  expect(data).toEqual([{ production_status: 'materials_ordered', status_source: 'delivery' }])
  expect((await unitsOnOrder(db, { orgId, workOrderId: order.id })).sort()).toEqual(ids.slice(0, 3).sort())
  expect(await unitsOnOrder(db, { orgId: firm.other.id, workOrderId: order.id })).toEqual([])
})

test('a row bears its part of the bills of its order, and shares its estimate line with other units', async () => {
  const { job, units, ids } = await unitsOf('not_started', 'not_started', 'not_started')
  const item = await firm.add('estimate_items', { project_id: job.id, mat_amount: 900 })
  await firm.admin.from('joinery_units').update({ estimate_item_id: item.id }).in('id', ids.slice(0, 2))
  await firm.add('joinery_unit_estimate_items', { unit_id: ids[2] ?? '', estimate_item_id: item.id })
  const deleted = { project_id: job.id, unit_tag: 'K9', deleted_at: '2026-03-09T00:00:00Z' }
  await firm.add('joinery_units', { ...deleted, estimate_item_id: item.id })

  const own = { project_id: job.id }
  const order = await firm.add('work_orders', { ...own, status: 'issued', po_number: 'PO-1' })
  const draft = await firm.add('work_orders', { ...own, status: 'draft', po_number: 'PO-2' })
  const stock = await firm.add('cost_entries', { ...own, amount: 30, source: 'stock' })
  const material = (more: object) =>
    firm.add('joinery_unit_materials', { unit_id: units[0]?.id ?? '', status: 'ordered', ...more })
  const ply = await material({ qty: 4, unit_cost: 45, work_order_id: order.id })
  const edge = await material({ total_cost: 12, work_order_id: draft.id })
  await material({ status: 'received', qty: 2, source: 'stock', stock_cost_entry_id: stock.id })
  await material({ status: 'cancelled', total_cost: 999 })
  await material({ total_cost: 999, deleted_at: '2026-03-09T00:00:00Z' })
  const line = { ...own, work_order_id: order.id, unit_price: 1 }
  await firm.add('work_order_lines', { ...line, unit_material_id: ply.id, amount: 200, received_qty: 1 })
  await firm.add('work_order_lines', { ...line, amount: 800 })
  await firm.add('work_order_lines', { ...line, work_order_id: draft.id, unit_material_id: edge.id, amount: 11 })
  await firm.add('cost_entries', { ...own, work_order_id: order.id, amount: 500 })
  await firm.add('cost_entries', { ...own, work_order_id: order.id, amount: 70, source: 'receipt', approved: false })

  const money = await unitMaterialMoney(db, { orgId, unitIds: ids })
  const unit = money.get(ids[0] ?? '')
  expect(unit).toMatchObject({ planned: 192, ordered: 200, billed: 100, from_stock: 30, actual: 130, estimate: 300 })
  expect(unit?.rows).toHaveLength(3)
  expect(unit?.rows).toEqual(
    expect.arrayContaining([
      expect.objectContaining({ row_id: ply.id, po_number: 'PO-1', qty: 4, received_qty: 1, billed: 100 }),
      expect.objectContaining({
        row_id: edge.id,
        ordered: null,
        po_number: 'PO-2',
        order_status: 'draft',
        billed: null,
      }),
      expect.objectContaining({ planned: null, received_qty: 2, from_stock: 30 }),
    ]),
  )
  expect(money.get(ids[2] ?? '')).toMatchObject({ planned: 0, estimate: 300, rows: [] })
  expect(await unitMaterialMoney(db, { orgId, unitIds: [] })).toEqual(new Map())
})
