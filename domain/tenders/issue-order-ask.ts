import { formatNumber } from '@/domain/shared/locale'
import { cents } from '@/domain/shared/rounding'
import { cutText, textOf } from '@/domain/shared/texts'

/** The money proposal that asks a person to issue an awarded order that is still a draft. */
export interface IssueOrderAsk {
  kind: 'issue_order'
  project_id: string
  subject_id: string
  amount: number
  summary: string
  reasoning: string
  evidence: { label: string; value: string }[]
}

export function issueOrderAskForAward(order: {
  project_id: string
  work_order_id: string
  po_number?: string | null
  value: number
  assignee_type?: string | null
  assignee_name?: string | null
  section?: string | null
}): IssueOrderAsk {
  const { section } = order
  const party = order.assignee_type === 'supplier' ? 'the supplier' : 'the subcontractor'
  const who = textOf(order.assignee_name) || party
  const name = order.po_number ? `purchase order ${order.po_number}` : 'the purchase order'
  const amount = `$${formatNumber(Math.round(order.value))} ex GST`
  return {
    kind: 'issue_order',
    project_id: order.project_id,
    subject_id: order.work_order_id,
    amount: cents(order.value),
    summary: cutText(`Issue ${name} to ${who} — ${amount}${section ? ` for ${section}` : ''}, awarded on tender`, 300),
    reasoning: `The tender was awarded and the order is drafted at the awarded price, scope and terms. Nothing has been sent: approving issues it to ${who} through the same path the Issue Purchase Order screen uses, and it counts as committed from then. Until then the award is recorded on the tender and the engagement only.`,
    evidence: [
      { label: 'Awarded to', value: who },
      { label: 'Amount', value: amount },
      ...(section ? [{ label: 'Package', value: section }] : []),
      { label: 'Why it waits', value: 'Awarded orders are issued by a person (Settings → Finance → Automation)' },
    ],
  }
}
