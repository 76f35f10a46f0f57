import { withCompanyNames } from '@/backend/web/orders'
import { BadRequest, id, maybe } from '@/backend/web/serving/bodies'
import { checked } from '@/backend/web/serving/firm-data'
import { demand } from '@/backend/web/serving/permissions'
import { type FirmCall, forFirm, type Route } from '@/backend/web/serving/route'
import { documentOn } from '@/backend/web/serving/stored-documents'
import type { PermissionKey } from '@/domain/access/permission-catalogue'
import { ENTRY_KINDS } from '@/domain/documents/entry-kinds'
import { loadWorkOrderLines } from '@/domain/orders/order/work-order-lines'
import { loadWorkOrder, WorkOrderError } from '@/domain/orders/order/work-order-record'
import { type DeliveryInput, type RecordedDelivery, recordDelivery } from '@/domain/procurement/record-delivery'
import { pagedById } from '@/domain/shared/paged-reads'
import { refuse } from '@/domain/shared/refusals'
import { flag, list, number, record, text } from '@/domain/shared/schema'
import { isId } from '@/domain/shared/tokens'

/** The goods that come in against a job's purchase orders. */

/** What the rules of orders refuse is a sentence for the person; a database that fails is not. */
async function told<Answer>(answer: Promise<Answer>): Promise<Answer> {
  try {
    return await answer
  } catch (error) {
    if (!(error instanceof WorkOrderError) || error.code === 'db') throw error
    throw new BadRequest(error.message, error.httpStatus, error.code)
  }
}

/** The one way in which goods are booked, whether somebody opened the order or captured the docket. */
export const receiveGoods = (
  { context, person }: FirmCall,
  goods: Omit<DeliveryInput, 'receivedBy'>,
): Promise<RecordedDelivery> =>
  told(
    recordDelivery(context, { ...goods, receivedBy: person.id, receivedByName: goods.receivedByName || person.name }),
  )

const NO_ORDER = refuse(404, 'This order is not here any more.')

const listReceipts = forFirm('GET /api/projects/:id/work-orders/:order/deliveries', async (call) => {
  demand(call, 'subcontractors.view')
  const { context, params } = call
  if (!isId(params.id) || !isId(params.order)) return NO_ORDER
  const order = await told(loadWorkOrder(context, params.order, params.id))
  const [[named], lines, deliveries] = await Promise.all([
    withCompanyNames(call, [order]),
    loadWorkOrderLines(context.db, order.id),
    pagedById(() =>
      context.db
        .from('work_order_deliveries')
        .select('*')
        .eq('organisation_id', context.orgId)
        .eq('work_order_id', order.id)
        .order('received_on', { ascending: false })
        .order('created_at', { ascending: false }),
    ),
  ])
  return { order: named, lines, deliveries: checked(deliveries) }
})

const words = maybe(text())

const receive = forFirm('POST /api/projects/:id/work-orders/:order/deliveries', async (call) => {
  // Who may record a docket may record its goods.
  demand(call, ENTRY_KINDS.delivery_docket.permission as PermissionKey)
  const { params } = call
  const body = await call.json({
    received_on: text(),
    docket_ref: words,
    notes: words,
    document_id: maybe(id),
    lines: maybe(list(record({ work_order_line_id: id, qty_received: number() }))),
    complete: maybe(flag),
    client_key: words,
  })
  if (!isId(params.id) || !isId(params.order)) return NO_ORDER
  const docket = await documentOn(call, params.id, body.document_id)
  return receiveGoods(call, {
    workOrderId: params.order,
    projectId: params.id,
    receivedOn: body.received_on,
    docketRef: body.docket_ref,
    notes: body.notes,
    lines: body.lines,
    complete: body.complete,
    documentId: docket?.id,
    clientKey: body.client_key,
  })
})

export const routes: Route[] = [listReceipts, receive]
