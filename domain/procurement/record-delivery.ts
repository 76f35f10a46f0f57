import { changedMeanwhile, MOST_ATTEMPTS } from '@/domain/orders/order-write-steps'
import { settleUnitMaterialStages, unitsOnOrder } from '@/domain/orders/unit-material-stages'
import { loadWorkOrderLines, type WorkOrderLineRow } from '@/domain/orders/work-order-lines'
import { loadWorkOrder, type WorkOrder, type WorkOrderContext, WorkOrderError } from '@/domain/orders/work-order-record'
import { isCalendarDay } from '@/domain/shared/days'
import { isMissingTableError } from '@/domain/shared/missing-schema'
import { numberOrNull, numberOrZero } from '@/domain/shared/numbers'
import { inIdBatches } from '@/domain/shared/paged-reads'
import { failureText } from '@/domain/shared/refusals'
import { roundTo } from '@/domain/shared/rounding'
import type { Row } from '@/domain/shared/tables'
import { cutText, textOf } from '@/domain/shared/texts'

/**
 * Books what arrived against an order: goods from a truck, or hours of daywork. The receipt is written first, under its
 * key, so that an attempt whose answer was lost can be sent again and finds it; then its quantities are added to the
 * order's lines. When one of them can't be, all are taken back and there is no receipt.
 */

export type Delivery = Row<'work_order_deliveries'>

export interface DeliveryInput {
  workOrderId: string
  projectId?: string | null
  /** The day, YYYY-MM-DD. */
  receivedOn: string
  receivedBy?: string | null
  receivedByName?: string | null
  docketRef?: string | null
  notes?: string | null
  /** None for an order without lines. */
  lines?: readonly { work_order_line_id: string; qty_received: unknown }[] | null
  /** Whether the order is in full now. When nobody says, its lines do. */
  complete?: boolean | null
  /** The docket, filed with the job's documents. */
  documentId?: string | null
  /** The same for each attempt at one receipt. */
  clientKey?: string | null
}

export interface RecordedDelivery {
  delivery: Delivery
  /** An earlier attempt had gone through: nothing was added. */
  repeat: boolean
  complete: boolean
  /** The lines of this receipt that hold more than was ordered now. */
  over_received: { description: string; qty: number; received_qty: number }[]
  /** How many joinery materials this receipt brought in. */
  bom_rows_received: number
}

const MOST_OF_DOCKET = 120
const MOST_OF_NOTES = 2000
const RECEIPT_KEY = /^[\w-]{8,64}$/
const UNIQUE_VIOLATION = '23505'
/** Quantities have 3 decimals. */
const NO_QUANTITY = 0.000001

const invalid = (message: string) => new WorkOrderError('invalid', message)

/** Throws a `WorkOrderError`. */
export async function recordDelivery(context: WorkOrderContext, input: DeliveryInput): Promise<RecordedDelivery> {
  const key = input.clientKey || null
  if (key && !RECEIPT_KEY.test(key)) throw invalid('client_key must be 8 to 64 letters, digits, "-" or "_"')
  const order = await loadWorkOrder(context, input.workOrderId, input.projectId)
  const earlier = key && (await findDelivery(context, order.id, key))
  if (earlier) return repeated(earlier)
  if (order.status === 'draft') {
    throw new WorkOrderError('transition', 'A draft order has nothing to receive against — issue it first.')
  }
  if (order.status === 'cancelled') throw new WorkOrderError('transition', 'A cancelled order cannot take a receipt.')
  if (!isCalendarDay(input.receivedOn)) throw invalid('received_on must be a YYYY-MM-DD date')

  const lines = await loadWorkOrderLines(context.db, order.id)
  const quantities = quantitiesOf(input.lines ?? [], lines)
  const isInFull = input.complete ?? lines.every((line) => isReceived(line, quantities.get(line.id)))
  const delivery = await insertDelivery(context, order, input, { quantities, isInFull })
  if (!delivery) {
    const first = key && (await findDelivery(context, order.id, key))
    if (first) return repeated(first)
    throw changedMeanwhile()
  }
  await addQuantities(context, order, lines, quantities, delivery)
  return followDelivery(context, order, delivery, { quantities, complete: input.complete ?? null })
}

const repeated = (delivery: Delivery): RecordedDelivery => ({
  delivery,
  repeat: true,
  complete: delivery.complete,
  over_received: [],
  bom_rows_received: 0,
})

const isReceived = ({ qty, received_qty }: WorkOrderLineRow, now = 0): boolean =>
  received_qty + now + NO_QUANTITY >= numberOrZero(qty)

/** What is received of each line, by its id. */
function quantitiesOf(
  given: NonNullable<DeliveryInput['lines']>,
  lines: readonly WorkOrderLineRow[],
): Map<string, number> {
  if (lines.length > 0 && given.length === 0) {
    throw invalid('Say what arrived: a quantity against at least one line of the order.')
  }
  const onOrder = new Set(lines.map(({ id }) => id))
  const quantities = new Map<string, number>()
  for (const { work_order_line_id: id, qty_received } of given) {
    if (!onOrder.has(id)) throw invalid(`${id} is not a line of this order`)
    const quantity = roundTo(numberOrNull(qty_received) ?? 0, 3)
    if (quantity <= 0) throw invalid(`qty_received must be a positive number (got ${JSON.stringify(qty_received)})`)
    quantities.set(id, roundTo((quantities.get(id) ?? 0) + quantity, 3))
  }
  return quantities
}

// Writing -------------------------------------------------------------------------------------------------------------

function readFailure(error: { code?: string; message: string }): WorkOrderError {
  if (!isMissingTableError(error)) return new WorkOrderError('db', `goods receipt failed: ${error.message}`)
  return new WorkOrderError(
    'db',
    'work_order_deliveries does not exist yet — apply migration 20261110_orders before recording receipts',
  )
}

async function findDelivery({ db, orgId }: WorkOrderContext, orderId: string, key: string): Promise<Delivery | null> {
  const { data, error } = await db
    .from('work_order_deliveries')
    .select('*')
    .eq('organisation_id', orgId)
    .eq('work_order_id', orderId)
    .eq('client_key', key)
    .maybeSingle()
  if (error) throw readFailure(error)
  return data
}

/** Null when another attempt with the same key was faster. */
async function insertDelivery(
  { db, orgId }: WorkOrderContext,
  order: WorkOrder,
  input: DeliveryInput,
  { quantities, isInFull }: { quantities: ReadonlyMap<string, number>; isInFull: boolean },
): Promise<Delivery | null> {
  const { data, error } = await db
    .from('work_order_deliveries')
    .insert({
      organisation_id: orgId,
      project_id: order.project_id,
      work_order_id: order.id,
      received_on: input.receivedOn,
      received_by: input.receivedBy || null,
      received_by_name: input.receivedByName || null,
      docket_ref: cutText(textOf(input.docketRef), MOST_OF_DOCKET) || null,
      notes: cutText(textOf(input.notes), MOST_OF_NOTES) || null,
      lines: [...quantities].map(([work_order_line_id, qty_received]) => ({ work_order_line_id, qty_received })),
      complete: isInFull,
      ...(input.documentId && { document_id: input.documentId }),
      ...(input.clientKey && { client_key: input.clientKey }),
    })
    .select('*')
    .single()
  if (input.clientKey && error?.code === UNIQUE_VIOLATION) return null
  if (error) throw readFailure(error)
  return data
}

async function addQuantities(
  context: WorkOrderContext,
  order: WorkOrder,
  lines: readonly WorkOrderLineRow[],
  quantities: ReadonlyMap<string, number>,
  delivery: Delivery,
): Promise<void> {
  const received = new Map(lines.map((line) => [line.id, line.received_qty]))
  const added: [lineId: string, quantity: number][] = []
  try {
    for (const [id, quantity] of quantities) {
      await addReceived(context, order.id, id, quantity, received.get(id))
      added.push([id, quantity])
    }
  } catch (failure) {
    await takeBack(context, order.id, delivery, added)
    throw failure
  }
}

/** Adds to what the line holds at that moment: another truck may be booked at the same time. */
async function addReceived(
  context: WorkOrderContext,
  orderId: string,
  lineId: string,
  quantity: number,
  read?: number,
): Promise<void> {
  let before = read ?? (await receivedOf(context, orderId, lineId))
  for (let attempt = 1; attempt <= MOST_ATTEMPTS; attempt++) {
    const write = context.db
      .from('work_order_lines')
      .update({ received_qty: roundTo(before + quantity, 3) })
      .eq('id', lineId)
      .eq('work_order_id', orderId)
      .eq('organisation_id', context.orgId)
    const asRead = before === 0 ? write.or('received_qty.is.null,received_qty.eq.0') : write.eq('received_qty', before)
    const { data, error } = await asRead.select('id')
    if (error) throw new WorkOrderError('db', `received quantity not written: ${error.message}`)
    if (data.length > 0) return
    before = await receivedOf(context, orderId, lineId)
  }
  throw changedMeanwhile()
}

async function receivedOf({ db, orgId }: WorkOrderContext, orderId: string, lineId: string): Promise<number> {
  const { data, error } = await db
    .from('work_order_lines')
    .select('received_qty')
    .eq('id', lineId)
    .eq('work_order_id', orderId)
    .eq('organisation_id', orgId)
    .maybeSingle()
  if (error) throw new WorkOrderError('db', `received quantity not read: ${error.message}`)
  if (!data) throw changedMeanwhile()
  return numberOrZero(data.received_qty)
}

/** Best effort, after a failure halfway. */
async function takeBack(
  context: WorkOrderContext,
  orderId: string,
  { id }: Delivery,
  added: readonly [lineId: string, quantity: number][],
): Promise<void> {
  try {
    for (const [lineId, quantity] of added) await addReceived(context, orderId, lineId, -quantity)
    const { error } = await context.db
      .from('work_order_deliveries')
      .delete()
      .eq('id', id)
      .eq('organisation_id', context.orgId)
    if (error) throw new Error(error.message)
  } catch (failure) {
    console.error(`[receipts] receipt ${id} not taken back: ${failureText(failure)}`)
  }
}

// What follows from it ------------------------------------------------------------------------------------------------

interface Received {
  quantities: ReadonlyMap<string, number>
  complete: boolean | null
}

/** The goods are booked by now, so a failure here is only logged: told as one, it would have them booked again. */
async function followDelivery(
  context: WorkOrderContext,
  order: WorkOrder,
  delivery: Delivery,
  { quantities, complete: told }: Received,
): Promise<RecordedDelivery> {
  const result = { delivery, repeat: false, complete: delivery.complete, over_received: [], bom_rows_received: 0 }
  try {
    const lines = await loadWorkOrderLines(context.db, order.id)
    const complete = told ?? lines.every((line) => isReceived(line))
    // The rest may have come in on another receipt in the meantime.
    if (complete !== delivery.complete) await writeComplete(context, delivery, complete)
    if (complete) await stampDelivered(context, order, delivery.received_on)
    return {
      ...result,
      delivery: { ...delivery, complete },
      complete,
      over_received: lines
        .filter((line) => quantities.has(line.id) && line.received_qty > numberOrZero(line.qty) + NO_QUANTITY)
        .map(({ description, qty, received_qty }) => ({
          description: description ?? '',
          qty: numberOrZero(qty),
          received_qty,
        })),
      bom_rows_received: await receiveMaterials(context, order, complete ? null : lines),
    }
  } catch (failure) {
    console.error(`[receipts] after receipt ${delivery.id}: ${failureText(failure)}`)
    return result
  }
}

async function writeComplete({ db, orgId }: WorkOrderContext, { id }: Delivery, complete: boolean): Promise<void> {
  const { error } = await db
    .from('work_order_deliveries')
    .update({ complete })
    .eq('id', id)
    .eq('organisation_id', orgId)
  if (error) throw new Error(error.message)
}

/** The day of the receipt that completed the order; a further one leaves it. */
async function stampDelivered({ db, orgId }: WorkOrderContext, { id }: WorkOrder, day: string): Promise<void> {
  const { error } = await db
    .from('work_orders')
    .update({ delivered_date: day })
    .eq('id', id)
    .eq('organisation_id', orgId)
    .is('delivered_date', null)
  if (error) console.error(`[receipts] delivered date of ${id} not written: ${error.message}`)
}

/** The joinery materials whose lines are in, or all of a completed order. Their units move on with them. */
async function receiveMaterials(
  context: WorkOrderContext,
  { id: workOrderId }: WorkOrder,
  lines: readonly WorkOrderLineRow[] | null,
): Promise<number> {
  const { db, orgId } = context
  const receive = () =>
    db
      .from('joinery_unit_materials')
      .update({ status: 'received' })
      .eq('organisation_id', orgId)
      .eq('work_order_id', workOrderId)
      .eq('status', 'ordered')
      .is('deleted_at', null)
  const arrived = lines?.flatMap((line) => (line.unit_material_id && isReceived(line) ? line.unit_material_id : []))
  if (arrived?.length === 0) return 0
  const { data, error } = arrived
    ? await inIdBatches(arrived, (ids) => receive().in('id', ids).select('id'))
    : await receive().select('id')
  if (error) console.error(`[receipts] materials of ${workOrderId} not received: ${error.message}`)
  if (!data?.length) return 0
  const unitIds = await unitsOnOrder(db, { orgId, workOrderId })
  await settleUnitMaterialStages(db, { orgId, unitIds, source: 'delivery' })
  return data.length
}
