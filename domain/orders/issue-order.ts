import { tradeScopeText } from '@/domain/estimates/scope-texts'
import { approvedScopeSnapshot } from '@/domain/estimates/scope-versions'
import { duplicateGuidance, failureGuidance } from '@/domain/orders/issue-guidance'
import {
  addressOfCompany,
  type IssueRecipient,
  type Partner,
  type PartnerRole,
  resolvePartner,
} from '@/domain/orders/issue-partner'
import { MoneyLinkError } from '@/domain/orders/money-links'
import {
  adoptWorkOrder,
  draftWorkOrder,
  type OrderIssueContext,
  type OrderTerms,
  type OrderToIssue,
  quotesToIssueWith,
} from '@/domain/orders/order-to-issue'
import { instantNow } from '@/domain/orders/order-write-steps'
import { PriceOverrideError } from '@/domain/orders/price-overrides'
import { composeSendEmail, type SendEmail, workOrderEmailText } from '@/domain/orders/send-email'
import { issueDeliveredOrder, type StatusEffectsContext } from '@/domain/orders/status-effects'
import {
  describeTenderDuplicate,
  findTenderDuplicates,
  type TenderDuplicate,
  tenderSectionKey,
} from '@/domain/orders/tender-rounds'
import {
  type AttachmentInput,
  attachmentRefusal,
  buildSentAttachments,
  loadProjectTenderSends,
  loadSendProject,
  planSetOf,
  pricedScopeRefusal,
  type Send,
  type SentAttachments,
} from '@/domain/orders/tender-sends'
import { upsertPortalInvite } from '@/domain/portals/portal-invites'
import { portalSignInUrl } from '@/domain/portals/portal-links'
import { distinctIds } from '@/domain/shared/lists'
import type { MailContext, MailResult } from '@/domain/shared/mail-facilities'
import type { Amount } from '@/domain/shared/numbers'
import { failureText } from '@/domain/shared/refusals'
import { surely } from '@/domain/shared/sure-writes'
import { textOf } from '@/domain/shared/texts'
import { newId, newToken } from '@/domain/shared/tokens'

/**
 * Puts a package of work in front of those who are to do it or to price it: an order goes to one company, an invitation to
 * tender to one or several. Everything that can be known beforehand is checked first, and refused with nothing written.
 * Then come the recipients one by one, and what goes wrong with one is told in its result and keeps nobody else waiting.
 *
 * For each the company is found, its order raised or taken up, the send recorded and the e-mail sent, in this order. An
 * order is issued, and counts as committed cost, only when its e-mail has gone.
 */

export type IssueContext = MailContext & OrderIssueContext & StatusEffectsContext

export interface IssueInput extends AttachmentInput {
  project_id: string
  /** "tender", else an order. */
  send_type?: string | null
  /** "supplier", else a subcontractor. */
  assignee_type?: string | null
  section?: string | null
  /** Taken from the approved scope of the section when blank. */
  scope?: string | null
  scope_version_id?: string | null
  recipients?: readonly IssueRecipient[] | null
  /** An invitation to tender waits for a person to look at it. */
  hold?: boolean | null
  /** What the recipient of an order asked for the work. */
  quote_document_ids?: readonly string[] | null
  /** An order that was raised already, also by an issue whose e-mail failed. */
  work_order_id?: string | null
  /** The tender round that they join. */
  tender_group_id?: string | null
  /** Also to those who hold a live invitation for the section. */
  allow_duplicates?: boolean | null
  /** What an order is worth, in dollars ex GST. */
  value?: number | null
  /** What a new order was estimated at. */
  reference_value?: Amount
  order_type?: string | null
  /** Of quotes, or of the order. */
  due_date?: string | null
  notes?: string | null
  estimate_item_ids?: readonly (string | null)[] | null
  /** In place of the usual one. */
  subject?: string | null
}

export interface RecipientResult {
  email: string
  /** Sent, or held. */
  ok: boolean
  /** Why not; or, of an order that was sent, what failed when it was issued. */
  error?: string
  duplicate?: TenderDuplicate
  held?: true
  /** The company was added to the directory. */
  invited?: boolean
  partner_id?: string
  work_order_id?: string | null
  po_number?: string | null
  work_order_send_id?: string
  portal_url?: string | null
  ref?: string
  sent_via?: string
  note?: string
  /** The e-mail that didn't go. */
  draft?: { to: string; subject: string; body: string }
  /** The e-mail that would go. */
  preview?: { subject: string; text: string }
}

export interface IssueResult {
  /** Somebody was sent it, or it is held. */
  ok: boolean
  sent: number
  held?: number
  total: number
  tender_group_id: string | null
  results: RecipientResult[]
  duplicates?: TenderDuplicate[]
  /** For the assistant. */
  guidance?: string
}

/** What all recipients are sent alike. */
interface Package extends OrderTerms {
  input: IssueInput
  isTender: boolean
  scopeVersionId: string | null
  tenderGroupId: string | null
  attachments: SentAttachments
}

/**
 * Throws plain errors with finished sentences before anything is written; `PriceOverrideError` and `MoneyLinkError` while
 * the order is raised or taken up.
 */
export async function issueWorkOrderOrTender(context: IssueContext, input: IssueInput): Promise<IssueResult> {
  const recipients = (input.recipients ?? []).filter(({ email, id }) => textOf(email) || id)
  const { sendPackage, duplicates } = await preparePackage(context, input, recipients)
  const results: RecipientResult[] = []
  for (const [index, recipient] of recipients.entries()) {
    const duplicate = duplicates.find(({ recipient_index }) => recipient_index === index)
    const result = duplicate
      ? duplicateResult(recipient, duplicate, sendPackage.section)
      : await issueToRecipient(context, sendPackage, recipient, results)
    if (result) results.push(result)
  }
  return summarise(results, sendPackage)
}

const duplicateResult = (
  { email }: IssueRecipient,
  duplicate: TenderDuplicate,
  section: string | null,
): RecipientResult => ({
  email: textOf(email) || (duplicate.recipient_email ?? ''),
  ok: false,
  error: describeTenderDuplicate(duplicate, section),
  duplicate,
})

function summarise(results: RecipientResult[], { input, isTender, tenderGroupId, section }: Package): IssueResult {
  const held = results.filter((result) => result.held).length
  const duplicates = results.flatMap(({ duplicate }) => duplicate ?? [])
  const failures = results.filter(({ ok, duplicate }) => !ok && !duplicate)
  const guidance = [
    ...(failures.length > 0 ? [failureGuidance(failures, isTender)] : []),
    ...(duplicates.length > 0 ? [duplicateGuidance(duplicates, section)] : []),
  ]
  return {
    ok: results.some(({ ok }) => ok),
    sent: results.filter(({ ok }) => ok).length - held,
    ...(input.hold && { held }),
    total: results.length,
    tender_group_id: tenderGroupId,
    results,
    ...(duplicates.length > 0 && { duplicates }),
    ...(guidance.length > 0 && { guidance: guidance.join('\n\n') }),
  }
}

// What is checked first -----------------------------------------------------------------------------------------------

async function preparePackage(
  context: IssueContext,
  input: IssueInput,
  recipients: readonly IssueRecipient[],
): Promise<{ sendPackage: Package; duplicates: TenderDuplicate[] }> {
  const { db } = context
  const isTender = input.send_type === 'tender'
  const section = textOf(input.section) || null
  const { scope, scopeVersionId } = await scopeOf(context, input, section, isTender)
  if (!scope) throw new Error('Scope of works is required.')
  const priced = isTender ? pricedScopeRefusal(scope) : null
  if (priced) throw new Error(priced)
  if (recipients.length === 0) throw new Error('Add at least one recipient.')
  if (input.hold && !isTender) throw new Error('Only a tender invitation can be prepared without sending.')
  if (!isTender && recipients.length > 1) {
    throw new Error('A purchase order goes to a single recipient. Use a tender invitation to reach several.')
  }
  const project = await loadSendProject(context, input.project_id)
  if (!project) throw new Error('Project not found in your organisation.')
  const quotes = isTender
    ? null
    : await quotesToIssueWith(context, project.id, input.quote_document_ids, textOf(input.work_order_id) || null)
  const round = isTender ? await roundOf(context, input, project.id, section, recipients) : null
  const attachments = buildSentAttachments(input)
  const foreign = await attachmentRefusal({ db, projectId: project.id }, attachments.sentAttachments)
  if (foreign) throw new Error(foreign)
  const sendPackage = {
    input,
    isTender,
    project,
    section,
    scope,
    scopeVersionId,
    assigneeType: (input.assignee_type === 'supplier' ? 'supplier' : 'subcontractor') satisfies PartnerRole,
    value: !isTender && Number.isFinite(input.value) ? (input.value ?? null) : null,
    referenceValue: input.reference_value,
    orderType: textOf(input.order_type) || null,
    dueDate: textOf(input.due_date) || null,
    notes: textOf(input.notes) || null,
    quotes,
    tenderGroupId: round?.tenderGroupId ?? null,
    attachments,
  } as const
  return { sendPackage, duplicates: round?.duplicates ?? [] }
}

/** The approved scope fills in a blank one. Its version is recorded only with its own words. */
async function scopeOf(context: IssueContext, input: IssueInput, section: string | null, isTender: boolean) {
  const scope = textOf(input.scope)
  const scopeVersionId = textOf(input.scope_version_id) || null
  if (scopeVersionId || !section) return { scope, scopeVersionId }
  const approved = await approvedScopeSnapshot({ ...context, projectId: input.project_id })
  const text = approved && textOf(tradeScopeText(approved.snapshot, section, isTender ? 'tender' : 'work_order'))
  if (!text) return { scope, scopeVersionId }
  return { scope: scope || text, scopeVersionId: !scope || scope === text ? approved.versionId : null }
}

async function roundOf(
  { db, orgId }: IssueContext,
  input: IssueInput,
  projectId: string,
  section: string | null,
  recipients: readonly IssueRecipient[],
) {
  const sends = await loadProjectTenderSends(db, orgId, projectId)
  const joined = textOf(input.tender_group_id)
  if (joined) {
    const first = sends.find(({ tender_group_id }) => tender_group_id === joined)
    if (!first) throw new Error('That tender round is not on this project.')
    if (tenderSectionKey(first.section) !== tenderSectionKey(section)) {
      throw new Error('That tender round is for a different section.')
    }
  }
  const duplicates = input.allow_duplicates === true ? [] : findTenderDuplicates(sends, { section, recipients })
  return { tenderGroupId: joined || newId(), duplicates }
}

// One recipient -------------------------------------------------------------------------------------------------------

/** Null for an address that was in the list before: picked from the directory and typed in as well, say. */
async function issueToRecipient(
  context: IssueContext,
  sendPackage: Package,
  recipient: IssueRecipient,
  before: readonly RecipientResult[],
): Promise<RecipientResult | null> {
  const { db, orgId } = context
  let email = textOf(recipient.email)
  let order: OrderToIssue | null = null
  try {
    email ||= (await addressOfCompany(db, orgId, recipient.id ?? '')) ?? ''
    if (!email) {
      const error = 'No email on file for that company. Add one, or a primary contact with an email, and send again.'
      return { email, ok: false, error }
    }
    if (!email.includes('@')) return { email: recipient.email ?? '', ok: false, error: 'invalid email' }
    const isRepeated = before.some((result) => result.ok && result.email.toLowerCase() === email.toLowerCase())
    if (isRepeated && sendPackage.input.allow_duplicates !== true) return null

    const now = new Date(instantNow(context))
    const role = sendPackage.assigneeType
    const partner = await resolvePartner(db, orgId, role, { ...recipient, email }, context.origin, now)
    if (partner.error) return { email, ok: false, error: partner.error }
    order = sendPackage.isTender ? null : await orderFor(context, sendPackage, partner)
    return await recordAndSend(context, sendPackage, { email, partner, order })
  } catch (failure) {
    if (failure instanceof PriceOverrideError || failure instanceof MoneyLinkError) throw failure
    const error = failureText(failure) || 'Send failed'
    // The order was raised: with its id, the next try takes it up instead of raising another.
    return { email, ok: false, error, ...(order && { work_order_id: order.id, po_number: order.po_number }) }
  }
}

function orderFor(context: IssueContext, sendPackage: Package, partner: Partner): Promise<OrderToIssue> {
  const adopted = textOf(sendPackage.input.work_order_id)
  return adopted
    ? adoptWorkOrder(context, sendPackage, partner, adopted)
    : draftWorkOrder(context, sendPackage, partner)
}

interface Addressee {
  email: string
  partner: Partner
  order: OrderToIssue | null
}

async function recordAndSend(
  context: IssueContext,
  sendPackage: Package,
  addressee: Addressee,
): Promise<RecipientResult> {
  const { email, partner, order } = addressee
  const replyToken = newToken(24)
  const sendId = await recordSend(context, sendPackage, addressee, replyToken)
  const composed = await compose(context, sendPackage, addressee, replyToken).catch(async (failure) => {
    // An organisation's template may fail, and then nothing has gone.
    await markNotSent(context, sendId)
    throw failure
  })
  const recorded = {
    invited: partner.invited,
    ...(partner.id && { partner_id: partner.id }),
    work_order_id: order?.id ?? null,
    work_order_send_id: sendId,
    po_number: order?.po_number ?? null,
    portal_url: composed.portalUrl,
    ref: composed.ref,
  }
  if (sendPackage.input.hold) {
    const preview = { subject: composed.subject, text: composed.text }
    return { email, ok: true, held: true, ...recorded, preview }
  }

  const mail = await deliver(context, sendPackage, composed, email, replyToken)
  const ok = !!mail.ok
  const error = ok
    ? (order && !order.isCommitted && (await issueDeliveredOrder(context, order.id))) || mail.error
    : await markNotSent(context, sendId, mail.error)
  return {
    email,
    ok,
    ...(error && { error }),
    ...recorded,
    ...(mail.sent_via && { sent_via: mail.sent_via }),
    ...(mail.note && { note: mail.note }),
    ...(!ok && { draft: { to: email, subject: composed.subject, body: workOrderEmailText(composed.opts) } }),
  }
}

async function recordSend(
  context: IssueContext,
  sendPackage: Package,
  { email, partner, order }: Addressee,
  reply_token: string,
): Promise<string> {
  const { db, orgId, actor } = context
  const { input, isTender, project, section, scope, value, dueDate, notes, scopeVersionId, attachments } = sendPackage
  const row = {
    organisation_id: orgId,
    project_id: project.id,
    work_order_id: order?.id ?? null,
    tender_group_id: sendPackage.tenderGroupId,
    send_type: isTender ? 'tender' : 'work_order',
    assignee_type: sendPackage.assigneeType,
    assignee_id: partner.id,
    recipient_email: email,
    recipient_name: partner.name || null,
    section,
    scope,
    value,
    reply_token,
    status: input.hold ? 'not_sent' : 'sent',
    created_by: actor.userId,
  }
  const { data: send, error } = await surely(
    () => db.from('work_order_sends').insert(row).select('id').single(),
    () => db.from('work_order_sends').select('id').eq('reply_token', reply_token).maybeSingle(),
  )
  if (!send) throw new Error(`could not record the send: ${error?.message || 'insert failed'}`)

  // An older database lacks some of these columns, and does without what they hold.
  const write = (values: Partial<Send>) =>
    surely(() => db.from('work_order_sends').update(values).eq('id', send.id).eq('organisation_id', orgId))
  if (dueDate) await write({ due_date: dueDate })
  if (notes) await write({ invite_note: notes })
  if (input.hold) await write({ ready_to_send_at: instantNow(context) })
  if (attachments.ids.length > 0) {
    await write({ sent_attachments: attachments.sentAttachments, ...planSetOf(attachments) })
  }
  const estimate_item_ids = distinctIds((input.estimate_item_ids ?? []).map(textOf))
  for (const values of [
    ...(scopeVersionId ? [{ scope_version_id: scopeVersionId }] : []),
    ...(estimate_item_ids.length > 0 ? [{ estimate_item_ids }] : []),
  ]) {
    await write(values)
    if (order) {
      await surely(() => db.from('work_orders').update(values).eq('id', order.id).eq('organisation_id', orgId))
    }
  }
  return send.id
}

/** Gives the error to tell. The recipient of an e-mail that failed can't have answered, so nothing newer is lost. */
async function markNotSent(
  { db, orgId }: IssueContext,
  sendId: string,
  mailError?: string | null,
): Promise<string | null | undefined> {
  const { error } = await surely(() =>
    db
      .from('work_order_sends')
      .update({ status: 'not_sent' })
      .eq('id', sendId)
      .eq('organisation_id', orgId)
      .eq('status', 'sent'),
  )
  return error
    ? `${mailError || 'send failed'} (and the send could not be marked not sent: ${error.message})`
    : mailError
}

// The e-mail ----------------------------------------------------------------------------------------------------------

async function compose(
  context: IssueContext,
  sendPackage: Package,
  { email, partner, order }: Addressee,
  replyToken: string,
): Promise<SendEmail> {
  const { input, isTender, project } = sendPackage
  return composeSendEmail(context, {
    sendType: isTender ? 'tender' : 'work_order',
    replyToken,
    origin: context.origin,
    builderName: context.actor.name,
    orgName: project.orgName,
    projectName: project.name,
    siteAddress: project.siteAddress,
    section: sendPackage.section,
    scope: sendPackage.scope,
    value: sendPackage.value,
    dueDate: sendPackage.dueDate,
    notes: sendPackage.notes,
    profileLink: partner.profileLink,
    tarnelPortalLink: isTender ? null : await portalLink(context, sendPackage.assigneeType, email, partner.id),
    poNumber: order?.po_number ?? null,
    subjectOverride: input.subject,
  })
}

/** A subcontractor accepts the order in the portal. Without it, a reply does. */
async function portalLink(
  { db, orgId, origin }: IssueContext,
  assigneeType: PartnerRole,
  email: string,
  companyId: string | null,
): Promise<string | null> {
  if (assigneeType !== 'subcontractor') return null
  const invite = { orgId, email, hat: 'subcontractor', companyId, reason: 'order' } as const
  const invited = await upsertPortalInvite(db, invite).catch(() => null)
  return invited?.ok ? portalSignInUrl(origin, { email, next: '/portal/work' }) : null
}

async function deliver(
  { actor, sendMail }: IssueContext,
  { isTender, project, attachments }: Package,
  { subject, html, text }: SendEmail,
  to: string,
  replyToken: string,
): Promise<MailResult> {
  try {
    return await sendMail({
      to,
      subject,
      html,
      text,
      ...(actor.email && { replyTo: [actor.email] }),
      captureToken: replyToken,
      captureEntityType: isTender ? 'tender' : 'work_order',
      project_id: project.id,
      ...(attachments.ids.length > 0 && { attachment_document_ids: attachments.ids }),
    })
  } catch (failure) {
    return { ok: false, error: failureText(failure) }
  }
}
