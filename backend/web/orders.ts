import { id, maybe } from '@/backend/web/bodies'
import { documentOn } from '@/backend/web/entries'
import { checked, demandJob } from '@/backend/web/firm-data'
import { mailContext } from '@/backend/web/mails'
import { demand, permissionsOf } from '@/backend/web/permissions'
import { forFirm, type Route } from '@/backend/web/route'
import { issueWorkOrderOrTender, PriceOverrideError } from '@/domain/orders'
import { loadWorkOrderLines } from '@/domain/orders/work-order-lines'
import { loadWorkOrder, WorkOrderError } from '@/domain/orders/work-order-record'
import { recordDelivery } from '@/domain/procurement/record-delivery'
import { pageAll } from '@/domain/shared/paged-reads'
import { type Refusal, refuse } from '@/domain/shared/refusals'
import { anything, flag, list, number, record, text } from '@/domain/shared/schema'
import { isId } from '@/domain/shared/tokens'

/** Purchase orders and invitations to tender that go out, and the goods that come in. */

const words = maybe(text())

const RECIPIENT = record({
  id: maybe(id),
  email: words,
  company_name: words,
  contact_name: words,
  trade: words,
  category: words,
  mode: words,
})

const ATTACHMENT = record({ document_id: text(), name: words, type: words, pages: anything })

const OVERRIDE_STATUS = { override_denied: 403, override_reason_required: 422, override_unrecordable: 503 }

/** Sends an order to a company, or an invitation to tender to several. */
const issue = forFirm('POST /api/projects/:id/sends', async (call) => {
  demand(call, 'subcontractors.invite')
  const { price_override_reason, ...input } = await call.json({
    send_type: words,
    assignee_type: words,
    section: words,
    scope: words,
    scope_version_id: maybe(id),
    recipients: list(RECIPIENT),
    hold: maybe(flag),
    quote_document_ids: maybe(list(text())),
    work_order_id: maybe(id),
    tender_group_id: maybe(id),
    allow_duplicates: maybe(flag),
    attachment_document_ids: maybe(list(text())),
    attachments: maybe(list(ATTACHMENT)),
    value: maybe(number({ min: 0 })),
    reference_value: maybe(number()),
    order_type: words,
    due_date: words,
    notes: words,
    estimate_item_ids: maybe(list(text())),
    subject: words,
    price_override_reason: words,
  })
  const priceOverride = {
    allowed: permissionsOf(call).has('subcontractors.price_override'),
    reason: price_override_reason,
  }
  const context = { ...mailContext(call), svc: call.admin, priceOverride }
  try {
    return await issueWorkOrderOrTender(context, { ...input, project_id: call.params.id })
  } catch (error) {
    if (error instanceof PriceOverrideError) return refuse(OVERRIDE_STATUS[error.code], error.message, error.code)
    // A plain error is a finished sentence for the person; any other is a fault, or has a status of its own.
    if (error instanceof Error && error.constructor === Error) return refuse(400, error.message)
    throw error
  }
})

const listOrders = forFirm('GET /api/projects/:id/work-orders', async (call) => {
  demand(call, 'subcontractors.view')
  const { context, params } = call
  await demandJob(call, params.id)
  const orders = await pageAll((first, last) =>
    context.db
      .from('work_orders')
      .select('*')
      .eq('organisation_id', context.orgId)
      .eq('project_id', params.id)
      .order('po_number')
      .order('id')
      .range(first, last),
  )
  return { orders: checked(orders) }
})

/** What the rules of orders refuse is a sentence for the person; a database that fails is not. */
async function orRefusal<Answer>(answer: Promise<Answer>): Promise<Answer | Refusal> {
  try {
    return await answer
  } catch (error) {
    if (!(error instanceof WorkOrderError) || error.code === 'db') throw error
    return refuse(error.httpStatus, error.message, error.code)
  }
}

const NO_ORDER = refuse(404, 'This order is not here any more.')

const listReceipts = forFirm('GET /api/projects/:id/work-orders/:order/deliveries', async (call) => {
  demand(call, 'subcontractors.view')
  const { context, params } = call
  if (!isId(params.id) || !isId(params.order)) return NO_ORDER
  return orRefusal(
    loadWorkOrder(context, params.order, params.id).then(async (order) => {
      const [lines, deliveries] = await Promise.all([
        loadWorkOrderLines(context.db, order.id),
        pageAll((first, last) =>
          context.db
            .from('work_order_deliveries')
            .select('*')
            .eq('organisation_id', context.orgId)
            .eq('work_order_id', order.id)
            .order('received_on', { ascending: false })
            .order('created_at', { ascending: false })
            .order('id')
            .range(first, last),
        ),
      ])
      return { order, lines, deliveries: checked(deliveries) }
    }),
  )
})

const receive = forFirm('POST /api/projects/:id/work-orders/:order/deliveries', async (call) => {
  demand(call, 'subcontractors.edit')
  const { context, params, person } = call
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
  return orRefusal(
    recordDelivery(context, {
      workOrderId: params.order,
      projectId: params.id,
      receivedOn: body.received_on,
      receivedBy: person.id,
      receivedByName: person.name,
      docketRef: body.docket_ref,
      notes: body.notes,
      lines: body.lines,
      complete: body.complete,
      documentId: docket?.id,
      clientKey: body.client_key,
    }),
  )
})

export const routes: Route[] = [issue, listOrders, listReceipts, receive]
