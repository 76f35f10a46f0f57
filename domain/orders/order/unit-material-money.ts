import { countableCostEntry } from '@/domain/finance/costs/cost-rules'
import { totalOf } from '@/domain/finance/totals'
import { sumLines } from '@/domain/orders/order/work-order-lines'
import type { Database } from '@/domain/shared/context'
import { distinctIds, groupBy } from '@/domain/shared/lists'
import { numberOrNull, numberOrZero } from '@/domain/shared/numbers'
import { type PagedQuery, pagedByIdIn } from '@/domain/shared/paged-reads'
import { cents } from '@/domain/shared/rounding'
import type { Row } from '@/domain/shared/tables'

/*
 * What the material of joinery units costs: as planned, as ordered, as billed and from the shelf, beside what the
 * estimate has for it. A bill is for a whole order, so a row bears the part that its line has of the order. All money
 * is ex GST. What can't be read counts as nothing.
 */

export interface RowMoney {
  row_id: string
  unit_id: string
  planned: number | null
  /** The amount on the row's order, once that is out. */
  ordered: number | null
  po_number: string | null
  order_status: string | null
  qty: number
  received_qty: number | null
  billed: number | null
  from_stock: number | null
}

export interface UnitMaterialMoney {
  unit_id: string
  planned: number
  ordered: number
  billed: number
  from_stock: number
  /** What was billed and what came from stock. */
  actual: number
  estimate: number | null
  rows: RowMoney[]
}

async function rowsIn<T>(
  ids: readonly (string | null | undefined)[],
  query: (ids: string[]) => PagedQuery<T>,
): Promise<T[]> {
  const distinct = distinctIds(ids)
  if (distinct.length === 0) return []
  const { data, error } = await pagedByIdIn(distinct, query)
  if (error) console.error(`[unitMaterials] read failed: ${error.message}`)
  return error ? [] : data
}

const byId = <T extends { id: string }>(rows: readonly T[]): Map<string, T> => new Map(rows.map((row) => [row.id, row]))

type OrderLine = Pick<Row<'work_order_lines'>, 'work_order_id' | 'unit_material_id' | 'amount' | 'received_qty'>

async function loadOrderMoney(db: Database, rowIds: readonly string[]) {
  const lines = await rowsIn(rowIds, (ids) =>
    db
      .from('work_order_lines')
      .select('id, work_order_id, unit_material_id, qty, amount, received_qty')
      .in('unit_material_id', ids),
  )
  const orderIds = lines.map((line) => line.work_order_id)
  const [orders, allLines, costs] = await Promise.all([
    rowsIn(orderIds, (ids) => db.from('work_orders').select('id, status, po_number').in('id', ids)),
    rowsIn(orderIds, (ids) => db.from('work_order_lines').select('work_order_id, amount').in('work_order_id', ids)),
    rowsIn(orderIds, (ids) => db.from('cost_entries').select('*').in('work_order_id', ids).is('voided_at', null)),
  ])
  const bills = costs.filter((cost) => cost.source !== 'stock' && countableCostEntry(cost))
  const lineByRow = new Map<string, OrderLine>()
  for (const line of lines) {
    if (line.unit_material_id && !lineByRow.has(line.unit_material_id)) lineByRow.set(line.unit_material_id, line)
  }
  return {
    lineByRow,
    orders: byId(orders),
    linesByOrder: groupBy(allLines, (line) => line.work_order_id),
    billsByOrder: groupBy(bills, (bill) => bill.work_order_id),
  }
}

type OrderMoney = Awaited<ReturnType<typeof loadOrderMoney>>

function moneyOfRow(
  row: Row<'joinery_unit_materials'>,
  { lineByRow, orders, linesByOrder, billsByOrder }: OrderMoney,
  stockCosts: ReadonlyMap<string, Pick<Row<'cost_entries'>, 'amount'>>,
): RowMoney {
  const line = lineByRow.get(row.id)
  const order = line && orders.get(line.work_order_id)
  const isLive = !!order && order.status !== 'draft' && order.status !== 'cancelled'
  const qty = numberOrZero(row.qty)
  const unitCost = numberOrNull(row.unit_cost)
  const orderTotal = line ? sumLines(linesByOrder.get(line.work_order_id) ?? []) : 0
  const orderBilled = line ? sumLines(billsByOrder.get(line.work_order_id) ?? []) : 0
  const stockCost = stockCosts.get(row.stock_cost_entry_id ?? '')
  return {
    row_id: row.id,
    unit_id: row.unit_id,
    planned: numberOrNull(row.total_cost) ?? (unitCost === null ? null : cents(qty * unitCost)),
    ordered: line && isLive ? cents(numberOrZero(line.amount)) : null,
    po_number: order?.po_number ?? null,
    order_status: order?.status ?? null,
    qty,
    received_qty: line ? numberOrZero(line.received_qty) : row.status === 'received' ? qty : null,
    billed:
      line && orderTotal > 0 && orderBilled !== 0
        ? cents((orderBilled * numberOrZero(line.amount)) / orderTotal)
        : null,
    from_stock: stockCost ? cents(numberOrZero(stockCost.amount)) : null,
  }
}

/** What the estimate has for the material of each unit. Units that share an estimate line share its amount. */
async function loadEstimateShares(
  db: Database,
  orgId: string,
  units: readonly Pick<Row<'joinery_units'>, 'id' | 'estimate_item_id'>[],
): Promise<Map<string, number | null>> {
  const links = (column: 'unit_id' | 'estimate_item_id', ids: readonly (string | null)[]) =>
    rowsIn(ids, (batch) =>
      db
        .from('joinery_unit_estimate_items')
        .select('unit_id, estimate_item_id')
        .in(column, batch)
        .eq('organisation_id', orgId)
        .is('deleted_at', null),
    )
  const ownLinks = groupBy(
    await links(
      'unit_id',
      units.map(({ id }) => id),
    ),
    ({ unit_id }) => unit_id,
  )
  const itemsOf = ({ id, estimate_item_id }: (typeof units)[number]) =>
    distinctIds([estimate_item_id, ...(ownLinks.get(id) ?? []).map((link) => link.estimate_item_id)])
  const itemIds = units.flatMap(itemsOf)

  const liveUnits = (column: 'id' | 'estimate_item_id', ids: readonly string[]) =>
    rowsIn(ids, (batch) =>
      db
        .from('joinery_units')
        .select('id, estimate_item_id')
        .in(column, batch)
        .eq('organisation_id', orgId)
        .is('deleted_at', null),
    )
  const [items, owners, allLinks] = await Promise.all([
    rowsIn(itemIds, (batch) => db.from('estimate_items').select('id, mat_amount').in('id', batch)),
    liveUnits('estimate_item_id', itemIds),
    links('estimate_item_id', itemIds),
  ])
  const linked = byId(
    await liveUnits(
      'id',
      allLinks.map(({ unit_id }) => unit_id),
    ),
  )
  const sharing = new Map<string, Set<string>>(itemIds.map((id) => [id, new Set()]))
  for (const { id, estimate_item_id } of owners) sharing.get(estimate_item_id ?? '')?.add(id)
  for (const { unit_id, estimate_item_id } of allLinks) {
    if (linked.has(unit_id)) sharing.get(estimate_item_id)?.add(unit_id)
  }

  const amounts = new Map(items.map(({ id, mat_amount }) => [id, numberOrNull(mat_amount)]))
  return new Map(
    units.map((unit) => {
      const shares = itemsOf(unit).flatMap((id) => {
        const amount = amounts.get(id) ?? null
        return amount === null ? [] : [amount / Math.max(1, sharing.get(id)?.size ?? 0)]
      })
      return [unit.id, shares.length > 0 ? totalOf(shares, (share) => share) : null]
    }),
  )
}

export async function unitMaterialMoney(
  db: Database,
  { orgId, unitIds }: { orgId: string; unitIds: readonly (string | null | undefined)[] },
): Promise<Map<string, UnitMaterialMoney>> {
  const [units, materials] = await Promise.all([
    rowsIn(unitIds, (ids) =>
      db.from('joinery_units').select('id, project_id, estimate_item_id').in('id', ids).eq('organisation_id', orgId),
    ),
    rowsIn(unitIds, (ids) =>
      db
        .from('joinery_unit_materials')
        .select('*')
        .in('unit_id', ids)
        .eq('organisation_id', orgId)
        .is('deleted_at', null)
        .neq('status', 'cancelled'),
    ),
  ])
  const [orderMoney, stockCosts, estimates] = await Promise.all([
    loadOrderMoney(
      db,
      materials.map(({ id }) => id),
    ),
    rowsIn(
      materials.map((row) => row.stock_cost_entry_id),
      (ids) => db.from('cost_entries').select('id, amount').in('id', ids).is('voided_at', null),
    ).then(byId),
    loadEstimateShares(db, orgId, units),
  ])
  const rowsByUnit = groupBy(
    materials.map((row) => moneyOfRow(row, orderMoney, stockCosts)),
    (row) => row.unit_id,
  )
  return new Map(
    units.map(({ id }) => {
      const rows = rowsByUnit.get(id) ?? []
      const total = (column: 'planned' | 'ordered' | 'billed' | 'from_stock') =>
        totalOf(rows, (row) => row[column] ?? 0)
      const [billed, from_stock] = [total('billed'), total('from_stock')]
      const money = { planned: total('planned'), ordered: total('ordered'), billed, from_stock }
      return [
        id,
        { unit_id: id, ...money, actual: cents(billed + from_stock), estimate: estimates.get(id) ?? null, rows },
      ]
    }),
  )
}
