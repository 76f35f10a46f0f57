import type { WorkOrder } from '@/domain/orders/order/work-order-record'
import { addressOfCompany } from '@/domain/orders/sending/issue-partner'
import { tenderRefFromToken } from '@/domain/orders/sending/send-email'
import { loadSendProject } from '@/domain/orders/tender-rounds/tender-sends'
import type { AppliedVariation } from '@/domain/orders/variations/apply-order-variation'
import { variationLabel } from '@/domain/orders/variations/order-variation-record'
import type { MailContext, MailResult } from '@/domain/shared/mail-facilities'
import { failureText } from '@/domain/shared/refusals'
import { textOf } from '@/domain/shared/texts'
import { composeVariationNotice } from '@/domain/variations/variation-notice'

type Change = Pick<AppliedVariation, 'variation' | 'order'>

/**
 * Tells the company that holds an order by e-mail what a variation has changed of it. Call it once the variation is on
 * the order: it never throws, and gives a sentence for the person when the company was not told.
 */
export async function sendVariationNotice(context: MailContext, change: Change): Promise<string | null> {
  const { ok, error } = await tell(context, change).catch((failure) => ({ ok: false, error: failureText(failure) }))
  if (ok) return null
  const { variation, order } = change
  const told = `${variationLabel(variation)} is on ${order.po_number || 'the order'}, but its company was not told`
  return error ? `${told}: ${error}` : `${told}.`
}

async function tell(context: MailContext, { variation, order }: Change): Promise<MailResult> {
  const { actor, sendMail } = context
  const { email, replyToken } = await holderOf(context, order)
  if (!email) return { ok: false, error: 'No email on file for that company.' }
  const project = await loadSendProject(context, order.project_id)
  const orgName = project?.orgName ?? actor.name
  const notice = composeVariationNotice({
    poNumber: order.po_number,
    variationNumber: variation.variation_number ?? 0,
    title: variation.title ?? '',
    amount: variation.amount,
    section: order.section,
    projectName: project?.name,
    valueBefore: variation.value_before,
    valueAfter: variation.value_after,
    description: variation.description,
    actorName: actor.name,
    orgName,
    brand: { orgName },
    // An order whose paper went another way than by our e-mail has no token: its own id tells it apart.
    ref: tenderRefFromToken(replyToken ?? order.id),
  })
  return sendMail({
    to: email,
    ...notice,
    ...(actor.email && { replyTo: [actor.email] }),
    captureToken: replyToken,
    captureEntityType: 'work_order',
    project_id: order.project_id,
  })
}

interface Holder {
  email: string
  /** The reply token of the e-mail that the order went with. */
  replyToken?: string
}

async function holderOf({ db, orgId }: MailContext, order: WorkOrder): Promise<Holder> {
  const { data, error } = await db
    .from('work_order_sends')
    .select('recipient_email, reply_token, assignee_id')
    .eq('organisation_id', orgId)
    .eq('work_order_id', order.id)
    .eq('send_type', 'work_order')
    .not('status', 'in', '(not_sent,cancelled)')
    .order('created_at', { ascending: false })
  if (error) throw new Error(error.message)
  const send = data.find(({ assignee_id }) => assignee_id === order.assignee_id)
  if (send) return { email: textOf(send.recipient_email), replyToken: send.reply_token }
  const email = order.assignee_id && (await addressOfCompany(db, orgId, order.assignee_id))
  return { email: email || '' }
}
